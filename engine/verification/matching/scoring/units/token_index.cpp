#include "engine/verification/matching/scoring/units/token_index.h"

#include <algorithm>
#include <cassert>
#include <functional>
#include <optional>
#include <tuple>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/matching/core/text/given_names.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

using settings::WordKind;

// A unit that equals none of the data's.
constexpr Equivalence kIllegibleNumber = UINT64_MAX;
constexpr uint32_t kMostRangeSteps = 50;  // of a longer range only the ends are indexed

Span SpanOf(size_t first, size_t length) {
  return {static_cast<uint8_t>(first), static_cast<uint8_t>(first + length - 1)};
}

class TokenIndexer {
 public:
  TokenIndexer(const SLGInstance& instance, SLGToken& token)
      : instance_(instance),
        table_(*instance.tables.equivalences),
        text_(token.text),
        may_have_house_(token.MayHold(kHouseNumber)),
        may_have_premise_(token.determined.Has(datafiles::kPremise) ||
                          token.user.Has(datafiles::kPremise)),
        index_(token.units) {}

  void Read(size_t offset) {
    bool in_word = false;
    while (offset < text_.size()) {
      SLGEquivLookupResult found = table_.LookupAt(text_, offset);
      if (found.equivalence == kNoEquivalence) {
        in_word = false;
        ++offset;
        continue;
      }
      const auto unit = static_cast<uint8_t>(index_.units.size());
      if (!in_word) index_.words.push_back({unit, unit});
      index_.words.back().last = unit;
      in_word = true;

      if (found.place.numeric && HasWildcardBeside(offset, found.length)) {
        found.equivalence = kIllegibleNumber;
        found.extras = {};
      }
      CarrySecond(found);
      AddUnit(found, offset);
      AddMisspeltDirection(found, offset);
      AddJointDirection(found, offset);
      offset = index_.units.back().characters.last + size_t{1};
    }
    Finish();
  }

 private:
  struct RangeEnd {
    size_t separator, offset;
    SLGEquivLookupResult number;
  };

  // In "Flats 2 & 3" the 3 is a flat too.
  void CarrySecond(SLGEquivLookupResult& found) {
    if (found.second != kNoEquivalence) {
      carried_ = found.second;
    } else if (found.place.numeric) {
      found.second = carried_;
    } else if (found.place.starts_word && !found.place.ends_word) {
      carried_ = kNoEquivalence;
    }
  }

  // "1?" may be 10 or 12, but hardly the house number 1.
  bool HasWildcardBeside(size_t offset, size_t length) const {
    auto is_wildcard = [&](size_t at) {
      return at < text_.size() && (text_[at] == '?' || text_[at] == '*');
    };
    return is_wildcard(offset - 1) || is_wildcard(offset + length);
  }

  uint32_t NumberAt(size_t offset) const {
    return ValueOfDigits(LeadingDigits(text_.substr(offset)));
  }

  // The length of what joins the ends of a range: "12-16", "12 to 16", "12 & 16"; 0 when nothing
  // does.
  size_t JoinLength(size_t offset) const {
    const std::string_view text = text_.substr(offset);
    if (SLGEquivIsBaseChar(table_, text) || text.starts_with('&')) return 1;
    for (const std::string_view word : {"and ", "to ", "et "}) {
      if (kernel::StartsWithNoCase(text, word)) return word.size();
    }
    return 0;
  }

  bool MayBeHouse(size_t offset) const {
    const house_numbers::Number* number = TypedNumberAt(offset);
    return number == nullptr || numbers_->MayBeHouse(*number, instance_.request.has_house_number);
  }
  // An end of a range must be a whole number: the 6 of a Dutch "2-6" is an addition. Only houses
  // are numbered on, so "#08-12", "Flat 2-4" and a ZIP+4 code are no ranges.
  bool MayEndRange(size_t offset) const {
    const house_numbers::Number* number = may_have_house_ ? TypedNumberAt(offset) : nullptr;
    return number != nullptr && number->counts == house_numbers::Counts::kHouse &&
           number->addition.empty();
  }

  // They are read when the first is met: most texts have none.
  const house_numbers::TypedNumbers& Numbers() const {
    return numbers_ ? *numbers_ : numbers_.emplace(*instance_.options.habits, text_);
  }
  const house_numbers::Number* TypedNumberAt(size_t offset) const { return Numbers().At(offset); }

  bool NamesUnit() const {
    using house_numbers::Counts;
    return may_have_premise_ && (kernel::HasDigit(text_) || index_.has_short_word) &&
           std::ranges::any_of(Numbers().All(), [](const house_numbers::Number& number) {
             return !number.word.empty() &&
                    (number.counts == Counts::kUnit || number.counts == Counts::kFloor);
           });
  }

  // The separator and the greater number behind a number.
  std::optional<RangeEnd> FindRangeEnd(uint32_t low, size_t behind) const {
    const size_t separator = kernel::SkipBlanks(text_, behind);
    const size_t length = JoinLength(separator);
    if (length == 0) return std::nullopt;
    const size_t offset = kernel::SkipBlanks(text_, separator + length);
    if (NumberAt(offset) <= low || !MayEndRange(offset)) return std::nullopt;
    return RangeEnd{separator, offset, table_.LookupAt(text_, offset)};
  }

  void AddUnit(const SLGEquivLookupResult& found, size_t offset) {
    InputUnit& unit = index_.units.emplace_back();
    unit.equivalence = found.equivalence;
    unit.characters = SpanOf(offset, found.length);
    unit.place = found.place;

    const std::string_view typed = text_.substr(offset, found.length);
    const size_t digits = typed.find_first_of("0123456789");
    const uint32_t low = found.place.numeric ? NumberAt(offset + digits) : 0;
    const std::optional<RangeEnd> end = found.place.numeric && MayEndRange(offset + digits)
                                            ? FindRangeEnd(low, offset + found.length)
                                            : std::nullopt;
    if (end) {
      unit.is_range = true;
      unit.characters = SpanOf(offset, end->offset + end->number.length - offset);
    }

    Add(found, typed).range_end = unit.is_range;
    for (Equivalence extra : found.extras) {
      SLGEquivLookupResult meaning = found;
      meaning.equivalence = extra;
      Add(meaning, typed);
    }
    AddAdditionInFull(found, typed);
    if (end) {
      AddRange(low, *end);
    } else if (found.length > 1 && (found.flags & FormFlags::kByLetters) != 0) {
      AddLetters(found, offset);
    }
  }

  // The B of "12B" is BIS too in France, but not that of "Bat B".
  void AddAdditionInFull(SLGEquivLookupResult found, std::string_view typed) {
    if (!instance_.options.habits->has_bis || !may_have_house_ || found.place.numeric) return;
    const std::string_view full = house_numbers::AdditionInFull(*instance_.options.habits, typed);
    if (full.empty()) return;
    const house_numbers::Number* number =
        TypedNumberAt(static_cast<size_t>(typed.data() - text_.data()));
    const bool is_addition = number != nullptr && number->addition.data() == typed.data() &&
                             number->counts == house_numbers::Counts::kHouse;
    if (!is_addition) return;
    found.equivalence = table_.LookupAt(full, 0).equivalence;
    Add(found, typed);
  }

  // "12-16" stands for the houses of one side of the street, unless the settings say all.
  void AddRange(uint32_t low, RangeEnd end) {
    constexpr uint32_t kEveryNumber =
        DDFVelmoraSettings::kAllToAll | DDFVelmoraSettings::kCreateAllInbetween;
    const uint32_t high = NumberAt(end.offset);
    const bool one_side =
        (high - low) % 2 == 0 && (instance_.Settings().rangeMatching & kEveryNumber) == 0;
    const uint32_t step = one_side ? 2 : 1;

    SLGEquivLookupResult separator = table_.LookupAt(text_, end.separator);
    separator.equivalence = kBaseCharacter;
    Add(separator, text_.substr(end.separator, 1));
    CarrySecond(end.number);
    SLGEquivLookupResult between = end.number;
    if ((high - low) / step <= kMostRangeSteps) {
      for (uint32_t number = low + step; number < high; number += step) {
        between.equivalence = table_.OfNumber(number);
        AddSilently(between).within_range = true;
        if (instance_.trace.Detail()) {
          TraceHead(between);
          instance_.trace.Print("  <range: %u>\n", number);
        }
      }
    }
    Add(end.number, text_.substr(end.offset, end.number.length)).range_end = true;
  }

  // The letters of a listed form, so that "Park Side" holds all of Parkside.
  void AddLetters(const SLGEquivLookupResult& form, size_t offset) {
    for (uint8_t part = 1; part <= form.length; ++part) {
      const size_t at = offset + part - 1;
      if (kernel::IsDigit(text_[at])) continue;
      SLGEquivLookupResult letter = table_.Lookup(text_.substr(at), Reading::kOneCharacter);
      if (letter.equivalence == kNoEquivalence) continue;
      letter.place.starts_word = part == 1 && form.place.starts_word;

      Occurrence& occurrence = AddSilently(letter);
      occurrence.part = part;
      occurrence.characters = SpanOf(at, 1);
    }
  }

  // American data have only the N of North Main Street, which has no letters to find in "Nroth". A
  // short word must have them all: Easy Street is no East Street.
  void AddMisspeltDirection(const SLGEquivLookupResult& first, size_t offset) {
    constexpr size_t kLong = 5;
    const bool begins_name = first.length == 1 && first.place.starts_word && !first.place.ends_word;
    if (!begins_name || !instance_.options.habits->has_directions) return;
    const settings::Vocabulary& words = instance_.options.habits->words;
    const settings::WordRow* meant = words.Find(WordKind::kDirection, text_.substr(offset, 1));
    if (meant == nullptr) return;
    const size_t end = kernel::SkipWhile(text_, offset, kernel::IsAnyLetter);
    const std::string typed = kernel::Upper(text_.substr(offset, end - offset));
    const std::string direction = kernel::Upper(meant->forms.front());
    const auto is_near = [&](const settings::WordRow& row) {
      return row.kind == WordKind::kDirection &&
             CountSlips(typed, kernel::Upper(row.forms.front())) <= 1;
    };
    const bool has_its_letters =
        direction.size() >= kLong || std::ranges::is_permutation(typed, direction);
    // "Sorth" may be either.
    if (!has_its_letters || !is_near(*meant) || std::ranges::count_if(words.Rows(), is_near) > 1)
      return;
    const SLGEquivLookupResult found = table_.LookupAt(direction, 0);
    if (found.length < direction.size()) return;  // it is only letters there
    AddSilently(found).characters = SpanOf(offset, typed.size());
  }

  // "S.W. Ash St" and "South West Ash St" may be SW Ash St, and "5 S West St" may not.
  void AddJointDirection(const SLGEquivLookupResult& first, size_t offset) {
    const house_numbers::Habits& habits = *instance_.options.habits;
    const bool is_word = first.place.starts_word && first.place.ends_word && !first.place.numeric;
    if (!is_word || !habits.has_directions) return;
    std::string joint;
    size_t end = offset;
    for (size_t word = 1; word <= 2; ++word) {
      const size_t start = kernel::SkipWhile(text_, end, std::not_fn(kernel::IsAlnum));
      end = kernel::SkipWhile(text_, start, kernel::IsAnyLetter);
      joint += house_numbers::DirectionOf(habits, text_.substr(start, end - start));
      if (joint.size() != word) return;
    }
    const SLGEquivLookupResult found = table_.LookupAt(joint, 0);
    if (found.length == joint.size()) AddSilently(found).characters = SpanOf(offset, end - offset);
  }

  Occurrence& AddSilently(const SLGEquivLookupResult& found) {
    const Span characters = index_.units.back().characters;
    return index_.occurrences.emplace_back(Occurrence{
        .equivalence = found.equivalence,
        .second = found.second,
        .spelling = found.spelling,
        .rule = found.rule,
        .unit = static_cast<uint8_t>(index_.units.size() - 1),
        .characters = characters,
        .place = found.place,
        .may_be_house = !found.place.numeric || !may_have_house_ || MayBeHouse(characters.last)});
  }

  Occurrence& Add(const SLGEquivLookupResult& found, std::string_view typed) {
    if (instance_.trace.Detail()) {
      TraceHead(found);
      instance_.trace.Print("\"%.*s\"\n", static_cast<int>(typed.size()), typed.data());
    }
    return AddSilently(found);
  }

  // Of a number's equivalence the trace shows the value.
  void TraceHead(const SLGEquivLookupResult& found) const {
    auto shown = [](Equivalence equivalence) { return static_cast<uint32_t>(equivalence); };
    instance_.trace.Print(" %2zu  |  %4u  |  %4u  | ", index_.units.size() - 1,
                          shown(found.equivalence), shown(found.second));
  }

  void Finish() {
    index_.has_short_word = HasShortWord(text_);
    index_.names_unit = NamesUnit();
    std::ranges::sort(index_.occurrences, {}, [](const Occurrence& occurrence) {
      return std::tuple(occurrence.equivalence, occurrence.unit, occurrence.part);
    });
    uint16_t start = 0;
    for (Equivalence small = 0; small <= kSmallEquivalences; ++small) {
      while (start < index_.occurrences.size() && index_.occurrences[start].equivalence < small) {
        ++start;
      }
      index_.starts[small] = start;
    }
    for (size_t i = 0; i < text_.size(); ++i) {
      const bool counts = kernel::IsDigit(text_[i]) || table_.IsLetter(text_[i]);
      index_.alphanumerics_before[i + 1] = index_.alphanumerics_before[i] + (counts ? 1 : 0);
    }
  }

  const SLGInstance& instance_;
  const EquivalenceTable& table_;
  const std::string_view text_;
  mutable std::optional<house_numbers::TypedNumbers> numbers_;
  const bool may_have_house_, may_have_premise_;
  UnitIndex& index_;
  Equivalence carried_ = kNoEquivalence;
};

std::span<InputUnit> UnitsOfWord(SLGToken& token, Span word) {
  return std::span(token.units.units).subspan(word.first, word.Length());
}

// The first word of the address that reads as this one does; perhaps the word itself.
std::span<InputUnit> FirstEqualWord(Tokens& tokens, std::span<InputUnit> word) {
  for (SLGToken& token : tokens) {
    for (Span units : token.units.words) {
      const std::span<InputUnit> other = UnitsOfWord(token, units);
      if (std::ranges::equal(other, word, {}, &InputUnit::equivalence, &InputUnit::equivalence)) {
        return other;
      }
    }
  }
  return word;
}

}  // namespace
}  // namespace matching

void SLGTokenEquivalences(SLGInstance& instance, SLGToken& token) {
  assert(token.text.size() <= matching::kLongestTokenText);
  KXAllocating what("SLG: Failed to allocate base table letter positions");
  token.units.units.clear();
  token.units.words.clear();
  token.units.occurrences.clear();
  token.units.serial = ++instance.scratch.tokens_indexed;

  const uint32_t box = ObjectBit(datafiles::kPoBox);
  if (token.determined.mask == box || token.user.mask == box) std::erase(token.text, ' ');

  // A care-of word says nothing about the premise behind it.
  size_t start = 0;
  if (((token.determined.mask | token.user.mask) & ObjectBit(datafiles::kPremise)) != 0) {
    start = token.text.size() - SLGCareOfSkip(instance, token.text).size();
  }

  instance.trace.Tell(" Pos | Equiv  | Second | Text\n------------------------------------\n");
  matching::TokenIndexer(instance, token).Read(start);
}

void SLGListDuplicateInputWords(SLGInstance& instance) {
  if (!instance.Settings().listInputWords) return;
  for (SLGToken& token : instance.request.tokens) {
    for (matching::Span units : token.units.words) {
      const std::span<matching::InputUnit> word = matching::UnitsOfWord(token, units);
      const auto first = matching::FirstEqualWord(instance.request.tokens, word);
      if (first.data() == word.data()) continue;
      for (matching::InputUnit& unit : word) unit.repeated = true;
      for (matching::InputUnit& unit : first) unit.repeated = unit.first_of_repeated = true;
    }
  }
}
