/*
 * Reads the section Brenvik into the record that prepares search terms. ReadRecord goes over the
 * section twice: once for the general keys with the caller's request, and once for the two filter
 * lists with a request of its own. A filter line is expanded here into one TextFilter for each
 * variant, with its masks, flags and needed characters worked out, so whoever applies the filters
 * has no text left to parse. Without the section the record keeps its defaults.
 */
#include "engine/settings/records/brenvik_record.h"

#include <charconv>

#include "engine/settings/records/record_readers.h"

namespace settings {
namespace {

constexpr size_t kLongestFilterText = 63;

struct FilterLetter {
  char letter;
  uint32_t flag;
};
// Letters are looked up in capitals, so entries here must be capitals to be found.
constexpr FilterLetter kFilterLetters[] = {{'S', TextFilter::kS}, {'P', TextFilter::kP},
                                           {'E', TextFilter::kE}, {'T', TextFilter::kT},
                                           {'D', TextFilter::kD}, {'M', TextFilter::kM}};

// Accepts exactly four numbers, such as "0,1,3,4". They are gathered in a local array and stored
// at the end, so a refused value leaves the record's optional untouched.
void ReadDistances(const Value& value, DDFBrenvikRecord& record) {
  Fields fields(value, value.First());
  std::array<uint16_t, 4> distances;
  for (size_t i = 0; i < distances.size(); ++i) {
    if (!fields.More()) return value.Refuse();
    distances[i] = fields.Word();
  }
  if (fields.More()) return value.Refuse();
  record.distances = distances;
}

// A line is one letter, a colon and a list of element codes. A longer or missing letter is refused
// before the codes are read.
void ReadConstraint(Fields& line, ElementConstraint& constraint) {
  std::string_view letter = line.Next(':');
  if (letter.size() != 1) return line.Setting().Refuse();
  constraint.letter = letter[0];
  constraint.elements = line.Setting().Part(line.Rest()).Codes();
}

void ReadLocator(Fields& line, Locator& locator) {
  locator.word = line.Next();
  locator.second = line.Next();
}

// A key with an empty value means no separator and stores '\0'; the default comma remains when the
// key is not read at all.
void ReadItemSeparator(const Value& value, DDFBrenvikRecord& record) {
  record.itemSeparator = value.First().empty() ? '\0' : value.First()[0];
}

// Unknown letters are passed over, and M counts only together with S. "SM" gives 0x01 | 0x20 =
// 0x21, "EM" loses the M and gives 0x04, and "M" alone gives 0, which makes ReadFilters skip the
// line.
uint32_t FilterFlags(std::string_view letters) {
  uint32_t flags = 0;
  for (char letter : letters) {
    for (const FilterLetter& entry : kFilterLetters) {
      if (entry.letter == kernel::ToUpper(letter)) flags |= entry.flag;
    }
  }
  return (flags & TextFilter::kS) != 0 ? flags : flags & ~TextFilter::kM;
}

// "B102": the object's letter, then masks of levels and tags as two hexadecimal bytes, 0 for all.
bool ReadMasks(std::string_view text, TextFilter& filter) {
  const int32_t object = text.empty() ? -1 : DDFObjectFromLetter(text[0]);
  if (object < 0) return false;
  filter.object = static_cast<uint16_t>(object);
  text.remove_prefix(1);
  // One 16-bit number holds both bytes: "B102" reads as 0x0102, so the level mask is 0x01 and the
  // tag mask 0x02.
  uint16_t masks = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), masks, 16);
  // A letter without digits, a number above 0xFFFF and anything left behind the digits all fail
  // here.
  if (error != std::errc() || end != text.data() + text.size()) return false;
  // A zero byte leaves the default 0xFF in place, which is how 0 comes to mean all.
  if ((masks >> 8) != 0) filter.levelMask = static_cast<uint8_t>(masks >> 8);
  if ((masks & 0xFF) != 0) filter.tagMask = static_cast<uint8_t>(masks & 0xFF);
  return true;
}

// "S0,E,Street,St,Str": the text to write, then the variants it stands for, itself among them.
template <std::vector<TextFilter> DDFBrenvikRecord::*member>
void ReadFilters(const Value& value, DDFBrenvikRecord& record) {
  for (const std::string& line : value.TextLines()) {
    Fields fields(value, line);
    TextFilter filter;
    if (!ReadMasks(fields.Next(), filter)) return value.Refuse();
    filter.flags = FilterFlags(fields.Next());
    // A line without a usable flag or without any text is skipped, while bad masks refuse the
    // whole value.
    if (filter.flags == 0 || !fields.More()) continue;
    // The first text is both replacement and first pattern. The example line thus yields three
    // filters that write "Street", for the patterns "Street", "St" and "Str".
    filter.replacement = filter.pattern = fields.Text(kLongestFilterText);
    while (true) {
      // The needs belong to the pattern and have to be worked out again whenever it changes.
      filter.needs = CharacterSet(filter.pattern);
      // The list takes a copy, so the same filter can be changed for the next variant. An empty
      // pattern is not stored, but an empty first text still serves as the replacement for those
      // after it.
      if (!filter.pattern.empty()) (record.*member).push_back(filter);
      if (!fields.More()) break;
      filter.pattern = fields.Text(kLongestFilterText);
    }
  }
}

constexpr Key<DDFBrenvikRecord> kBrenvikKeys[] = {
    {"BrenvikOutOfOrderScoring", ReadFlag<&DDFBrenvikRecord::outOfOrder>},
    {"SingleLineDistances", ReadDistances},
    {"SingleLineTermSeparators", ReadText<&DDFBrenvikRecord::termSeparators, 23>},
    {"ElementConstraints", ReadRows<&DDFBrenvikRecord::constraints, ReadConstraint>},
    {"SpotPostcode", ReadLines<&DDFBrenvikRecord::spotPostcode>},
    {"LowConfidenceElements", ReadCodesInOrder<&DDFBrenvikRecord::lowConfidence>},
    {"PartPAFElements", ReadCodesInOrder<&DDFBrenvikRecord::partPaf>},
    {"RemovePunctuation", ReadFlag<&DDFBrenvikRecord::removePunctuation>},
    {"ItemSeparator", ReadItemSeparator},
    {"RetainPunctuation", ReadText<&DDFBrenvikRecord::retained, 31>},
    {"Locators", ReadRows<&DDFBrenvikRecord::locators, ReadLocator>},
};

constexpr Key<DDFBrenvikRecord> kFilterKeys[] = {
    {"Filters", ReadFilters<&DDFBrenvikRecord::filters>},
    {"NonCertFilters", ReadFilters<&DDFBrenvikRecord::nonCertFilters>},
};

}  // namespace

void ReadRecord(const Request& request, DDFBrenvikRecord& record) {
  SectionReader section(request, "Brenvik");
  if (!section.Exists()) return;
  ReadKeys(section, kBrenvikKeys, record);

  // Both lists are read by their own names: for uncertified use the first would give the second.
  // Settings with one list mean it for both.
  SectionReader plain({request.instance, request.name, request.dataMap, false, request.loading},
                      "Brenvik");
  ReadKeys(plain, kFilterKeys, record);
  // This has to follow the reading of both keys, as an empty list is the sign that the settings
  // gave no filters for uncertified use.
  if (record.nonCertFilters.empty()) record.nonCertFilters = record.filters;
}

}  // namespace settings
