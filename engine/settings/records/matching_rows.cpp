/*
 * Turns settings of several lines into vectors of small structures, one row function for each
 * grammar. A row function takes its fields from left to right out of a Fields cursor, and reports
 * bad text through the setting, not by a return value. A table ties these functions to the fields
 * of the record; threshold sets and equivalence rules, whose settings are numbered, are read
 * separately after it. The default thresholds and two lookups are here as well, and
 * GenderWords::Find depends on the sorting done while reading.
 */
#include <algorithm>

#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/record_readers.h"
#include "kernel/text/text.h"

// The matching settings that are made of rows, each with a grammar of its own.
namespace settings {
namespace {

using Record = DDFVelmoraSettings;

constexpr uint16_t kMostThresholdSets = 16;
constexpr uint16_t kMostEquivalenceRules = 255;
// Shared by the sub-item weights of ReadWeighting and the sources of ReadTagMerge.
constexpr size_t kMostItems = 8;
constexpr uint16_t kPerCent = 100;

// Too large a number is lowered, not refused: 150 becomes 100. The comparison is made before the
// number is narrowed to 16 bits; otherwise 65546 would turn into 10.
uint16_t PerCent(uint32_t number) {
  return static_cast<uint16_t>(std::min<uint32_t>(number, kPerCent));
}

// Braces evaluate their contents from left to right, so the three words land in minimum, factor
// and cutOff as written. Arguments of an ordinary function call would have no such order.
void ReadDowngrade(Fields& line, CoverageDowngrade& row) {
  row = {line.Element(), line.Word(), line.Word(), line.Word()};
}

void ReadElementNumber(Fields& line, ElementNumber& row) { row = {line.Element(), line.Word()}; }

// The weight may be left out: "S11" counts with 100, "S11,40" with 40.
void ReadPrivateAlias(Fields& line, ElementNumber& row) {
  row.element = line.Element();
  row.value = line.More() ? line.Word() : kPerCent;
}

// The grammar is that of ReadElementNumber, but the element must not name a sub-item.
void ReadMissingBonus(Fields& line, ElementNumber& row) {
  ReadElementNumber(line, row);
  if (row.element.item != kAnyElement) {
    line.Setting().Refuse("ScoreMissingBonus doesn't support sub-items");
  }
}

// "S11,P11,Left,Yes,No,2"
void ReadRestriction(Fields& line, PositionRestriction& row) {
  row.a = line.Element();
  row.b = line.Element();
  // The example gives left = true, sameTokenExempt = true, zeroWeight = false and distance 2.
  row.left = line.One(kLeftRight) != 0;
  row.sameTokenExempt = line.One(kYesNo) != 0;
  row.zeroWeight = line.One(kYesNo) != 0;
  row.distance = line.Word();
}

// "H,S11,P12"; there is no other letter.
void ReadOverride(Fields& line, ElementPair& row) {
  // Refuse does not leave the function; the pair is still read, and the failure stays with the
  // setting.
  if (line.Next() != "H") line.Setting().Refuse();
  ReadPair(line, row);
}

// "S11:20,10,M"
void ReadCumulate(Fields& line, CumulateRule& row) {
  row.element = line.Element(':');
  // Read with Number and not Word, so that PerCent sees the full value before it is narrowed. The
  // example gives reduction 20, limit 10 and, for M, the close threshold.
  row.reduction = PerCent(line.Number());
  row.limit = PerCent(line.Number());
  constexpr Choice kThresholds[] = {{"M", 0}, {"E", 1}};
  row.exact = line.One(kThresholds) != 0;
}

// "S11:100(70,30)"
void ReadWeighting(Fields& line, ScoreWeight& row) {
  row.element = line.Element(':');
  if (!line.More()) return line.Setting().Refuse();
  row.percentage = line.Word('(');
  // The brackets are not optional: "S11:100" has nothing left after the percentage and is refused.
  if (!line.More()) return line.Setting().Refuse();
  // The text up to the closing bracket gets a cursor of its own, whose end also ends the list. The
  // example yields the items 70 and 30.
  Fields items(line.Setting(), line.Next(')'));
  while (!items.Rest().empty()) row.items.push_back(items.Word());
  if (row.items.size() > kMostItems) line.Setting().Refuse();
}

void ReadPreferred(Fields& line, PreferredOrder& row) {
  row = {line.Element(), line.Element(), line.Word()};
}

// "P21=P22,P12"
void ReadTagMerge(Fields& line, TagMerge& row) {
  row.target = line.Element('=');
  // All that is left of the line is one list, so it is passed on whole and not split into fields.
  // The example gives the target P21 and the sources P22, P12 in that order; one to eight sources
  // are accepted.
  row.sources = line.Setting().Part(line.Rest()).CodesInOrder();
  if (row.sources.empty() || row.sources.size() > kMostItems) line.Setting().Refuse();
}

// "S11 10 L21 5 L31-7": the element and the weight of others around it, then of these others.
void ReadDuplicateRule(Fields& line, DuplicateRule& row) {
  // Elements and weights alternate here without a fixed separator, so the line is scanned by hand.
  // The example first collects S11 with 10, L21 with 5 and L31 with 7.
  std::string_view rest = line.Rest();
  while (!rest.empty()) {
    ElementNumber& entry = row.context.emplace_back();
    rest = DDFParseElement(rest, entry.element);
    // The hyphen separates and is no minus sign: "L31-7" has the weight 7.
    if (rest.starts_with('-')) rest.remove_prefix(1);
    const size_t digits = std::min(rest.find_first_not_of("0123456789"), rest.size());
    uint32_t weight = 0;
    // An object that is still kAnyElement means that no element was recognised. The return comes
    // before element and weight are set, so a refused row is left half filled.
    if (entry.element.object == kAnyElement || !IsNumber(rest.substr(0, digits), &weight)) {
      return line.Setting().Refuse();
    }
    entry.value = static_cast<uint16_t>(weight);
    rest.remove_prefix(digits);
    // Any run of blanks and commas is skipped. At the end of the line min cuts the count to what
    // is left, the rest becomes empty and the loop ends.
    rest.remove_prefix(std::min(rest.find_first_not_of(" ,"), rest.size()));
  }
  row.element = row.context.front().element;
  row.weight = row.context.front().value;
  // The first pair describes the row itself and must be copied out before it is erased. In the
  // example S11 and 10 move to the row, and L21 and L31 remain as context.
  row.context.erase(row.context.begin());
}

// "S11:P11"
void ReadExcused(Fields& line, ExcusedMismatch& row) {
  row.element = line.Element(':');
  // Without a second element the condition stays unset, which differs from a condition on any
  // element.
  if (line.More()) row.condition = line.Element();
}

// The third field is read with Number because flags has 32 bits. "S11,2,3,80" allows a distance of
// 2, sets both kFirstCharacter and kSwap, and caps at 80.
void ReadItemConstraint(Fields& line, ItemConstraint& row) {
  row = {line.Element(), line.Word(), line.Number(), line.Word()};
}

// "S11,E,St,Street"; every field is needed.
void ReadAbbreviated(Fields& line, AbbreviatedWord& row) {
  row.element = line.Element();
  row.type = line.Text(15);
  row.first = line.Text(63);
  // One test before the last field is enough: a line that ran out earlier has nothing left here
  // either.
  if (!line.More()) line.Setting().Refuse();
  row.second = line.Text(63);
}

void ReadGenderWord(Fields& line, GenderWord& row) {
  row.word = line.Next();
  std::string_view gender = line.Next();
  // A word without a gender keeps the A it starts with. The return also guards gender[0] below,
  // which needs at least one character. The letters must be capitals; "f" is refused.
  if (gender.empty()) return;
  if (gender != "F" && gender != "M" && gender != "A") line.Setting().Refuse();
  row.gender = gender[0];
}

// The elements that hold such words, then the words.
template <GenderWords Record::*member>
void ReadGenderWords(const Value& value, Record& record) {
  GenderWords& words = record.*member;
  words.elements = value.Part(value.First()).Codes();
  words.words = RowsOf(value.FurtherLines(), ReadGenderWord);
  // GenderWords::Find searches by halves, so the order here must come from the same comparison.
  // Because the sort is stable, the first of several equal words in the settings is the one found.
  std::ranges::stable_sort(words.words, [](const auto& a, const auto& b) {
    return kernel::CompareNoCase(a.word, b.word) < 0;
  });
}

// One row function may serve several fields of the same row type, such as ReadElementNumber and
// ReadAbbreviated. The gender words have their own reader because their first line is not a row.
constexpr Key<Record> kRowKeys[] = {
    {"PAFCoverageDowngrade", ReadRows<&Record::coverageDowngrade, ReadDowngrade>},
    {"DontScoreLongStrings", ReadRows<&Record::longStrings, ReadElementNumber>},
    {"ScorePublicAliasesEx", ReadRows<&Record::publicAliasesEx, ReadElementNumber>},
    {"ScorePrivateAliases", ReadRows<&Record::privateAliases, ReadPrivateAlias>},
    {"ScorePrivateAliasesEx", ReadRows<&Record::privateAliasesEx, ReadElementNumber>},
    {"ScoreStrictSingleEquivs", ReadRows<&Record::strictSingles, ReadElementNumber>},
    {"ScoreRestrictPos", ReadRows<&Record::restrictPos, ReadRestriction>},
    {"ConflictOverrides", ReadRows<&Record::conflictOverrides, ReadOverride>},
    {"ScoreSortReverse", ReadRows<&Record::sortReverse, ReadPair>},
    {"CumulateScore", ReadRows<&Record::cumulate, ReadCumulate>},
    {"ScoreWeighting", ReadRows<&Record::weighting, ReadWeighting>},
    {"ScorePreferredOrder", ReadRows<&Record::preferredOrder, ReadPreferred>},
    {"ScoreMissingBonus", ReadRows<&Record::missingBonus, ReadMissingBonus>},
    {"ScoreCombinedTags", ReadRows<&Record::tagMerges, ReadTagMerge>},
    {"DuplicateResolutionByContext", ReadRows<&Record::duplicateRules, ReadDuplicateRule>},
    {"GenericDontMismatch", ReadRows<&Record::dontMismatch, ReadExcused>},
    {"ItemConstraints", ReadRows<&Record::itemConstraints, ReadItemConstraint>},
    {"Title", ReadGenderWords<&Record::titles>},
    {"ForenameGender", ReadGenderWords<&Record::forenames>},
    {"Abbreviations", ReadRows<&Record::abbreviations, ReadAbbreviated>},
    {"Translations", ReadRows<&Record::translations, ReadAbbreviated>},
};

// A line that names an object alone takes the place of its default.
void AddThreshold(ScoreThresholds::Table& table, const DDFElementCode& element,
                  uint16_t threshold) {
  auto& entries = table[element.object];
  const bool is_default = element == DDFElementCode{element.object};
  // The constructor puts the default at position 0. "S:60;90" therefore overwrites it, while
  // "S11:55;80" is appended. The test for an empty list matters for the last object, which starts
  // without a default.
  if (is_default && !entries.empty()) {
    entries[0].threshold = threshold;
  } else {
    entries.push_back({element.level, element.tag, element.item, threshold});
  }
}

// "S11:55;80"
void ReadThresholds(const Value& value, ScoreThresholds& set) {
  for (const std::string& line : value.TextLines()) {
    Fields fields(value, line);
    const DDFElementCode element = fields.Element(':');
    const auto close = static_cast<uint16_t>(fields.NeededNumber(';'));
    const auto exact = static_cast<uint16_t>(fields.NeededNumber());
    // The check must come before AddThreshold, which uses the object as an index into a fixed
    // array. A bad line thus changes neither table and ends the reading; lines before it keep
    // their effect.
    if (!value.Ok()) return;
    AddThreshold(set.close, element, close);
    AddThreshold(set.exact, element, exact);
  }
}

// Without the count there is one set, the defaults, and ScoreThreshold1 does not count.
void ReadThresholdSets(SectionReader& section, std::vector<ScoreThresholds>& sets) {
  std::optional<Value> count = section.Find("ScoreThresholdSetsCount");
  const auto number = static_cast<uint16_t>(count ? count->Number(0) : 0);
  // The pointer is set whenever this holds, since a missing count gives 0. Sixteen sets are
  // accepted.
  if (number > kMostThresholdSets) return count->Refuse();
  // New sets are built with the default thresholds, so a set whose lines are missing still has
  // usable values.
  sets.resize(std::max<size_t>(number, 1));
  for (int set = 1; set <= number; ++set) {
    auto lines = section.Find(("ScoreThreshold" + std::to_string(set)).c_str());
    // Settings count from 1, the vector from 0: ScoreThreshold1 fills sets[0].
    if (lines) ReadThresholds(lines->As("ScoreThresholdN"), sets[set - 1]);
  }
}

// "S11 3"
void ReadEquivalenceValue(Fields& line, ElementNumber& row) {
  row = {line.Element(' '), line.Word()};
}

// "OLT" or "OLT_EXCLUSIVE", then the values.
void ReadEquivalenceRule(const Value& value, EquivalenceRule& rule) {
  constexpr Choice kKinds[] = {{"OLT", EquivalenceRule::kOrdinary},
                               {"OLT_EXCLUSIVE", EquivalenceRule::kExclusive}};
  rule.kind = static_cast<uint16_t>(Fields(value, value.First()).One(kKinds));
  rule.values = RowsOf(value.FurtherLines(), ReadEquivalenceValue);
}

}  // namespace

ScoreThresholds::ScoreThresholds() {
  struct Default {
    char letter;
    uint16_t close, exact;
  };
  constexpr Default kDefaults[] = {
      {'P', 60, 85}, {'O', 51, 80}, {'S', 55, 80}, {'L', 58, 80}, {'N', 60, 85}};
  // Every object but the last first gets 100 for both levels, and objects not listed in kDefaults
  // keep it. This loop must run first, because the next one writes to entry 0.
  for (size_t object = 0; object + 1 < close.size(); ++object) {  // none for retained text
    close[object].push_back({.threshold = kPerCent});
    exact[object].push_back({.threshold = kPerCent});
  }
  for (const Default& entry : kDefaults) {
    close[DDFObjectFromLetter(entry.letter)][0].threshold = entry.close;
    exact[DDFObjectFromLetter(entry.letter)][0].threshold = entry.exact;
  }
}

// Returns a pointer into words, valid until that vector changes, or null. The search gives the
// first word not below the one sought, which may be a different word or the end, hence both tests.
const GenderWord* GenderWords::Find(std::string_view word) const {
  const auto found = std::ranges::partition_point(
      words, [&](const auto& listed) { return kernel::CompareNoCase(listed.word, word) < 0; });
  return found != words.end() && kernel::EqualNoCase(found->word, word) ? &*found : nullptr;
}

// The loop does not stop at the first hit, so the last entry that agrees wins: if entries with 5
// and then 3 both agree, the result is 3. No match gives 0, the same as an entry with the value 0.
uint16_t EquivalenceRule::Value(uint16_t object, uint16_t level, uint16_t tag) const {
  uint16_t found = 0;
  for (const ElementNumber& entry : values) {
    if (kernel::ElementsAgree(entry.element, {object, level, tag})) found = entry.value;
  }
  return found;
}

void ReadMatchingRows(SectionReader& section, DDFVelmoraSettings& record) {
  ReadKeys(section, kRowKeys, record);
  ReadThresholdSets(section, record.thresholdSets);
  section.Numbered("EquivalenceRuleCount", kMostEquivalenceRules, "EquivalenceRule",
                   [&](const Value& value) {
                     // The rule is added before it is read, so each call of the reader leaves an
                     // entry, and the entries keep the order of the calls.
                     ReadEquivalenceRule(value, record.equivalenceRules.emplace_back());
                   });
}

}  // namespace settings
