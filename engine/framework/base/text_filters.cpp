/*
 * Rewrites address texts by the filter rules of a data record. ApplyTextFilter tries a rule at
 * each place of a text: MatchPattern compares the pattern and picks out a number and a word,
 * MayStandHere judges the surroundings by the rule's flags, and the replacement is then put in.
 * SpeltLikeData runs typed text through the rules that suit it, one after the other, each working
 * on the result of the last. The remaining functions ask what a rule is for, or whether a word
 * fits one.
 */
#include "engine/framework/base/text_filters.h"

#include <algorithm>
#include <array>
#include <functional>
#include <optional>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/scans/match.h"
#include "engine/framework/base/po_box_entry.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using kernel::CharAt;
using kernel::IsAnyLetter;
using kernel::IsDigit;
using kernel::SkipWhile;
using settings::TextFilter;

constexpr size_t kLongestText = 255;

struct PatternMatch {
  size_t start, end;
  // These point into the searched text and end when it changes.
  std::string_view number = {}, word = {};  // in the text
};

std::optional<PatternMatch> MatchPattern(const TextFilter& rule, std::string_view text,
                                         size_t start) {
  auto is_gap = [](char c) { return c == '.' || c == ' '; };
  const std::string_view pattern = rule.pattern;
  PatternMatch match{start, start};
  size_t& at = match.end;
  for (size_t place = 0; place < pattern.size(); ++place) {
    // The types of boxes are written with and without full stops and blanks.
    if (rule.object == datafiles::kPoBox && place > 0) {
      if (is_gap(pattern[place])) continue;
      // Gaps are dropped on both sides, so the pattern "P.O.BOX" fits "po box" as well as "P.O.
      // Box".
      at = SkipWhile(text, at, is_gap);
    }
    const size_t from = at;
    if (pattern[place] == '#') {
      at = SkipWhile(text, at, IsDigit);
      // With a blank behind the # in the pattern, the number takes its letters along: 12a is
      // matched whole, where otherwise only 12 would be.
      if (at > from && CharAt(pattern, place + 1) == ' ') at = SkipWhile(text, at, kernel::IsAlnum);
      match.number = text.substr(from, at - from);
    } else if (pattern[place] == '$') {
      at = SkipWhile(text, at, IsAnyLetter);
      match.word = text.substr(from, at - from);
    } else if (kernel::ToUpper(CharAt(text, at)) == kernel::ToUpper(pattern[place])) {
      ++at;
    }
    // Each pattern character compared must take something from the text, so # needs a digit and $
    // a letter. At the end of the text this fails as well.
    if (at == from) return std::nullopt;
  }
  return match;
}

bool FollowsLetterWord(std::string_view text, size_t blank) {
  return blank - kernel::SkipBackWhile(text, blank, IsAnyLetter) >= 2;
}

bool MayStandHere(const DDFBrenvikRecord& record, const TextFilter& rule, std::string_view text,
                  const PatternMatch& match) {
  // At the start of the text these indexes wrap round to huge values, so this relies on CharAt
  // accepting a place outside the text.
  const char before = CharAt(text, match.start - 1), further = CharAt(text, match.start - 2);
  const char after = CharAt(text, match.end);
  const bool is_first = match.start == 0, follows_blank = before == ' ';
  const std::string_view rest = after == ' ' ? text.substr(match.end + 1) : std::string_view();
  // The test for an empty rest is needed because all_of holds for an empty range.
  auto rest_is = [&](auto test) { return !rest.empty() && std::ranges::all_of(rest, test); };
  auto is_locator = [&](const settings::Locator& locator) {
    return !rest.empty() &&
           (kernel::EqualNoCase(locator.word, rest) || kernel::EqualNoCase(locator.second, rest));
  };
  const bool follows_number =
      match.start >= 2 && follows_blank && (further == ' ' || IsDigit(further));
  // The Penthouse of "5 Penthouse Lane" is its name.
  const bool names_street = rule.object == datafiles::kPremise &&
                            NamesStreetType(record, rest.substr(0, kernel::WordEnd(rest, 0)));

  // One flag of the rule whose condition holds is enough, and a rule with none of these flags is
  // never applied. For kP, the St of "Mount St Helens" qualifies: a word of two or more letters
  // before it, a single word of letters behind. For kE, it must end the text or have only digits
  // or a locator after it, as in "High St 12".
  const std::pair<uint32_t, bool> places[] = {
      {TextFilter::kS,
       (is_first || (follows_number && !names_street)) && !kernel::IsAlnum(after) && after != '\''},
      {TextFilter::kT, is_first || follows_blank},
      {TextFilter::kE, follows_blank && (after == '\0' || rest_is(IsDigit) ||
                                         std::ranges::any_of(record.locators, is_locator))},
      {TextFilter::kP,
       follows_blank && FollowsLetterWord(text, match.start - 1) && rest_is(IsAnyLetter)},
      {TextFilter::kD, (after == '\0' || after == ' ') && !is_first && !follows_blank},
      {TextFilter::kM, follows_blank && after == ' '}};
  return std::ranges::any_of(
      places, [&](const auto& place) { return (rule.flags & place.first) != 0 && place.second; });
}

}  // namespace

void ApplyTextFilter(const DDFBrenvikRecord& record, const TextFilter& rule, std::string& text) {
  // The bound is worked out anew each time, as replacements change the length.
  for (size_t start = 0; start < std::min(text.size(), kLongestText);) {
    const std::optional<PatternMatch> match = MatchPattern(rule, text, start);
    // An empty match is passed over, since replacing it would not use up any text and the loop
    // might never end.
    if (!match || match->end == start || !MayStandHere(record, rule, text, *match)) {
      ++start;
      continue;
    }
    std::string replacement;
    for (const char c : rule.replacement) {
      // Built in full before the text is changed, because number and word still point into it.
      replacement += c == '#' ? match->number : c == '$' ? match->word : std::string_view(&c, 1);
    }
    text.replace(start, match->end - start, replacement);
    // Goes on behind the replacement. A rule from St to Street would otherwise find the St of its
    // own result again.
    start += replacement.size();
  }
  kernel::CutAt(text, kLongestText);
}

bool ShortensEndOfStreet(const TextFilter& rule) {
  // A short pattern such as "St" is refused, while "S." passes by its full stop.
  constexpr size_t kClearLength = 3;
  return rule.object == datafiles::kStreet && (rule.flags & TextFilter::kD) != 0 &&
         (rule.pattern.size() >= kClearLength || rule.pattern.ends_with('.'));
}

bool WritesOutStreetType(const TextFilter& rule) {
  return rule.object == datafiles::kStreet && (rule.flags & TextFilter::kE) != 0;
}

bool NamesStreetType(const DDFBrenvikRecord& record, std::string_view word) {
  return std::ranges::any_of(record.filters, [&](const TextFilter& rule) {
    return WritesOutStreetType(rule) && kernel::EqualNoCase(rule.pattern, word);
  });
}

bool MayNameBox(const DDFBrenvikRecord& record, std::string_view begun) {
  const std::string key = UFBoxKey(begun);
  // Without the test for an empty key each PO Box rule would match, since every text starts with
  // an empty one. The beginning of a name is enough.
  return !key.empty() && std::ranges::any_of(record.filters, [&](const TextFilter& rule) {
    return rule.object == datafiles::kPoBox && UFBoxKey(rule.pattern).starts_with(key);
  });
}

std::string SpeltLikeData(const DDFBrenvikRecord& record, std::string_view typed,
                          uint32_t left_out) {
  std::string text(typed);
  std::erase(text, '.');
  text.resize(kernel::SkipBackWhile(text, text.size(), std::not_fn(kernel::IsAlnum)));
  // Taken after the full stops and the trailing signs are gone, so that their removal alone does
  // not count as a new spelling. An unchanged text gives an empty result.
  const std::string as_typed = text;
  settings::CharacterSet characters(text);
  for (const auto* rules : {&record.filters, &record.nonCertFilters}) {
    for (const TextFilter& rule : *rules) {
      // Spares the costly search for rules whose needed characters do not all occur.
      if (!characters.MayHaveAll(rule.needs)) continue;
      const bool is_name = rule.object == datafiles::kStreet || rule.object == datafiles::kPlace;
      // "PO Box 5" and "gff", which is the Ground Floor Flat
      const bool is_unit = rule.object == datafiles::kPoBox || rule.object == datafiles::kPremise;
      if (!is_name && !(is_unit && (rule.flags & TextFilter::kS) != 0)) continue;
      TextFilter applied = rule;
      // The text has lost its full stops, so a pattern that kept them could not match it. The copy
      // leaves the record's rule as it is.
      std::erase(applied.pattern, '.');
      // Removes the places that the caller excludes; a rule left without a place changes nothing.
      applied.flags &= ~left_out;
      ApplyTextFilter(record, applied, text);
      // A replacement can bring in characters that a later rule needs, so the set must follow the
      // text.
      characters = settings::CharacterSet(text);
    }
  }
  return text != as_typed ? text : "";
}

}  // namespace framework
