/*
 * Decides which computed sets go with a data map, describes them like other sets and fills in
 * their results. DC2AddBuiltinSets and DC2AddSettingsSets add definitions to a list of sets; a
 * result that points to such a definition is later filled by AnswerBuiltinSet, which calls the
 * set's own function, or by DC2SettingsSetResult, which copies values that the address already
 * carries. The flag settings_only links the two stages: it marks the fields that are filled in
 * here and not by the server. Results point into the fields of their definition, so the definition
 * must outlive them.
 */
#include "engine/format/addenza/builtin/builtin_sets.h"

#include <algorithm>

#include "engine/settings/records/addenza_records.h"
#include "engine/settings/settings.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/text/text.h"

// A built-in set is offered with every data map that has a certain data set.
struct AddenzaBuiltinSet {
  std::string_view data_set;
  // Has to match as well as the name: an additional set called GBRTPS doesn't bring in kGBRTPS,
  // which wants a key finder.
  HKHSetKind kind;
  const addenza::BuiltinSet& set;
  bool completes = false;  // fills gaps in what the server answers of a set with this code
};

namespace addenza {
namespace {

// Callers see the sets in this order.
constexpr AddenzaBuiltinSet kBuiltinSets[] = {
    {"AUS", HKHDataSet::kBase, kAUSBAR},
    {"GBR", HKHDataSet::kBase, kGBRBAR},
    {"GBR", HKHDataSet::kBase, kGBRQAL},
    {"NLD", HKHDataSet::kBase, kNLDBAR},
    {"USA", HKHDataSet::kBase, kUSABAR},
    {"USA", HKHDataSet::kBase, kUSAIMB},
    {"USA", HKHDataSet::kBase, kUSAVMA},
    {"USA", HKHDataSet::kBase, kUSALAC},
    {"USA", HKHDataSet::kBase, kUSASTE},
    {"USA", HKHDataSet::kBase, kUSANCA},
    {"USA", HKHDataSet::kBase, kUSADPV},
    {"CAN", HKHDataSet::kBase, kCANVMA},
    {"FRX", HKHDataSet::kBase, kFRXVMA},
    {"SGF", HKHDataSet::kBase, kSGFBAR},
    {"USANAM", HKHDataSet::kAdditional, kUSAQAL},
    {"GBRNYB", HKHDataSet::kAdditional, kGBRNYB},
    {"GBRABS", HKHDataSet::kAdditional, kGBRABS},
    {"GBRGSF", HKHDataSet::kAdditional, kGBRGSF},
    {"GBRMPS", HKHDataSet::kAdditional, kGBRMPS, true},
    {"GBRMSS", HKHDataSet::kAdditional, kGBRMSS},
    {"GBRMOR", HKHDataSet::kAdditional, kGBRMOR, true},
    {"GBRABC", HKHDataSet::kAdditional, kGBRABC},
    {"GBRNCA", HKHDataSet::kAdditional, kGBRNCA},
    {"GBRUSS", HKHDataSet::kAdditional, kGBRUSS, true},
    {"GBRTPS", HKHDataSet::kKeyFinder, kGBRTPS},
    {"GBRFPS", HKHDataSet::kKeyFinder, kGBRFPS},
    {"GBRTBR", HKHDataSet::kAdditional, kGBRTBR},
    {"AUSMOR", HKHDataSet::kAdditional, kAUSMOR, true},
};

// Unlike the fields of a built-in set, these keep their level and tag, by which
// DC2SettingsSetResult finds their values in the address.
AddenzaSetDef Describe(const settings::DefinedAddenzaSet& set) {
  AddenzaSetDef definition{.code = set.setCode, .description = set.setName, .data_key = set.adsSet};
  for (const settings::AddenzaField& field : set.fields) {
    definition.fields.push_back({.name = field.code,
                                 .description = field.name,
                                 .length = field.maxLength,
                                 .flags = field.attributes,
                                 .format = field.format,
                                 .settings_only = true,
                                 .level = field.level,
                                 .tag = field.tag});
  }
  return definition;
}

}  // namespace

const UFElementData& AddressOf(std::span<const AddenzaLookupKey> keys) {
  // There must be at least one key. Where the first has no address, the empty one belongs to the
  // process, so the reference stays good after the return.
  const UFElementData* data = keys.front().data;
  return data != nullptr ? *data : kernel::OfProcess<const UFElementData>();
}

AddenzaSetDef DescribeBuiltinSet(const BuiltinSet& set) {
  AddenzaSetDef definition{.code = std::string(set.code),
                           .description = std::string(set.description),
                           .data_key = std::string(set.data_key)};
  for (const BuiltinItem& item : set.items) {
    definition.fields.push_back({.name = item.name,
                                 .description = item.description,
                                 .length = item.length,
                                 .flags = item.flags,
                                 .format = item.format,
                                 .settings_only = true});
  }
  return definition;
}

const BuiltinSet* FindBuiltinSet(std::string_view code) {
  for (const AddenzaBuiltinSet& row : kBuiltinSets) {
    if (kernel::EqualNoCase(row.set.code, code)) return &row.set;
  }
  return nullptr;
}

const BuiltinSet* FindCompletion(const AddenzaSetDef& served) {
  // A set without settings_only fields has nothing to fill, which includes a set without fields.
  // One that has no other fields holds nothing from the server, as with a set from
  // DescribeBuiltinSet, and needs no completion either. Only a mixture of both goes on to the
  // table.
  const auto gaps = std::ranges::count_if(served.fields, &AddenzaFieldDef::settings_only);
  if (gaps == 0 || gaps == std::ssize(served.fields)) return nullptr;
  for (const AddenzaBuiltinSet& row : kBuiltinSets) {
    if (row.completes && kernel::EqualNoCase(row.set.code, served.code)) return &row.set;
  }
  return nullptr;
}

void DC2AddBuiltinSets(const HKDataMap_t& map, std::vector<AddenzaSetDef>& sets) {
  for (const AddenzaBuiltinSet& row : kBuiltinSets) {
    if (HKHFindDataSet(row.data_set, row.kind, map) == nullptr) continue;
    // Sets already in the list win and keep their place, whoever put them there. The codes are
    // compared exactly here, while FindBuiltinSet ignores case.
    const bool known = std::ranges::any_of(
        sets, [&](const AddenzaSetDef& set) { return set.code == row.set.code; });
    if (!known) sets.push_back(DescribeBuiltinSet(row.set));
  }
}

KXStatus DC2AddSettingsSets(const DDFInstance& settings, const HKDataMap_t& map,
                            std::vector<AddenzaSetDef>& sets) {
  // The base set goes last, so its definitions follow those of the additional data.
  HKHSetList owners = map.additional;
  owners.push_back(map.base);
  for (const HKHDataSet* owner : owners) {
    // What belongs to a further base set is described in the settings of that one.
    if (owner->base != nullptr && &HKHRootDataSet(*owner) != map.base) continue;
    DDFGetRecord<settings::DefinedAddenzaSet> get{.instance = &settings, .name = owner->section};
    // Sets added before a failure stay in the list, so a caller can't take a negative status to
    // mean that nothing changed.
    if (KXStatus status = DDFDispatch(get); status < 0) return status;
    if (!get.record->fields.empty()) sets.push_back(Describe(*get.record));
  }
  return 0;
}

void AnswerBuiltinSet(const BuiltinSet& set, std::span<const AddenzaLookupKey> keys,
                      std::shared_ptr<void>& kept, AddenzaSetResult& result) {
  result.status = kernel::AtDoor([&] {
    KXAllocating what(set.allocating);
    const std::vector<AddenzaFieldDef>& fields = result.set->fields;
    // The server may have answered already. Its first line is then used again, and only without
    // one is a new line made.
    if (result.lines.empty()) result.lines.emplace_back();
    AddenzaResultLine& line = result.lines.front();
    // Never shrinks the line, so values beyond the known fields survive. The set's function writes
    // by position, as in values[2], so the fields must stand in the order of the items.
    line.values.resize(std::max(line.values.size(), fields.size()));
    for (size_t i = 0; i < fields.size(); ++i) {
      // Clears just the fields to be worked out and ties each to its definition; a value that the
      // server gave is left alone.
      if (fields[i].settings_only) line.values[i] = {.field = &fields[i]};
    }
    // The request consists of references into this call and its arguments. A set's function may
    // keep something for the next address only through kept.
    AddenzaComputeRequest request{.set = *result.set,
                                  .items = set.items,
                                  .data = AddressOf(keys),
                                  .keys = keys,
                                  .line = line,
                                  .kept = kept};
    return set.answer(request);
  });
  // Stands outside the lambda so that it applies to any status other than 0 that comes back.
  // Values from the server go too, so no half-filled line is left.
  if (result.status != 0) result.lines.clear();
}

void DC2SettingsSetResult(const UFElementData& data, AddenzaSetResult& result) {
  const AddenzaSetDef& set = *result.set;
  // A set without a data key answers for addresses of every data set. A mismatch is no error: the
  // result simply stays without lines.
  if (!set.data_key.empty() && !kernel::EqualNoCase(set.data_key, data.data_set)) return;
  const LL2Object* values = data.FindObject(datafiles::kDefinedValues);
  if (values == nullptr) return;
  result.status = kernel::AtDoor([&] {
    KXAllocating what("Unable to allocate result item");
    AddenzaResultLine line;
    for (const LL2Level& level : values->levels) {
      for (const LL2Tag& tag : level.tags) {
        for (const AddenzaFieldDef& field : set.fields) {
          // Settings count levels and tags from 1, the address from 0: a field with level 2 and
          // tag 1 takes the tag numbered 0 of the level numbered 1.
          if (field.level != level.number + 1 || field.tag != tag.number + 1) continue;
          // Values come in the order of the address, not of the fields, and a field without a
          // value has no entry. Readers must go by the field pointer, not by position.
          line.values.push_back({.field = &field, .text = tag.sTagData});
        }
      }
    }
    if (!line.values.empty()) result.lines.push_back(std::move(line));
    return 0;
  });
}

}  // namespace addenza
