/*
 * Reads the section Common, the facts about a data set that hold for all its uses. A table ties
 * each key to a reader; short row readers split the lines of lists into their parts, in the order
 * the parts have in the settings. ReadRecord then derives one bit of the facts from the list of
 * elements for unknown premises.
 */
#include "engine/settings/records/common_record.h"

#include <algorithm>

#include "engine/settings/records/record_readers.h"

namespace settings {
namespace {

using Facts = DDFCommonRecord;

// Valid switch numbers are 0 to 12, so each has a bit in the 16-bit premiseDisplay.
constexpr size_t kPremiseDisplaySwitches = 13;
constexpr Choice kSchemes[] = {{"", 0}, {"Numeric", 1}};

void ReadPOBoxType(Fields& line, Facts::POBoxType& type) {
  type.name = line.Text(31);
  type.prefix = line.Next().starts_with('P');
}

void ReadState(Fields& line, Facts::State& state) {
  state.code = line.Text(2);
  state.name = line.Text(63);
}

void ReadProvince(Fields& line, Facts::Province& province) {
  province.code = line.Text(2);
  province.englishName = line.Text(35);
  province.frenchName = line.Text(35);
}

// The element ends at a colon, then come the tolerance and the flags.
void ReadElementRule(Fields& line, Facts::ElementRule& rule) {
  rule.element = line.Element(':');
  rule.tolerance = line.Word();
  rule.flags = line.Number();
}

void ReadUniqueZips(const Value& value, Facts& record) {
  record.uniqueZips = value.List();
  // Sorting here keeps the promise of the header whatever the order in the settings.
  std::ranges::sort(record.uniqueZips);
}

void ReadScheme(const Value& value, Facts& record) {
  Fields fields(value, value.First());
  // The word is copied from kSchemes and not from the setting, so name is exactly "" or "Numeric".
  // Each entry's number there equals its position, which should stay so as the result of One is
  // used as an index.
  record.numericScheme.name = kSchemes[fields.One(kSchemes)].word;
  record.numericScheme.parameter = fields.Number();
}

void ReadPremiseDisplay(const Value& value, Facts& record) {
  for (const std::string& text : value.List()) {
    const uint32_t number = Fields(value, text).Number();
    // The test also keeps the shift below in range. "0,3" sets bits 1 and 8, giving 9, while 13
    // refuses the value; switches set before that remain.
    if (number >= kPremiseDisplaySwitches) return value.Refuse();
    record.premiseDisplay = static_cast<uint16_t>(record.premiseDisplay | 1U << number);
  }
}

constexpr Key<Facts> kCommonKeys[] = {
    {"ExpandableRanges", ReadFlag<&Facts::expandRanges>},
    {"DataAbbreviated", ReadFlag<&Facts::dataAbbreviated>},
    {"DataIncomplete", ReadFlag<&Facts::dataIncomplete>},
    {"DataLanguage", ReadNumber<&Facts::language>},
    {"DataInfoAttribs", ReadNumber<&Facts::facts>},
    {"HighlightUnknownPremise", ReadCodes<&Facts::unknownPremise>},
    {"POBoxTypes", ReadRows<&Facts::poBoxTypes, ReadPOBoxType>},
    {"USASubPremDesc", ReadRows<&Facts::subPremiseIds, ReadAlternatives>},
    {"USStateList", ReadRows<&Facts::usStates, ReadState>},
    {"CANProvinceList", ReadRows<&Facts::canProvinces, ReadProvince>},
    {"UniqueZIPList", ReadUniqueZips},
    {"ElementRules", ReadRows<&Facts::elementRules, ReadElementRule>},
    {"CodeScheme", ReadScheme},
    {"PicklistPremiseDisplay", ReadPremiseDisplay},
};

}  // namespace

void ReadRecord(const Request& request, DDFCommonRecord& record) {
  SectionReader section(request, "Common");
  ReadKeys(section, kCommonKeys, record);
  // This follows ReadKeys because DataInfoAttribs stores the whole of facts and would wipe the bit
  // out. With 0x8 in the settings and a list that is not empty, facts becomes 0xC.
  if (!record.unknownPremise.empty()) record.facts |= Facts::kPremiseCanBeUnknown;
}

}  // namespace settings
