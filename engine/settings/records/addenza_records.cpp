/*
 * Fills the records for sets of data items, suppression rules, data set descriptions and telephone
 * patterns from sections of the settings. The ReadRecord overloads at the end open a section and
 * pass it on, largely to tables that tie a key or tag to the function storing its value. Both
 * kinds of item set go through ReadSet and differ in their tables and key names. Where a section
 * is tested and absent, the record stays as the caller passed it.
 */
#include "engine/settings/records/addenza_records.h"

#include "engine/settings/records/record_readers.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace settings {
namespace {

constexpr uint16_t kMostFields = 256;
constexpr uint16_t kMostRules = 16;
constexpr size_t kLongestRule = 1023;
constexpr size_t kLongestPatternText = 127;

constexpr Key<AddenzaField> kFieldTags[] = {
    {"NAME", ReadText<&AddenzaField::name, 64>},
    {"GROUP", ReadText<&AddenzaField::group, 10>},
    {"CODE", ReadText<&AddenzaField::code, 64>},
    {"FORMAT", ReadText<&AddenzaField::format, 64>},
    {"ATTR", ReadNumber<&AddenzaField::attributes>},
    {"MAXLEN", ReadNumber<&AddenzaField::maxLength>},
};

// Computed sets give the level and tag of an item and take no GROUP, so this table stays apart
// from kFieldTags although five entries agree.
constexpr Key<AddenzaField> kDefinedFieldTags[] = {
    {"NAME", ReadText<&AddenzaField::name, 64>},
    {"CODE", ReadText<&AddenzaField::code, 64>},
    {"FORMAT", ReadText<&AddenzaField::format, 64>},
    {"ATTR", ReadNumber<&AddenzaField::attributes>},
    {"MAXLEN", ReadNumber<&AddenzaField::maxLength>},
    {"LEVEL", ReadNumber<&AddenzaField::level>},
    {"TAG", ReadNumber<&AddenzaField::tag>},
};

constexpr Key<AddenzaSet> kSetKeys[] = {
    {"DPSetCode", ReadText<&AddenzaSet::setCode, 31>},
    {"DPSetName", ReadText<&AddenzaSet::setName, 64>},
    {"DPADSSet", ReadText<&AddenzaSet::adsSet, 31>},
};

constexpr Key<AddenzaSet> kDefinedSetKeys[] = {
    {"ObjDPSetCode", ReadText<&AddenzaSet::setCode, 31>},
    {"ObjDPSetName", ReadText<&AddenzaSet::setName, 64>},
    {"ObjDPADSSet", ReadText<&AddenzaSet::adsSet, 31>},
};

// A value of more than one line is refused before anything is stored, so engineDPSets then keeps
// what it had.
void ReadEngineSets(const Value& value, AddenzaDataSet& record) {
  if (value.Lines().size() > 1) return value.Refuse();
  record.engineDPSets = value.List();
}

constexpr Key<AddenzaDataSet> kDataSetKeys[] = {
    {"Description", ReadText<&AddenzaDataSet::description, 79>},
    {"EngineDPSets", ReadEngineSets},
};

// Takes the parts of a line from left to right, so the order of these calls is the order in the
// settings.
void ReadPattern(Fields& line, TelephonePattern& pattern) {
  {
    // The inner braces end the life of this label before the second one is made, so each covers
    // one text.
    KXAllocating what("DDF: Allocate Telno Prefix");
    pattern.prefix = line.Text(kLongestPatternText);
  }
  pattern.digits = line.Word();
  pattern.split = line.Word();
  {
    KXAllocating what("DDF: Allocate Telno Prefix2");
    pattern.rewrite = line.Text(kLongestPatternText);
  }
  pattern.rewriteSplit = line.Word();
  pattern.description = line.Text(kLongestPatternText);
}

void ReadPatterns(const Value& value, KeyFinderRecord& record) {
  KXAllocating what("DDF: Load KeyFinder TPS/FPS patterns");
  record.patterns = RowsOf(value, ReadPattern);
}

void ReadDialCodes(const Value& value, KeyFinderRecord& record) {
  KXAllocating what("DDF: Setup list for international dialling codes");
  record.dialCodes = value.List();
}

constexpr Key<KeyFinderRecord> kKeyFinderKeys[] = {
    {"TPSFPSPatterns", ReadPatterns},
    {"TPSFPSInternationalDiallingCodes", ReadDialCodes, "InternationalDiallingCodes"},
};

// The array sizes are template parameters, so tables of different lengths fit without a count
// being passed along.
template <size_t keys, size_t tags>
void ReadSet(const Request& request, const Key<AddenzaSet> (&set_keys)[keys], const char* count_key,
             const char* field_key, const Key<AddenzaField> (&field_tags)[tags],
             AddenzaSet& record) {
  SectionReader section(request, request.name);
  if (!section.Exists()) return;
  // The section's name serves as the code, in capitals and cut to 31 characters like the key's
  // value. It is set before ReadKeys so that a code in the settings replaces it; the other way
  // round the name would win.
  record.setCode = kernel::Upper(request.name).substr(0, 31);
  ReadKeys(section, set_keys, record);
  // Each numbered value adds one field and fills it in place. The reference is used for that value
  // alone, since adding the next field may move the earlier ones.
  section.Numbered(count_key, kMostFields, field_key, [&](const Value& value) {
    ReadTags(value, field_tags, record.fields.emplace_back());
  });
}

}  // namespace

void ReadRecord(const Request& request, AddenzaSet& record) {
  ReadSet(request, kSetKeys, "DPFieldCount", "DPField", kFieldTags, record);
}

// DefinedAddenzaSet adds no members of its own, so ReadSet can fill it through its base.
void ReadRecord(const Request& request, DefinedAddenzaSet& record) {
  ReadSet(request, kDefinedSetKeys, "ObjDPFieldCount", "ObjDPField", kDefinedFieldTags, record);
}

void ReadRecord(const Request& request, SuppressionRules& record) {
  SectionReader section(request, request.name);
  if (!section.Exists()) return;
  section.Numbered("SuppressionRuleCount", kMostRules, "SuppressionRule", [&](const Value& value) {
    record.rules.push_back(value.Rule());
    // The length tested is that of the stored script: 1023 passes and 1024 is refused.
    if (record.rules.back().size() > kLongestRule) value.Refuse();
  });
  if (auto subsets = section.Find("SuppressionSubsets")) record.subsets = subsets->List(31);
}

void ReadRecord(const Request& request, AddenzaDataSet& record) {
  SectionReader section(request, request.name);
  if (section.Exists()) ReadKeys(section, kDataSetKeys, record);
}

void ReadRecord(const Request& request, KeyFinderRecord& record) {
  SectionReader section(request, "KeyFinderPreProcessor");
  ReadKeys(section, kKeyFinderKeys, record);  // the data of most countries have no such section
}

}  // namespace settings
