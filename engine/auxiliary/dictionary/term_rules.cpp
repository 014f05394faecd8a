// The setting Filters rewrites terms: "B0,S,PO Box #,P.O. Box #". In a pattern "#" is a number and
// "$" a word, and a replacement gets them back in the same places. The letters in front say where
// in a term the pattern may stand.
#include <algorithm>
#include <optional>

#include "engine/auxiliary/dictionary/line_terms.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using kernel::CharAt;
using kernel::IsAnyLetter;
using kernel::IsDigit;
using kernel::SkipWhile;
using settings::TextFilter;

struct PatternMatch {
  size_t start, end;
  std::string number = {}, word = {};
};

bool BKCHasElement(const LineRules& rules, const TextFilter& rule) {
  auto is_in = [](uint8_t mask, uint16_t bit) { return bit < 8 && (mask >> bit & 1) != 0; };
  return std::ranges::any_of(rules.filter_elements, [&](const DDFElementCode& code) {
    return code.object == rule.object && is_in(rule.levelMask, code.level) &&
           is_in(rule.tagMask, code.tag);
  });
}

std::optional<PatternMatch> BKCMatchRulePattern(const TextFilter& rule, std::string_view text,
                                                size_t start) {
  auto is_gap = [](char c) { return c == '.' || c == ' '; };
  const std::string_view pattern = rule.pattern;
  PatternMatch match{start, start};
  size_t& at = match.end;
  for (size_t place = 0; place < pattern.size(); ++place) {
    // The types of boxes are written with and without full stops and blanks.
    if (rule.object == datafiles::kPoBox && place > 0) {
      if (is_gap(pattern[place])) continue;
      at = SkipWhile(text, at, is_gap);
    }
    const size_t from = at;
    if (pattern[place] == '#') {
      at = SkipWhile(text, at, IsDigit);
      if (at > from && CharAt(pattern, place + 1) == ' ') at = SkipWhile(text, at, kernel::IsAlnum);
      match.number = text.substr(from, at - from);
    } else if (pattern[place] == '$') {
      at = SkipWhile(text, at, IsAnyLetter);
      match.word = text.substr(from, at - from);
    } else if (kernel::ToUpper(CharAt(text, at)) == kernel::ToUpper(pattern[place])) {
      ++at;
    }
    if (at == from) return std::nullopt;
  }
  return match;
}

bool BKCFollowsLetterWord(std::string_view text, size_t blank) {
  return blank - kernel::SkipBackWhile(text, blank, IsAnyLetter) >= 2;
}

bool BKCRuleApplies(const DDFBrenvikRecord& record, const TextFilter& rule, std::string_view text,
                    const PatternMatch& match) {
  const char before = CharAt(text, match.start - 1), further = CharAt(text, match.start - 2);
  const char after = CharAt(text, match.end);
  const bool is_first = match.start == 0, follows_blank = before == ' ';
  const std::string_view rest = after == ' ' ? text.substr(match.end + 1) : std::string_view();
  auto rest_is = [&](auto test) { return !rest.empty() && std::ranges::all_of(rest, test); };
  auto is_locator = [&](const settings::Locator& locator) {
    return !rest.empty() &&
           (kernel::EqualNoCase(locator.word, rest) || kernel::EqualNoCase(locator.second, rest));
  };
  const bool follows_number =
      match.start >= 2 && follows_blank && (further == ' ' || IsDigit(further));

  const std::pair<uint32_t, bool> places[] = {
      {TextFilter::kS, (is_first || follows_number) && !kernel::IsAlnum(after) && after != '\''},
      {TextFilter::kT, is_first || follows_blank},
      {TextFilter::kE, follows_blank && (after == '\0' || rest_is(IsDigit) ||
                                         std::ranges::any_of(record.locators, is_locator))},
      {TextFilter::kP,
       follows_blank && BKCFollowsLetterWord(text, match.start - 1) && rest_is(IsAnyLetter)},
      {TextFilter::kD, (after == '\0' || after == ' ') && !is_first && !follows_blank},
      {TextFilter::kM, follows_blank && after == ' '}};
  return std::ranges::any_of(
      places, [&](const auto& place) { return (rule.flags & place.first) != 0 && place.second; });
}

void ApplyRule(const DDFBrenvikRecord& record, const TextFilter& rule, std::string& text) {
  for (size_t start = 0; start < std::min(text.size(), dictionary::kLongestTerm);) {
    const std::optional<PatternMatch> match = BKCMatchRulePattern(rule, text, start);
    if (!match || match->end == start || !BKCRuleApplies(record, rule, text, *match)) {
      ++start;
      continue;
    }
    std::string replacement;
    for (const char c : rule.replacement) {
      replacement += c == '#' ? match->number : c == '$' ? match->word : std::string(1, c);
    }
    text.replace(start, match->end - start, replacement);
    start += replacement.size();
  }
  kernel::CutAt(text, dictionary::kLongestTerm);
}

std::string BKCCleanPunctuation(const DDFBrenvikRecord& record, std::string_view text) {
  std::string clean;
  auto ends_with_gap = [&] {
    return !clean.empty() && (clean.back() == ' ' || clean.back() == record.itemSeparator);
  };
  for (const char c : text) {
    if (c == record.itemSeparator) {
      if (ends_with_gap()) clean.pop_back();
      clean += c;
    } else if (kernel::IsAlnum(c) || kernel::IsAmong(c, record.retained)) {
      clean += c;
    } else if (!clean.empty() && !ends_with_gap()) {
      clean += ' ';
    }
  }
  clean.erase(clean.find_last_not_of(" ,") + 1);
  return clean;
}

}  // namespace

std::string BKCApplyTermRules(const LineRules& rules, std::string_view term) {
  const DDFBrenvikRecord& record = *rules.brenvik;
  std::string text(kernel::Trim(term));
  for (const TextFilter& rule : record.filters) {
    if (BKCHasElement(rules, rule)) ApplyRule(record, rule, text);
  }
  if (!record.removePunctuation) return std::string(kernel::Trim(text));
  return kernel::Fold(0, static_cast<uint16_t>(rules.common->language),
                      BKCCleanPunctuation(record, text));
}

}  // namespace single_line
