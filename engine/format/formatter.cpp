#include "engine/format/formatter.h"

#include <algorithm>

#include "engine/format/example_addresses.h"
#include "engine/format/instance.h"
#include "engine/format/layouts/layout_keys.h"
#include "engine/format/layouts/layout_loader.h"
#include "engine/format/messages.h"
#include "engine/settings/settings.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "kernel/error.h"

namespace {

constexpr uint32_t kMarkedItem = 0x200;  // a flag of extra data items in the element table

// The settings of the data set itself, which know more than its records: abbreviations by form of
// address, and layouts.
KXStatus GetDefinition(const FMTCreateInstance& request, KXIni* definition) {
  if (request.definition) {
    *definition = *request.definition;
    return 0;
  }
  const HKDataMap_t& map = *request.data_map;
  const bool subsidiary = request.data_set > 0 && request.data_set <= map.subsidiary.size();
  const HKHDataSet& set = subsidiary ? *map.subsidiary[request.data_set - 1U] : *map.base;
  HKCGetDataSetSettings get{.client = request.housekeeping, .name = set.name};
  const KXStatus status = HKCDispatch(get);
  *definition = std::move(get.settings);
  return status;
}

template <typename Record, typename Pointer>
KXStatus GetRecord(const FMTInstance& instance, const FMTCreateInstance& request, Pointer* record) {
  std::vector<std::string> additional;
  for (const HKHDataSet* set : instance.data_map->additional) additional.push_back(set->name);
  DDFGetRecord<Record, Pointer> get{.instance = request.settings.get(),
                                    .dataMap = settings::DataMapSection(additional)};
  const KXStatus status = DDFDispatch(get);
  *record = std::move(get.record);
  return status;
}

DDFElementTable::Tag DescribeItem(const AddenzaSetDef& set, const AddenzaFieldDef& field) {
  DDFElementTable::Tag tag;
  tag.fullName = set.code + "." + field.name;
  tag.name = field.description.empty() ? tag.fullName : field.description;
  tag.flags = field.flags & 0xFF000000;
  if ((field.flags & AddenzaFieldDef::kMarked) != 0) tag.flags |= kMarkedItem;
  if ((field.flags & AddenzaFieldDef::kNotAvailable) != 0) {
    tag.flags |= DDFElementTable::kNotAvailable;
  }
  tag.formatPicture = field.format;
  tag.groupText = field.group;
  return tag;
}

// Extra data items become elements of object 14: a level for each set, a tag for each item.
KXStatus AddExtraData(FMTInstance& instance) {
  DDFElementTable::ObjectRow& row = instance.elements->objects[format::kAddenzaItem];
  row.type = format::kAddenzaItem;
  if (instance.addenza == nullptr) return 0;
  std::vector<AddenzaSetDef> sets;
  RETURN_IF_ERROR(instance.addenza->DescribeSets(*instance.data_map, instance.language, &sets));
  row.defined = !sets.empty();
  for (const AddenzaSetDef& set : sets) {
    DDFElementTable::Level& level = row.levels.emplace_back();
    level.description = set.description;
    for (const AddenzaFieldDef& field : set.fields) level.tags.push_back(DescribeItem(set, field));
  }
  return 0;
}

KXStatus Initialise(FMTInstance& instance, const FMTCreateInstance& request) {
  KXStatus status = GetDefinition(request, &instance.definition);
  if (status == 0) status = GetRecord<DDFCommonRecord>(instance, request, &instance.common);
  if (status == 0) status = GetRecord<DDFElementTable>(instance, request, &instance.elements);
  if (status == 0) status = GetRecord<DDFLayoutRules>(instance, request, &instance.rules);
  if (status == 0) status = GetRecord<settings::FormatRecord>(instance, request, &instance.format);
  if (status == 0) status = AddExtraData(instance);
  if (status != 0) return status;
  KXIni common = instance.definition;
  common.section = "Common";
  KXIniSetMode(common, kIniNoDefault);
  status =
      format::LoadAbbreviations(common, instance.rules->variations.size(), &instance.abbreviations);
  return status != 0 ? status : format::BuildExamples(instance);
}

template <typename Use>
void ForItemsOf(FMTLayoutSpec& layout, uint16_t object, Use use) {
  for (FMTLayoutItem& item : layout.items) {
    if (item.element.object == object) use(item);
  }
}

}  // namespace

KXStatus FMTDispatch(FMTCreateInstance& request) {
  format::RegisterModule();
  request.instance.reset();
  return kernel::AtDoor([&] {
    if (request.data_map->base == nullptr) return KXReportError(format::kNoDataSet);
    auto instance = std::make_shared<FMTInstance>();
    instance->addenza = request.addenza;
    instance->data_map = request.data_map;
    instance->language = request.language.substr(0, 3);
    if (KXStatus status = Initialise(*instance, request); status != 0) {
      return KXReportError(status,
                           "Unable to initialise formatting for '" + request.data_map->name + "'");
    }
    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus FMTDispatch(FMTLoadLayout& request) {
  return kernel::AtDoor([&] {
    const FMTInstance& instance = *request.instance;
    format::LayoutSource source{.configuration = *request.configuration,
                                .name = request.name,
                                .prefix = request.prefix.value_or(instance.language),
                                .purpose = request.purpose,
                                .quiet = request.quiet};
    format::LayoutKeys keys(source.configuration, source.name, source.prefix);
    source.variation = static_cast<uint32_t>(keys.Number("CDFVariation"));
    return format::AllocateSpec(instance, source, &request.layout, &request.objection);
  });
}

KXStatus FMTDispatch(FMTLoadVariationLayout& request) {
  return kernel::AtDoor([&] {
    const FMTInstance& instance = *request.instance;
    return format::AllocateSpec(instance,
                                {.configuration = instance.definition,
                                 .prefix = request.prefix.value_or(instance.language),
                                 .variation = request.variation,
                                 .purpose = request.purpose,
                                 .quiet = request.quiet},
                                &request.layout);
  });
}

KXStatus FMTDispatch(FMTCopyLayout& request) {
  return kernel::AtDoor([&] {
    request.copy = format::CopyLayout(*request.layout, request.picked, request.apply_mappings);
    return 0;
  });
}

KXStatus FMTDispatch(const FMTUseInPicklist& request) {
  ForItemsOf(*request.layout, request.object, [&](FMTLayoutItem& item) {
    item.flags &= ~FMTLayoutItem::kInPicklist;
    if (request.use) item.flags |= FMTLayoutItem::kInPicklist;
  });
  return 0;
}

KXStatus FMTDispatch(const FMTHideLevels& request) {
  ForItemsOf(*request.layout, request.object, [&](FMTLayoutItem& item) {
    if (item.element.level >= request.first_level) item.flags |= FMTLayoutItem::kHidden;
  });
  return 0;
}

KXStatus FMTDispatch(const FMTShowObject& request) {
  ForItemsOf(*request.layout, request.object,
             [](FMTLayoutItem& item) { item.flags &= ~FMTLayoutItem::kHidden; });
  return 0;
}

KXStatus FMTDispatch(FMTCopyAddress& request) {
  request.copy.reset();
  if (request.address == nullptr) return 0;
  return kernel::AtDoor([&] {
    KXAllocating what("FMTCopyAddr");
    request.copy = std::make_unique<KXFAddr>();
    request.copy->lines = request.address->lines;
    request.copy->values = request.address->values;
    request.copy->addenza_items = request.address->addenza_items;
    return 0;
  });
}

KXStatus FMTDispatch(FMTExampleCount& request) {
  request.count = static_cast<uint16_t>(request.instance->examples.size());
  return 0;
}

KXStatus FMTDispatch(FMTGetExample& request) {
  const std::vector<FMTExample>& examples = request.instance->examples;
  request.example = request.index < examples.size() ? &examples[request.index] : nullptr;
  return request.example != nullptr ? 0 : KXReportError(kNoSuchItem);
}

const DDFCommonRecord& FMTGetCommonSettings(const FMTInstance& instance) {
  return *instance.common;
}

const DDFLayoutRules& FMTGetLayoutRules(const FMTInstance& instance) { return *instance.rules; }

const DDFElementTable& FMTGetElementTable(const FMTInstance& instance) {
  return *instance.elements;
}

bool FMTIsPremiseUnknown(const DDFCommonRecord& common, const UFElementData& data) {
  const settings::ElementList& premises = common.unknownPremise;
  if (premises.empty()) return false;
  const bool known = std::ranges::any_of(
      premises, [&](const DDFElementCode& code) { return LL2HasTag(data, code); });
  const LL2Object* street = data.FindObject(datafiles::kStreet);
  return !known && street != nullptr && street->FindLevel(0) != nullptr;
}
