/*
 * Fills the record of the matching client from the section VelmoraClient. ReadRecord applies one
 * table to the record itself, a second to its nested rules for capitals, and then reads the
 * numbered premise retentions. Some readers build on what others stored: the general close match
 * mask spreads to the masks for parts, and PO box matches attach to names already read. The order
 * of entries in kClientKeys follows these dependencies. Without the section the record stays as it
 * was.
 */
#include "engine/settings/records/client_record.h"

#include <algorithm>

#include "engine/settings/records/record_readers.h"
#include "kernel/text/characters.h"

namespace settings {
namespace {

constexpr size_t kLongestRetentionText = 63;

constexpr Key<PremiseRetention> kRetentionTags[] = {
    {"PAT", ReadText<&PremiseRetention::pattern, kLongestRetentionText>},
    {"OUT", ReadText<&PremiseRetention::output, kLongestRetentionText>},
    {"SPL", ReadText<&PremiseRetention::split, kLongestRetentionText>},
    {"CAP", ReadText<&PremiseRetention::capitals, kLongestRetentionText>},
    {"OLT", ReadCode<&PremiseRetention::element>},
    {"ADD", ReadChoice<&PremiseRetention::addLeft, kLeftRight>},
};

// The mask for all kinds of search; those for premise, street and place may then differ.
void ReadCloseMatches(const Value& value, ClientRecord& record) {
  // Masks 1 and 2 are left alone, while 3 to 5 take the general value as their start. The keys for
  // premise, street and place stand behind this one in kClientKeys; stored earlier, their values
  // would be overwritten here.
  record.masks[0] = value.Number(0);
  std::fill(record.masks.begin() + 3, record.masks.end(), record.masks[0]);
}

// The member's array decides how many numbers are read: four for the names, three for suppression.
// All of its elements are assigned, so a default such as the 15 in namesTolerance does not outlast
// a value that is read.
template <auto member>
void ReadNumbers(const Value& value, ClientRecord& record) {
  Fields fields(value, value.First());
  for (auto& number : record.*member) {
    // The cast narrows to the element type, so a 16-bit table keeps the low 16 bits of a number.
    number = static_cast<std::remove_reference_t<decltype(number)>>(fields.Number());
  }
  // Numbers beyond the size of the array refuse the value, after those that fit have been stored.
  if (fields.More()) value.Refuse();
}

// The second part counts as prefix when it begins with a capital P; an empty part or a small p
// leaves it false.
void ReadPOBoxName(Fields& line, POBoxName& name) {
  name.name = line.Next();
  name.prefix = line.Next().starts_with('P');
}

// In step with the names.
void ReadPOBoxMatch(const Value& value, ClientRecord& record) {
  const std::vector<std::string> lines = value.TextLines();
  // Line i belongs to name i, so the names must have been read before. With three names and two
  // lines the third keeps match 0, and lines beyond the names are ignored.
  for (size_t i = 0; i < std::min(lines.size(), record.poBoxNames.size()); ++i) {
    record.poBoxNames[i].match = Fields(value, lines[i]).Word();
  }
}

// "F,N,Flat,FL"; lines of another form are passed over.
void ReadSecondaryInfo(const Value& value, ClientRecord& record) {
  for (const std::string& line : value.TextLines()) {
    Fields fields(value, line);
    std::string_view kind = fields.Next(), position = fields.Next();
    // Kind and position must be one character each, which also makes the indexing with [0] below
    // valid.
    if (kind.size() != 1 || position.size() != 1 || !fields.More()) continue;
    // Small letters are accepted: "f,n,Flat,FL" is stored as kind F and position N with its words.
    SecondaryInfo info{kernel::ToUpper(kind[0]), kernel::ToUpper(position[0]), {}};
    ReadAlternatives(fields, info.words);
    // Only flats and levels with position N, O or S are kept, and a line that yields no words is
    // dropped too.
    const bool known = std::string_view("FL").find(info.kind) != std::string_view::npos &&
                       std::string_view("NOS").find(info.position) != std::string_view::npos;
    if (known && !info.words.empty()) record.secondaryInfo.push_back(std::move(info));
  }
}

void ReadCounty(Fields& line, USCounty& county) {
  county.state = line.Next();
  county.number = line.Word();
  county.name = line.Next();
}

void ReadDependantCapital(Fields& line, USDependantCapital& capital) {
  // The comma is looked for before the element is taken, since Rest no longer shows the whole line
  // afterwards. A line without one is refused with a message of its own.
  if (line.Rest().find(',') == std::string_view::npos) {
    return line.Setting().Refuse("DDF: Invalid US dependant capitalisation");
  }
  capital.element = line.Element();
  capital.pattern = line.Next();
}

constexpr size_t kLongestCapitalPattern = 7;
constexpr Key<USCapitals> kCapitalKeys[] = {
    {"USLowerInMiddle", ReadList<&USCapitals::lowerInMiddle, kLongestCapitalPattern>},
    {"USUpperAfter", ReadList<&USCapitals::upperAfter, kLongestCapitalPattern>},
    {"USLowerAfter", ReadList<&USCapitals::lowerAfter, kLongestCapitalPattern>},
    {"USFirstAfter", ReadList<&USCapitals::firstAfter, kLongestCapitalPattern>},
    {"USLowerAfterDigits", ReadList<&USCapitals::lowerAfterDigits, kLongestCapitalPattern>},
};

// POBoxName must stay ahead of POBoxMatch, and SuppressCloseMatches ahead of the masks for parts,
// because the later entries add to what the earlier ones stored.
constexpr Key<ClientRecord> kClientKeys[] = {
    {"SuppressCloseMatches", ReadCloseMatches},
    {"ExtSuppressCloseMatches", ReadNumberAt<&ClientRecord::masks, 1>},
    {"Ext2SuppressCloseMatches", ReadNumberAt<&ClientRecord::masks, 2>},
    {"PremPartSuppressCloseMatches", ReadNumberAt<&ClientRecord::masks, 3>},
    {"StreetPartSuppressCloseMatches", ReadNumberAt<&ClientRecord::masks, 4>},
    {"PlacePartSuppressCloseMatches", ReadNumberAt<&ClientRecord::masks, 5>},
    {"CertificationAvailable", ReadFlag<&ClientRecord::certificationAvailable>},
    {"NamesToleranceTable", ReadNumbers<&ClientRecord::namesTolerance>},
    {"SuppressionToleranceTable", ReadNumbers<&ClientRecord::suppressionTolerance>},
    {"MatchingSeparators", ReadText<&ClientRecord::separators, 95>},
    {"MatchingValue", ReadNumber<&ClientRecord::matchingValue>},
    {"PremisePatterns", ReadLines<&ClientRecord::premisePatterns, 63>},
    {"POBoxName", ReadRows<&ClientRecord::poBoxNames, ReadPOBoxName>},
    {"POBoxMatch", ReadPOBoxMatch},
    {"SecondaryInfo", ReadSecondaryInfo},
    {"SuppressionSets", ReadList<&ClientRecord::suppressionSets, 79>},
    {"TypedownFullString", ReadFlag<&ClientRecord::typedownFullString>},
    {"NZLMajorPlaceList", ReadList<&ClientRecord::nzMajorPlaces>},
    {"USCountyList", ReadRows<&ClientRecord::usCounties, ReadCounty>},
    {"USDependantCap", ReadRows<&ClientRecord::dependantCaps, ReadDependantCapital>},
};

}  // namespace

void ReadRecord(const Request& request, ClientRecord& record) {
  SectionReader section(request, "VelmoraClient");
  if (!section.Exists()) return;
  ReadKeys(section, kClientKeys, record);
  // The keys for capitals stand in the same section but fill a nested struct, so they need a table
  // of their own type.
  ReadKeys(section, kCapitalKeys, record.usCapitals);
  section.Numbered(
      "PremiseRetentionCount", 0xFFFF, "PremiseRetention",
      [&](const Value& value) { ReadTags(value, kRetentionTags, record.retention.emplace_back()); },
      "DDF: Premise retention setting missing");
}

}  // namespace settings
