// A run of premises is not scored member by member. The numbers or letters that were typed are
// looked at, and each that is a member is put into the run's template and scored as an ordinary
// text: against the run "Flat 1 to 4", the token "Flat 2, 25" tries the 2 and passes over the 25.
#include <algorithm>
#include <charconv>

#include "engine/datafiles/records/range.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/scoring/elements/value_score.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {

// A number as it was typed: "12", "12A" or "12 1/2".
struct NumberForm {
  uint32_t number = 0;
  char letter = 0;
  uint32_t numerator = 0, denominator = 0;
  size_t end = 0;  // of its digits in the token's text
};

namespace {

constexpr uint32_t kHighestMember = 99999;
constexpr uint32_t kWidestTypedRange = 19;  // of which the members in between are tried

NumberForm SLGParseNumberForm(std::string_view text, size_t offset) {
  const std::string_view digits = LeadingDigits(text.substr(offset));
  NumberForm form = {.number = ValueOfDigits(digits), .end = offset + digits.size()};

  const size_t at = kernel::SkipBlanks(text, form.end);
  if (LettersAround(text, at).size() == 1) form.letter = kernel::ToUpper(text[at]);

  const std::string_view numerator = LeadingDigits(text.substr(at));
  const std::string_view rest = text.substr(at + numerator.size());
  if (!numerator.empty() && rest.starts_with('/')) {
    form.numerator = ValueOfDigits(numerator);
    form.denominator = ValueOfDigits(LeadingDigits(rest.substr(1)));
  }
  return form;
}

// The index of the member with that number, or kNoMember.
uint32_t SLGRangeMemberOk(const SLGScoreEntry& entry, uint32_t number) {
  if (number > kHighestMember) return datafiles::kNoMember;
  return datafiles::MemberOfNumber(*entry.range, *entry.run, number);
}

// Which forms of a number lie within a run whose first and last members have letters or fractions:
// "2A to 8" does not hold the plain 2, and "1 to 9 1/2" does not hold 9 3/4.
struct AdmittedForms {
  bool plain = true, letter = false, fraction = false;
};

// Negative, 0 or positive as the typed fraction is below, at or above the other; none is 0.
int64_t CompareFractions(const NumberForm& typed, uint16_t numerator, uint16_t denominator) {
  auto over = [](uint32_t a, uint32_t a_over, uint32_t b_over) {
    return a_over == 0 ? 0 : int64_t{a} * std::max(b_over, 1u);
  };
  return over(typed.numerator, typed.denominator, denominator) -
         over(numerator, denominator, typed.denominator);
}

AdmittedForms FormsOfFractionRun(const LL2RangeItem& run, const NumberForm& typed, bool is_first,
                                 bool is_last) {
  const bool within =
      !(is_first && CompareFractions(typed, run.wStartNumerator, run.wStartDenominator) < 0) &&
      !(is_last && CompareFractions(typed, run.wEndNumerator, run.wEndDenominator) > 0);
  return {.plain = within, .fraction = within && typed.denominator != 0};
}

AdmittedForms FormsOfLetterRun(const LL2RangeItem& run, const NumberForm& typed, bool is_first,
                               bool is_last) {
  auto letter_of = [](const std::string& suffix) { return kernel::ToUpper(suffix.c_str()[0]); };
  const bool too_low = is_first && typed.letter < letter_of(run.psStartSuffix);
  const bool too_high = is_last && typed.letter > letter_of(run.psEndSuffix);
  return {.plain = !(too_low && typed.letter == 0),
          .letter = typed.letter != 0 && !too_low && !too_high};
}

// Any number of a plain run may have a letter or a fraction.
AdmittedForms FormsOfPlainRun(const Options& options, std::string_view pattern,
                              const NumberForm& typed) {
  if (pattern.find(datafiles::kMemberNumber) != std::string_view::npos) return {};
  const bool is_direction = options.Country().short_words_are_codes && options.matchingValue != 0 &&
                            std::string_view("ENSW").find(typed.letter) != std::string_view::npos;
  return {.letter = typed.letter != 0 && !is_direction, .fraction = typed.denominator != 0};
}

// Where a run is the list of its members, no other address may be made up from it: "2A to 8" is 2A,
// 4, 6 and 8, and holds no 4B.
AdmittedForms FormsOfListedMember(const SLGScoreEntry& entry, uint32_t member,
                                  const NumberForm& typed) {
  const std::string ending = datafiles::MemberEnding(*entry.range, *entry.run, member);
  if (ending.empty()) return {};
  const NumberForm own = SLGParseNumberForm(ending, 0);
  return {.plain = false,
          .letter = own.letter != 0 && own.letter == typed.letter,
          .fraction = own.denominator != 0 && own.numerator == typed.numerator &&
                      own.denominator == typed.denominator};
}

AdmittedForms AdmitForms(const Options& options, const SLGScoreEntry& entry, uint32_t member,
                         std::string_view pattern, const NumberForm& typed) {
  if (options.ranges_expanded) return FormsOfListedMember(entry, member, typed);
  const LL2Range& range = *entry.range;
  const bool is_first = member == 0, is_last = member + 1 == range.dwCount;
  if ((range.dwType & LL2Range::kHasFractions) != 0) {
    return FormsOfFractionRun(*entry.run, typed, is_first, is_last);
  }
  if ((range.dwType & LL2Range::kHasSuffixes) != 0) {
    return FormsOfLetterRun(*entry.run, typed, is_first, is_last);
  }
  return FormsOfPlainRun(options, pattern, typed);
}

void AppendMemberNumber(std::string& text, char before, uint32_t number) {
  std::array<char, 10> digits;
  text += before;
  text.append(digits.data(),
              std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr);
}

}  // namespace

void ValueScorer::ScoreRun(std::string_view pattern) {
  SLGScoreRangeOwnText(pattern);
  if (entry_.run->bIsNumeric) {
    SLGScoreNumberRange(pattern);
  } else {
    SLGScoreLetterRange(pattern);
  }
}

// The member that the record came with; without one, the words of the template alone.
void ValueScorer::SLGScoreRangeOwnText(std::string_view pattern) {
  if (entry_.own_text.length == 0 && pattern.empty()) return;
  SLGTextFillPlaceholder(pattern, instance_.scratch.Text(entry_.own_text), work_.member_value);
  if (SLGScoreValuePasses(work_.member_value)) cell_.member_text = entry_.own_text;
}

// In "Flat 4 6 High Street", "4/6 High Street" and "4th Floor 6 High Street" the 4 is not the
// house, if there is a number 6. But it is in "4 6th Avenue".
bool ValueScorer::IsFollowedByHouse(size_t start, const NumberForm& typed) const {
  const bool is_house =
      SameElement(entry_.element, {datafiles::kPremise, 0, 0}) &&
      instance_.tables.shared->numberAssociation == DDFVelmoraSharedSettings::kNumberBeforeStreet;
  if (!is_house || typed.denominator != 0) return false;

  const std::string_view text = token_.text;
  const Span digits = {static_cast<uint8_t>(start), static_cast<uint8_t>(typed.end - 1)};
  const std::optional<Span> floor = FloorWordOf(instance_, text, digits);
  const size_t end = floor ? std::max(typed.end, floor->last + size_t{1}) : typed.end;
  const size_t next = SkipWhile(text, end, [](char c) { return kernel::IsSpace(c) || c == '/'; });
  const std::string_view house = LeadingDigits(text.substr(next));
  const bool begins_street = std::ranges::any_of(work_.entries, [&](const SLGScoreEntry& entry) {
    const std::string_view name = datafiles::FirstName(entry.text);
    return entry.element.object == datafiles::kStreet &&
           LeadingDigits(datafiles::SubItem(name, entry.item)) == house;
  });
  return !house.empty() && !begins_street &&
         SLGRangeMemberOk(entry_, ValueOfDigits(house)) != datafiles::kNoMember;
}

// Whether the word right before that offset is the "Flat" of a run of flats, or means the same.
bool ValueScorer::FollowsOwnType(std::string_view text, size_t number) const {
  auto is_gap = [](char c) { return kernel::IsSpace(c) || c == '.' || c == '#'; };
  const size_t end = kernel::SkipBackWhile(text, number, is_gap);
  const size_t start = kernel::SkipBackWhile(text, end, kernel::IsAnyLetter);
  const std::string_view typed = text.substr(start, end - start);
  const std::string_view own = datafiles::SubItem(datafiles::FirstName(entry_.text), 0);
  if (typed.empty() || kernel::EqualNoCase(typed, own)) return !typed.empty();

  const EquivalenceTable& table = *instance_.tables.equivalences;
  const SLGEquivLookupResult a = table.LookupAt(typed, 0), b = table.LookupAt(own, 0);
  return a.equivalence == b.equivalence && a.length == typed.size() && b.length == own.size();
}

// In "1 Mill Lane Flat 6" the 1 is not the flat, and neither is that of "Flat 3, 1st Floor".
bool ValueScorer::IsTypedBehindTypeElsewhere(size_t number) const {
  const bool has_type = entry_.element.object == datafiles::kPremise && entry_.item > 0;
  if (!has_type || FollowsOwnType(token_.text, number)) return false;
  return std::ranges::any_of(scoring_.tokens, [&](const SLGToken& token) {
    const std::string_view text = token.text;
    for (size_t at = 1; at < text.size(); ++at) {
      const bool begins_number = kernel::IsDigit(text[at]) && !kernel::IsDigit(text[at - 1]);
      if (begins_number && FollowsOwnType(text, at)) return true;
    }
    return false;
  });
}

void ValueScorer::SLGScoreNumberRange(std::string_view pattern) {
  const std::string_view text = token_.text;
  uint32_t previous = 0;
  bool behind_separator = false;
  for (size_t at = 0; at < text.size(); ++at) {
    if (!kernel::IsDigit(text[at])) {
      if (kernel::IsSpace(text[at])) continue;
      behind_separator = previous != 0 && instance_.tables.equivalences->IsBaseCharacter(text[at]);
      continue;
    }
    const NumberForm typed = SLGParseNumberForm(text, at);
    const bool is_another = SLGRangeMemberOk(entry_, typed.number) != datafiles::kNoMember &&
                            (IsFollowedByHouse(at, typed) || IsTypedBehindTypeElsewhere(at));
    if (!is_another) SLGScoreRangeMemberForms(pattern, typed);

    // The run 14 to 16 lies within a typed "12-18".
    const bool spans_members = behind_separator && typed.number > previous &&
                               typed.number - previous <= kWidestTypedRange &&
                               (typed.number - previous) % 2 == 0 &&
                               SLGRangeMemberOk(entry_, typed.number) == datafiles::kNoMember;
    for (uint32_t number = previous + 2; spans_members && number < typed.number; number += 2) {
      SLGScoreRangeMemberForms(pattern, {.number = number});
    }
    previous = typed.number;
    behind_separator = false;
    at = typed.end - 1;
  }
}

void ValueScorer::SLGScoreRangeMemberForms(std::string_view pattern, const NumberForm& typed) {
  const uint32_t member = SLGRangeMemberOk(entry_, typed.number);
  if (member == datafiles::kNoMember) return;

  const LL2RangeItem& run = *entry_.run;
  const AdmittedForms forms = AdmitForms(instance_.options, entry_, member, pattern, typed);
  const datafiles::MemberText number(run, member);
  if (forms.plain) SLGScoreRangeMemberText(pattern, number.View());
  if (!forms.letter && !forms.fraction) return;

  std::string& text = work_.member;
  text = number.View();
  if (forms.letter) {
    text += typed.letter;
  } else {
    AppendMemberNumber(text, ' ', typed.numerator);
    AppendMemberNumber(text, '/', typed.denominator);
  }
  circumstances_.made_up_suffix = true;
  SLGScoreRangeMemberText(pattern, text);
  circumstances_.made_up_suffix = false;
}

void ValueScorer::SLGScoreLetterRange(std::string_view pattern) {
  const std::string_view text = token_.text;
  for (size_t at = 0; at < text.size(); ++at) {
    auto is_digit = [&](size_t offset) {
      return offset < text.size() && kernel::IsDigit(text[offset]);
    };
    const bool stands_alone =
        LettersAround(text, at).size() == 1 && !is_digit(at + 1) && (at == 0 || !is_digit(at - 1));
    if (!stands_alone) continue;
    const uint32_t member = datafiles::MemberOfText(*entry_.range, *entry_.run, text.substr(at, 1));
    if (member == datafiles::kNoMember) continue;
    SLGScoreRangeMemberText(pattern, datafiles::MemberText(*entry_.run, member).View());
  }
}

void ValueScorer::SLGScoreRangeMemberText(std::string_view pattern, std::string_view member) {
  if (member == instance_.scratch.Text(entry_.own_text)) return;
  SLGTextFillPlaceholder(pattern, member, work_.member_value);
  if (SLGScoreValuePasses(work_.member_value)) {
    KeepMemberText(member);
  } else if (instance_.options.restricted_set && cell_.has_equal_alternative &&
             equal_alternative_ == cell_.characters) {
    // Both ends of a typed range are members, and such a set keeps the range as it was typed.
    KeepMemberText(std::string_view(token_.text)
                       .substr(equal_alternative_.first, equal_alternative_.Length()));
  }
}

void ValueScorer::KeepMemberText(std::string_view member) {
  cell_.member_text = instance_.scratch.Keep(member);
}

}  // namespace matching
