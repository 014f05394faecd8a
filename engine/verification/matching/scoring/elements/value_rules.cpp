/*
 * Turns an alignment of a record's value with a typed token into a score, or into an empty match
 * if a rule refuses it. ScoreAlignment hands both to a ValueJudge, whose Judge first grades the
 * units that fit, then lowers or cancels the score by rules for short values, flats, ordinals,
 * house numbers and names, and last fills in the cell. The steps share score_, grade_ and the
 * judge's own alignment, so their order matters. IsBetterValueMatch then decides whether a new
 * result replaces the cell found before.
 */
#include "engine/verification/matching/scoring/elements/value_rules.h"

#include <algorithm>
#include <functional>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr int kAlmostFull = 99;
constexpr DDFElementCode kMainStreet = {datafiles::kStreet, 0, 0};
constexpr DDFElementCode kTopPlace = {datafiles::kPlace, 0, 0};

// Rounds down: 100 becomes 90, and 99 becomes 89.
int LessATenth(int points) { return points * 9 / 10; }

int CharactersOfUnits(std::span<const ValueUnit> units) {
  int characters = 0;
  for (const ValueUnit& unit : units) characters += unit.length;
  return characters;
}

// Judges one alignment. It keeps references to the task and the circumstances, which must outlive
// it. The steps may alter its alignment, so a second call of Judge could start from another one
// than the first.
class ValueJudge {
 public:
  ValueJudge(const AlignmentTask& task, const Alignment& alignment,
             const ValueCircumstances& circumstances)
      : task_(task),
        circumstances_(circumstances),
        options_(task.instance.options),
        element_(task.entry.element),
        traits_(*task.entry.traits),
        index_(task.token.units),
        alignment_(alignment),
        units_(static_cast<int>(task.value.size())) {}

  SLGWordMatch Judge() {
    // An empty alignment gets one more chance, as a number behind a hash sign.
    if (alignment_.empty() && !FindUnitBehindHashSign()) return {};
    const bool leaves_input =
        alignment_.input_span.Length() < static_cast<int>(index_.units.size());
    if ((task_.whole_token && leaves_input) || IsFrenchNumberWithoutDigits()) return {};

    Grade(leaves_input);
    ApplyCoverageRules();
    // Capped here, since ApplyNameRules looks for a score of exactly kFullScore.
    score_ = std::min(score_, kFullScore);
    // "V. Hugo" may be another, and all else must fit.
    if (task_.pass == kGivenNamesPass) score_ = score_ < kFullScore ? 0 : traits_.exact - 1;
    // These tests must see the score that the coverage rules have left: a small string that lost
    // points there falls below its alias weight and is refused.
    if (IsInexactSmallString() || IsRefusedShortValue() || IsInexactName() || IsAnotherFlat() ||
        LacksOrdinal() || IsPartOfNumber())
      score_ = 0;
    if (score_ > 0 && IsName()) ApplyNameRules();
    SLGScoreUnmatchedWordsDowngrade();
    return score_ > 0 ? Cell() : SLGWordMatch();
  }

 private:
  bool IsName() const { return element_.object == datafiles::kName; }
  bool IsStreet() const { return element_.object == datafiles::kStreet; }
  std::span<const ValueUnit> Before() const {
    return task_.value.first(alignment_.data_span.first);
  }
  std::span<const ValueUnit> Behind() const {
    return task_.value.subspan(alignment_.data_span.last + 1);
  }
  template <typename Test>
  int CountOutside(Test test) const {
    return static_cast<int>(std::ranges::count_if(Before(), test) +
                            std::ranges::count_if(Behind(), test));
  }
  // The letters of the typed word in which the match begins.
  std::string_view TypedWord() const {
    return LettersAround(task_.token.text, alignment_.characters.first);
  }

  // --- The plain score.

  bool FindUnitBehindHashSign() {
    // Lets "# 12" stand for a unit of whatever type, such as "Apt 12": the last number in the
    // value is looked for right behind a typed hash sign.
    if (!options_.Country().hash_is_any_unit ||
        !SameElement(element_, {datafiles::kPremise, 1, 0})) {
      return false;
    }
    const size_t last_digit = task_.text.find_last_of("0123456789");
    if (last_digit == std::string_view::npos) return false;
    const size_t first_digit = task_.text.find_last_not_of("0123456789", last_digit) + 1;
    const Equivalence number = task_.instance.tables.equivalences->OfNumber(
        ValueOfDigits(LeadingDigits(task_.text.substr(first_digit))));

    // Starts at the second unit of the window, so that the sign at unit - 1 still lies inside it.
    for (uint8_t unit = task_.window.first + 1; unit < task_.window.end; ++unit) {
      const Span sign = index_.units[unit - 1].characters;
      if (index_.units[unit].equivalence != number || task_.token.text[sign.first] != '#') continue;
      const auto last = static_cast<uint8_t>(units_ - 1);
      // The typed span takes in the sign, but only the number counts as exact. Being a range form
      // spares the match the score test of IsInexactSmallString and the downgrade for unmatched
      // words.
      alignment_ = {.exact = 1,
                    .data_span = {last, last},
                    .input_span = {static_cast<uint8_t>(unit - 1), unit},
                    .characters = {sign.first, index_.units[unit].characters.last},
                    .range_form = true};
      return true;
    }
    return false;
  }

  // Where the places decide, a match for a house must begin with a numeric unit.
  bool IsFrenchNumberWithoutDigits() const {
    return options_.PlacesDecide() && SameElement(element_, {datafiles::kPremise, 0, 0}) &&
           !index_.units[alignment_.input_span.first].place.numeric;
  }

  int ExactPoints() const {
    constexpr int kShortAbbreviation = 3;  // units
    int exact = alignment_.exact;
    // Every unit that must be typed and lies outside the match costs one exact unit: with 2 exact
    // units and 1 such unit missing, 1 is counted. Longer values are let off.
    if (task_.pass == kDataAbbreviationPass && units_ <= kShortAbbreviation) {
      exact -= CountOutside(
          [](const ValueUnit& unit) { return (unit.flags & FormFlags::kMustBeTyped) != 0; });
    }
    // An exact unit is worth kFullScore at this point; Grade divides the sum by the number of
    // units.
    int points = kFullScore * std::max(exact, 0);
    if (alignment_.loose) points = LessATenth(points);
    // The weight is a share of kFullScore, so an alias of that weight loses nothing.
    points = points * circumstances_.alias_weight / kFullScore;

    const InputUnit& typed = index_.units[alignment_.input_span.first];
    if (!typed.is_range) return points;
    // Of a typed "12-14" the house is 12, or 14 where there is no 12.
    if (units_ == 1) return IsFirstNumberOf(typed) ? points : LessATenth(points);
    // The data's "12-14" lies within a typed "10-16", but is not it.
    const bool is_within = alignment_.data_span.Length() > 1 && alignment_.end_points < 2;
    return options_.Country().ranges_hold_firms && is_within ? LessATenth(points) : points;
  }

  bool IsFirstNumberOf(const InputUnit& typed) const {
    return task_.value.front().equivalence == typed.equivalence;
  }

  // Whether what matched is one end of a range in the data: the 12 of "12-14".
  bool SLGRangeBaseCharCheck() {
    // Looks for the separator at the ends of the match or right beside them. With the units 12, -
    // and 14, a match of the 12 has it behind, at last + 1, and a match of the 14 has it in front,
    // at first - 1.
    const bool pass_allows =
        task_.pass == kDataAbbreviationPass || task_.pass == kInputAbbreviationPass;
    if (!pass_allows || !alignment_.range_form || alignment_.input_span.Length() >= units_) {
      return false;
    }
    auto is_base = [&](int unit) {
      return unit >= 0 && unit < units_ && task_.value[unit].equivalence == kBaseCharacter;
    };
    const int first = alignment_.data_span.first, last = alignment_.data_span.last;
    // A match further back in the value counts as the end of a range only if the value begins with
    // a number.
    if (first > 0 && !task_.value.front().place.numeric) return false;
    // Grade reads this mark and gives such an end a tenth less than kFullScore.
    if (options_.Country().ranges_hold_firms || (is_base(first) && first < units_ - 1)) {
      alignment_.loose = true;
    }
    return is_base(first - 1) || is_base(first) || is_base(last) || is_base(last + 1);
  }

  void Grade(bool leaves_input) {
    constexpr int kOneOfTwo = 66;
    // Taken before SLGRangeBaseCharCheck, which can mark the alignment as loose even when it
    // returns false, and that would cost these points a tenth as well.
    const int exact_points = ExactPoints();
    // The average over all units of the value, rounded down: 2 exact units of 3, without gap
    // points, make two thirds of kFullScore.
    score_ = (exact_points + GapPoints(alignment_)) / units_;

    if (SLGRangeBaseCharCheck()) {
      // One end stands for the whole range, so the average, which counts the unmatched units as
      // lost, is replaced.
      score_ = alignment_.loose ? LessATenth(kFullScore) : kFullScore;
      grade_ = circumstances_.made_up_suffix ? MatchGrade::kWholeValue : MatchGrade::kWholeToken;
    } else if (alignment_.data_span.Length() < units_) {
      grade_ = MatchGrade::kPartOfValue;
      const bool half_is_much = IsStreet() || (IsName() && task_.pass == kInputAbbreviationPass);
      // One exact unit of two would make half of kFullScore. Points of exactly kFullScore mean
      // that the unit was neither loose nor a weaker alias.
      if (half_is_much && units_ == 2 && exact_points == kFullScore) score_ = kOneOfTwo;
    } else {
      grade_ = leaves_input || circumstances_.made_up_suffix ? MatchGrade::kWholeValue
                                                             : MatchGrade::kWholeToken;
    }
  }

  // --- Short values are found in almost any text, so several rules distrust them.

  void ApplyCoverageRules() {
    const bool has_codes = options_.Country().short_words_are_codes;
    // The first branch that applies shuts out the others: a street of one letter, judged by the
    // second, never comes to the coverage row, even if it passes.
    if (has_codes && options_.matchingValue != 0 && SameElement(element_, kTopPlace)) {
      if (grade_ != MatchGrade::kWholeToken) score_ = 0;
    } else if (!has_codes && IsStreet() && task_.text.size() == 1) {
      if (HoldsValueWithin()) score_ = 0;
    } else if (traits_.coverage != nullptr) {
      SLGScoreCoverageDowngrade(*traits_.coverage);
    }
  }

  // A value that is much shorter than the token's text loses in proportion, or loses everything.
  void SLGScoreCoverageDowngrade(const settings::CoverageDowngrade& row) {
    // What stands before the first letter is not counted: of "12 High Street" the 10 letters from
    // the H on remain. A token without letters counts as 0 and causes no loss.
    std::string_view typed = task_.token.text;
    while (!typed.empty() && !kernel::IsAnyLetter(typed.front())) typed.remove_prefix(1);
    const auto of_value = static_cast<int64_t>(SLGCountAlnum(task_.text));
    const auto of_token = static_cast<int64_t>(SLGCountAlnum(typed));
    // Past this point of_token is at least 1, so the division below cannot be by zero.
    if (of_value >= of_token) return;

    // cutOff and minimum are shares on the scale of kFullScore. They are multiplied out rather
    // than divided, so that no fraction is lost to rounding.
    if (row.cutOff * of_token > kFullScore * of_value) {
      score_ = 0;
    } else if (row.minimum * of_token > kFullScore * of_value) {
      // The factor is given in per cent, and is raised by a tenth.
      const int64_t numerator = of_value * row.factor * 11, denominator = of_token * 1000;
      // With 5 of 10 characters and a factor of 150, the numerator is 8250 and the denominator
      // 10000, and a score of 80 becomes 66. A factor of 200 would give 11000, and the score stays
      // as it is rather than rise.
      if (numerator <= denominator) score_ = static_cast<int>(score_ * numerator / denominator);
    }
  }

  bool IsInexactSmallString() const {
    // Measured against the alias weight and not kFullScore, since an alias that fits exactly may
    // score no more than its weight. A match by letters is inexact whatever its score.
    const bool is_inexact =
        (!alignment_.range_form && score_ < circumstances_.alias_weight) || alignment_.by_letters;
    return is_inexact && task_.text.size() <= task_.instance.Settings().SmallStringThreshold &&
           !traits_.SmallStringExact;
  }

  // Whether the typed word is longer than the value. The North for an N is another form of it, and
  // no word that holds the letter.
  bool HoldsValueWithin() const {
    const size_t length = TypedWord().size();
    // For the value N, a typed "North" is matched as one unit of 5 characters, the length of the
    // whole word, and so is a form of it. If the match covers less than the word, the value merely
    // lies within.
    const bool is_form = alignment_.input_span.Length() == 1 &&
                         alignment_.characters.Length() == static_cast<int>(length);
    return length > task_.text.size() && !is_form;
  }

  bool IsRefusedShortValue() const {
    const CountryTraits& country = options_.Country();
    if (country.short_words_are_codes) return IsRefusedAsCode();

    constexpr size_t kLongestShortValue = 3;
    const size_t length = task_.text.size();
    if (length > kLongestShortValue || !HoldsValueWithin()) return false;
    // A letter that was typed alone anywhere in the token has been preferred by the alignment.
    if (length == 1) {
      return IsStreet() || SameElement(element_, {datafiles::kPremise, 0, 1});
    }
    if (country.routes_are_streets) {
      return SameElement(element_, {datafiles::kStreet, 0, 1}) || SameElement(element_, kTopPlace);
    }
    const size_t first = alignment_.characters.first;
    // A sub-item behind the first may begin a longer word, as the "Str" of "High^Str" does in
    // "High Strasse", provided that a blank stands before the match.
    const bool is_further_word =
        task_.entry.item > 0 && first > 0 && kernel::IsSpace(task_.token.text[first - 1]);
    return SameElement(element_, kMainStreet) && !is_further_word;
  }

  // A direction or a single letter must be a word of its own: the N of "N Main St" is not found in
  // "Nain St", nor in "12N".
  bool IsRefusedAsCode() const {
    // Items count from 0, so the directions are item 0 and those from 3 on.
    constexpr uint16_t kNameItem = 1, kTypeItem = 2;
    const bool is_direction = SameElement(element_, kMainStreet) && task_.entry.IsMultiWord() &&
                              task_.entry.item != kNameItem && task_.entry.item != kTypeItem;
    const bool is_letter = task_.text.size() == 1 && !alignment_.range_form;
    // A value that is all of the token is never refused here, since no other text is left that
    // could have lent it the letter.
    if (grade_ != MatchGrade::kWholeValue || !(is_direction || is_letter)) return false;

    const size_t first = alignment_.characters.first;
    const bool follows_digit = first > 0 && kernel::IsDigit(task_.token.text[first - 1]);
    const bool within_word = static_cast<int>(TypedWord().size()) > alignment_.characters.Length();
    // A digit right before the match, as in "12N", refuses it for streets alone; a letter of a
    // premise may follow its number.
    return score_ < kAlmostFull || within_word || (follows_digit && IsStreet());
  }

  // As many whole words as the value has, from where it was found: "Ground Floor Flat" for the
  // Floor Flat of "Top Floor Flat". Fewer when no more were typed.
  std::string_view TypedWords() const {
    const std::string_view text = task_.token.text;
    // The match may begin or end inside a word, so it is first widened to whole words. Further
    // words are then taken on a side only if the value has unmatched units there, the left side
    // first.
    size_t first = kernel::WordStart(text, alignment_.characters.first);
    size_t end = kernel::WordEnd(text, alignment_.characters.last);
    const auto lacks_word = [&] {
      return std::ranges::count(text.substr(first, end - first), ' ') <
             std::ranges::count(task_.text, ' ');
    };
    while (first > 0 && !Before().empty() && lacks_word()) {
      first = kernel::WordStartBefore(text, first);
    }
    while (end < text.size() && !Behind().empty() && lacks_word()) {
      end = kernel::WordEnd(text, kernel::SkipWhile(text, end, kernel::IsSpace));
    }
    // An empty text tells IsOtherwiseCalled that too little was typed to compare, and it then
    // finds no difference.
    return lacks_word() ? "" : text.substr(first, end - first);
  }

  // More than a slip parts Vorderhaus from Hinterhaus.
  bool IsOtherwiseCalled() const {
    const std::string_view words = TypedWords();
    // Values with digits are left to the comparison of numbers in IsAnotherFlat.
    if (SLHHasDigit(task_.text) || SLHHasDigit(words)) return false;
    const auto fold = [](std::string_view text, std::string& folded) {
      folded = text;
      std::erase_if(folded, [](char c) { return !IsAlnum(c); });
      std::ranges::transform(folded, folded.begin(), kernel::FoldUpper);
    };
    // The scratch strings are borrowed for the folded texts, and what they held is lost.
    std::string &known = task_.instance.scratch.data_text,
                &typed = task_.instance.scratch.input_text;
    fold(task_.text, known);
    fold(words, typed);
    // A typed beginning, such as "Vorder" for Vorderhaus, passes as an abbreviation.
    if (typed.empty() || known.starts_with(typed)) return false;
    const size_t distance = kernel::EditDistance(known, typed);
    // A distance of 2 passes only if both texts hold the same letters, as FLAT and FALT do.
    return distance > 2 || (distance == 2 && !std::ranges::is_permutation(known, typed));
  }

  bool IsTypedNumber(const InputUnit& unit) const {
    return kernel::IsDigit(task_.token.text[unit.characters.first]);
  }
  bool IsKnownNumber(const ValueUnit& unit) const {
    return kernel::IsDigit(task_.text[unit.offset]);
  }

  // What matched, and the unit on either side.
  std::span<const InputUnit> UnitsAround() const {
    // Clamped at both ends: a match of the first unit alone, in a token of five, gives units 0 and
    // 1.
    const size_t first = std::max(alignment_.input_span.first - 1, 0);
    const size_t end = std::min(alignment_.input_span.last + size_t{2}, index_.units.size());
    return std::span(index_.units).subspan(first, end - first);
  }

  // Whether some number stands there more often than among the others.
  template <typename Units, typename Test, typename Others>
  static bool HasFurther(const Units& units, const Test& is_number, const Others& others) {
    // Repeated numbers are counted, not just looked up: against a single typed 2, the value "2 2"
    // has a further one.
    return std::ranges::any_of(units, [&](const auto& unit) {
      const auto is_same = [&](const auto& other) { return other.equivalence == unit.equivalence; };
      return is_number(unit) &&
             std::ranges::count_if(units, is_same) > std::ranges::count_if(others, is_same);
    });
  }

  // GF3 is no slip for GF1: where the flat has one number, another was typed.
  bool IsAnotherFlat() const {
    const bool is_flat = element_.object == datafiles::kPremise && element_.level > 0;
    if (!is_flat || alignment_.exact == units_) return false;
    if (IsOtherwiseCalled()) return true;

    const auto is_typed_number = [&](const InputUnit& unit) { return IsTypedNumber(unit); };
    const auto is_known_number = [&](const ValueUnit& unit) { return IsKnownNumber(unit); };
    const std::span<const InputUnit> typed = UnitsAround();
    // 3F1 has all of GF1 but its floor.
    const std::string_view text = task_.token.text;
    const size_t word = kernel::SkipBackWhile(text, alignment_.characters.first, kernel::IsAlnum);
    const auto of_word = [&](const InputUnit& unit) { return unit.characters.first >= word; };
    const auto start = std::ranges::find_if(typed, of_word);
    // In "3F1" the word begins with the 3, before the matched F1. If the value has a number but no
    // 3, the 3 makes it another flat. The test for the end of the units must come before the span
    // is made from `start`.
    const bool is_longer = word < alignment_.characters.first && kernel::IsDigit(text[word]) &&
                           start != typed.end() &&
                           std::ranges::any_of(task_.value, is_known_number) &&
                           HasFurther(std::span(start, 1), is_typed_number, task_.value);
    // Both sides must have a number that the other lacks, as with the 1 of GF1 and the 3 of GF3.
    // If only one side has more, a number was merely left out or added.
    return is_longer || (HasFurther(task_.value, is_known_number, typed) &&
                         HasFurther(typed, is_typed_number, task_.value));
  }

  // 6th Avenue is no slip for 5th Avenue, nor is Seventh, though it ends alike.
  bool LacksOrdinal() const {
    if (!IsStreet() || alignment_.exact == units_) return false;
    const auto is_ordinal = [&](const ValueUnit& unit) {
      // Only the first unit of the value is looked at, so its length is also the offset of what
      // follows it: in "5th Avenue" the 5 has length 1, and the t stands at offset 1.
      return unit.number == 0 && IsKnownNumber(unit) &&
             kernel::IsAnyLetter(CharAt(task_.text, unit.length));
    };
    return HasFurther(task_.value, is_ordinal, UnitsAround());
  }

  // "Apt 4B" and "Apt B4" are not Apt 4, where somebody else lives, nor "2 abc" the house 2ab. A
  // house without the typed letter is still the best that the data have, and is judged by what is
  // left over.
  bool IsPartOfNumber() const {
    const std::string_view text = task_.token.text;
    const size_t last = alignment_.characters.last;
    if (element_.object != datafiles::kPremise || last >= text.size()) return false;
    const std::string_view rest = text.substr(last + 1);
    // A match that ends in a letter is part of something longer when another letter follows: "2ab"
    // in "2 abc" ends at the b, with the c behind it.
    if (!kernel::IsDigit(text[last])) {
      return kernel::IsDigit(kernel::CharAt(task_.text, 0)) && kernel::IsAnyLetter(text[last]) &&
             kernel::IsAnyLetter(kernel::CharAt(rest, 0));
    }
    // Must come before the refusals: for house "17^A" a typed "17A" goes on with just the sub-item
    // that is expected.
    if (NextItemFollows(rest)) return false;
    if (SameElement(element_, {datafiles::kPremise, 0, 0})) return OtherItemFollows(rest);
    // Nor is Flat 2 the flat "2^A".
    if (element_.level > 0 && house_numbers::IsAddition(*options_.habits, NextItem())) return true;
    return FollowsLetterOfFlat() ||
           (house_numbers::MayGoOn(rest) &&
            house_numbers::TypedNumbers(*options_.habits, text).GoesOnBehind(last));
  }

  // The 4 of "Apt B4"; but that of "F4" may be Flat 4.
  bool FollowsLetterOfFlat() const {
    const std::string_view text = task_.token.text;
    const size_t letter = alignment_.characters.first - 1;
    // The word before the letter decides. "Apt" before the B makes B4 a name of its own, while a
    // bare "F4" has no such word in front.
    return kernel::IsAnyLetter(CharAt(text, letter)) && kernel::StartsWord(text, letter) &&
           options_.habits->words.Has(settings::WordKind::kUnit,
                                      kernel::LastWord(kernel::Trim(text.substr(0, letter))));
  }

  // The A of house "17^A" is scored by itself.
  std::string_view NextItem() const {
    // Empty for the last sub-item, which makes both NextItemFollows and OtherItemFollows false.
    return task_.entry.item + 1 < task_.entry.item_count
               ? datafiles::SubItem(datafiles::FirstName(task_.entry.text), task_.entry.item + 1)
               : std::string_view();
  }
  bool NextItemFollows(std::string_view rest) const {
    rest.remove_prefix(kernel::SkipWhile(rest, 0, std::not_fn(kernel::IsAlnum)));
    return !NextItem().empty() && kernel::StartsWithNoCase(rest, NextItem());
  }
  // The "ha" of "19 ha" for the house 19-hs, or the 4 of "12-4" for 12-3.
  bool OtherItemFollows(std::string_view rest) const {
    const bool is_joined = rest.starts_with('-');
    rest.remove_prefix(is_joined ? 1 : kernel::SkipBlanks(rest, 0));
    const size_t length = kernel::SkipWhile(rest, 0, kernel::IsAlnum);
    // What follows may be no longer than the missing sub-item: for "19^hs" the "ha" of "19 ha" has
    // 2 characters and counts, but the "High" of "19 High Street" has 4 and does not. Without a
    // hyphen it must begin with a letter.
    return length > 0 && length <= NextItem().size() && (is_joined || kernel::IsAnyLetter(rest[0]));
  }

  // --- Names of people.

  bool IsInexactName() const {
    return IsName() && score_ < kFullScore &&
           (options_.NamesTolerance & NameOptions::kInexact) == 0;
  }

  void ApplyNameRules() {
    constexpr uint16_t kForenameLevel = 1;
    constexpr int kInitialCosts = 2;
    const std::string_view word = TypedWord();
    const auto typed = static_cast<int>(word.size()), known = static_cast<int>(task_.text.size());

    // The limit lies three fifths of the way from close to exact: with exact at 90 and close at 70
    // it is 82, and the score must be above it.
    const bool is_good = score_ > (3 * traits_.exact + 2 * traits_.close) / 5;
    // A weaker match is dropped when the value is shorter than the typed word, both lengths being
    // weighed by the score.
    if (!is_good && known * score_ / kFullScore < typed * score_ / kFullScore) score_ = 0;
    if (element_.level != kForenameLevel || element_.tag > 1) return;

    // TypedWord is a view into the token's text, so equal pointers mean that the match begins the
    // word. A single known letter inside a word of three or more, as the J in "Raj", is refused.
    const bool at_word_start = word.data() == task_.token.text.data() + alignment_.characters.first;
    if (known == 1 && typed > 2 && !at_word_start) score_ = 0;
    if (element_.tag == 1) {
      if (known == 1 && score_ == kFullScore) score_ -= kInitialCosts;
      return;
    }
    if (score_ >= kAlmostFull && typed == 1 && known > 1) score_ -= kInitialCosts;
    // Keeps the score as it was before the loss for length, which Cell hands on beside the lowered
    // one.
    name_score_ = score_;
    const bool is_two_initials = known == 3 && task_.text[1] == ' ';
    // For a known "Will" and a typed "William" the lengths are 4 and 7, and a score of 90 becomes
    // 90 * 15 / 21, which is 64. Two initials with a blank between them are spared.
    if (known < typed && !is_two_initials) score_ = score_ * (typed + 2 * known) / (3 * typed);
  }

  // "Hauptweg" for Hauptstrasse: all of the name was found, and another type behind it.
  bool HasOtherEnding() const {
    const auto behind = Behind();
    const size_t next = alignment_.input_span.last + size_t{1};
    // Such a unit is the tail of a compound word. A type written apart starts its own word and
    // does not count.
    const auto is_ending = [](UnitClass place) { return !place.starts_word && place.ends_word; };
    return IsStreet() && behind.size() == 1 && behind[0].length > 1 && is_ending(behind[0].place) &&
           alignment_.gaps == 0 && next < index_.units.size() &&
           is_ending(index_.units[next].place) && index_.units[next].characters.Length() > 1;
  }

  // One unit can be a long word. When those at the ends of the value that were not found are a much
  // larger share of its characters than of its units, the score flatters the match.
  void SLGScoreUnmatchedWordsDowngrade() {
    constexpr int kLowestDowngraded = 61, kLeastShare = 20, kDowngrade = 10;
    if (score_ < kLowestDowngraded || alignment_.range_form || HasOtherEnding()) return;
    const int outside = CharactersOfUnits(Before()) + CharactersOfUnits(Behind());
    if (outside == 0) return;
    // With kFullScore at 100, a score of 66 allows a share of up to 68. If 10 of 12 characters
    // were not found, the share is 83 and costs 10 points; 6 of 10 make 60 and cost nothing.
    const int share = kFullScore * outside / CharactersOfUnits(task_.value);
    if (share >= kLeastShare && share > 2 * (kFullScore - score_)) score_ -= kDowngrade;
  }

  // --- The result.

  uint8_t CoverageClass() const {
    if (alignment_.by_letters) return kCoverageByLetters;
    // Unmapped are units of the value outside the match, and typed units within it that are
    // neither exact nor counted as gaps.
    const bool has_unmapped = alignment_.data_span.Length() < units_ ||
                              alignment_.input_span.Length() > alignment_.exact + alignment_.gaps;
    const bool is_loose =
        circumstances_.made_up_suffix || (traits_.ScoreCountUnmappedChars && has_unmapped);
    return is_loose ? kCoverageLoose : kCoverageClean;
  }

  void CountCharacters(SLGWordMatch& cell) const {
    const Span data = alignment_.data_span, input = alignment_.input_span;
    // The sum is capped at UINT8_MAX, as the field would wrap round for a longer value.
    cell.value_characters = static_cast<uint8_t>(
        std::min(CharactersOfUnits(task_.value.subspan(data.first, data.Length())), UINT8_MAX));
    for (const InputUnit& unit : std::span(index_.units).subspan(input.first, input.Length())) {
      cell.input_characters += static_cast<uint8_t>(unit.characters.Length());
    }
  }

  SLGWordMatch Cell() const {
    SLGWordMatch cell;
    cell.score = static_cast<int16_t>(score_);
    // Where the name rules set no score of their own, both scores are the same.
    cell.name_score = static_cast<int16_t>(name_score_ != 0 ? name_score_ : score_);
    cell.grade = grade_;
    cell.coverage_class = CoverageClass();
    cell.pass = task_.pass;
    // The cell holds the units' own numbers, not their positions in the value.
    cell.data_span = {task_.value[alignment_.data_span.first].number,
                      task_.value[alignment_.data_span.last].number};
    cell.input_span = alignment_.input_span;
    cell.characters = alignment_.characters;
    cell.range_form = alignment_.range_form;
    cell.equivalent_form = alignment_.equivalent_form;
    if ((task_.instance.Settings().rangeMatching & DDFVelmoraSettings::kEndPoints) != 0) {
      cell.end_points = alignment_.end_points;
    }
    cell.always_counts = alignment_.range_form && traits_.ScoreNumMatchAlways;
    cell.unmatched_number =
        traits_.CheckUnmatchedNumerics &&
        CountOutside([](const ValueUnit& unit) { return unit.place.numeric; }) > 0;
    if (traits_.ScoreCountMappedChars) CountCharacters(cell);
    return cell;
  }

  const AlignmentTask& task_;
  const ValueCircumstances& circumstances_;
  const Options& options_;
  const DDFElementCode& element_;
  const ElementTraits& traits_;
  const UnitIndex& index_;
  // A copy of its own, because FindUnitBehindHashSign replaces it and SLGRangeBaseCharCheck may
  // mark it as loose.
  Alignment alignment_;
  const int units_;  // of the value

  int score_ = 0, name_score_ = 0;
  MatchGrade grade_ = MatchGrade::kNone;
};

bool IsBetterAtEqualScore(const AlignmentTask& task, const SLGWordMatch& result,
                          const SLGWordMatch& cell) {
  // A range form beats any other match of the same score, before lengths are compared.
  if (result.range_form != cell.range_form) return result.range_form;
  // Range forms are compared by typed units, other matches by characters. For a value of a single
  // unit, length counts only in the pass for abbreviations in the data.
  const bool is_longer = result.range_form
                             ? result.input_span.Length() > cell.input_span.Length()
                             : (task.value.size() > 1 || task.pass == kDataAbbreviationPass) &&
                                   result.characters.Length() > cell.characters.Length();
  // Needs the counts of CountCharacters; without them value_characters is 0 and this does not
  // apply.
  const bool is_typed_in_full = result.value_characters != 0 &&
                                result.value_characters == result.input_characters &&
                                (result.value_characters >= cell.value_characters ||
                                 result.input_characters >= cell.input_characters);
  const bool has_same_place =
      result.characters == cell.characters && result.input_span == cell.input_span;
  // If none of these holds, the cell that was found earlier stays.
  return is_longer || is_typed_in_full || (cell.equivalent_form && !result.equivalent_form) ||
         (cell.coverage_class == kCoverageByLetters && has_same_place) ||
         (task.instance.options.Country().last_match_wins && TakesLastMatch(task.entry));
}

}  // namespace

std::string_view LettersAround(std::string_view text, size_t offset) {
  const size_t end = kernel::SkipWhile(text, offset, kernel::IsAnyLetter);
  // If no letter stands at the offset, the result is empty, even right behind a letter: in "A1"
  // offset 1 yields nothing. The offset must not exceed the length of the text.
  const size_t first =
      end > offset ? kernel::SkipBackWhile(text, offset, kernel::IsAnyLetter) : offset;
  return text.substr(first, end - first);
}

// Each call makes a new judge, so no score is carried from one alignment to the next.
SLGWordMatch ScoreAlignment(const AlignmentTask& task, Alignment alignment,
                            const ValueCircumstances& circumstances) {
  return ValueJudge(task, alignment, circumstances).Judge();
}

bool IsBetterValueMatch(const AlignmentTask& task, const SLGWordMatch& result,
                        const SLGWordMatch& cell) {
  // Two scores of 0 are not treated as a tie, so a refused result never replaces a cell.
  const bool is_equal = result.score != 0 && result.score == cell.score;
  return is_equal ? IsBetterAtEqualScore(task, result, cell) : result.score > cell.score;
}

}  // namespace matching
