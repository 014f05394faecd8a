/*
 * Matches a premise text against a pattern and rewrites what matched. The matcher eats the pattern
 * from its front while one position moves through the text; each element reports whether it holds,
 * and the first that does not ends the match. The captures are views into the text, so that text
 * must outlive the match. The formatter needs the same text again, from the place where the match
 * began.
 */
#include "engine/verification/client/search/premises/premise_patterns.h"

#include <utility>

#include "engine/verification/client/support/numbers.h"

namespace search_client {
namespace {

using kernel::CharAt;
using kernel::SkipWhile;

class RetentionMatcher {
 public:
  RetentionMatcher(std::string_view text, std::string_view pattern)
      : text_(text), pattern_(pattern) {}

  std::optional<PatternMatch> Run() {
    while (!pattern_.empty()) {
      if (!Element()) return std::nullopt;
    }
    // A capture left open or a match of no characters counts as no match: "*D" on a blank gets
    // here with the end still at 0.
    return !capture_start_ && match_.end > 0 ? std::optional(match_) : std::nullopt;
  }

 private:
  char Take() {
    const char c = CharAt(pattern_, 0);
    if (!pattern_.empty()) pattern_.remove_prefix(1);
    return c;
  }
  char Next() const { return CharAt(text_, match_.end); }
  // The size check keeps the position inside the text, whatever Next gives at its end.
  bool One(bool fits) { return MoveTo(match_.end + (fits && match_.end < text_.size() ? 1 : 0)); }
  // Success means that the position moved, which is why D and ! fail when they find nothing.
  bool MoveTo(size_t end) { return std::exchange(match_.end, end) != end; }

  // Always takes a whole element off the pattern, also when it fails.
  bool Element() {
    const char element = Take();
    switch (element) {
      case 'A':
        return One(kernel::IsAnyLetter(Next()));
      case 'N':
        return One(kernel::IsDigit(Next()));
      case 'D':
        return MoveTo(SkipWhile(text_, match_.end, kernel::IsDigit));
      case '!':
      case '?':
        return MoveTo(kernel::SkipBlanks(text_, match_.end)) || element == '?';
      case '\\':
        return One(Next() == Take());
      case '/':
        return One(kernel::ToUpper(Next()) == kernel::ToUpper(Take()));
      case '[':
        return Set();
      case '<':
        capture_start_ = match_.end;
        return true;
      case '>':
        return EndCapture();
      case '*':
      case '~':
        return Modified(element == '~');
      default:
        return false;
    }
  }

  // Each member is tried once, in the order of the pattern: "[ab]" takes both letters of "ab", but
  // of "ba" just the b. A set without its closing bracket fails.
  bool Set() {
    bool taken = false;
    while (!pattern_.empty()) {
      const char c = Take();
      if (c == ']') return taken;
      const char member = c == '\\' ? Take() : c;
      // One has to come first, or the short circuit would skip the members after the first hit.
      taken = One(Next() == member) || taken;
    }
    return false;
  }

  bool EndCapture() {
    if (!capture_start_) return false;
    match_.captures.push_back(text_.substr(*capture_start_, match_.end - *capture_start_));
    capture_start_.reset();
    return true;
  }

  bool Modified(bool negated) {
    const size_t start = match_.end;
    const bool fits = Element();
    // A negated element is a mere look ahead, so the position goes back even when it fits.
    if (negated || !fits) match_.end = start;
    return !negated || !fits;
  }

  std::string_view text_, pattern_;
  PatternMatch match_;
  std::optional<size_t> capture_start_;
};

// Takes the next letter, digit or digits off the text.
std::string_view TakeNext(std::string_view& text, char element) {
  const auto is_wanted = element == 'A' ? kernel::IsAnyLetter : kernel::IsDigit;
  // Passes over what is not wanted, such as the blank in " 123b"; with nothing left the result is
  // empty.
  text.remove_prefix(SkipWhile(text, 0, [&](char c) { return !is_wanted(c); }));
  const std::string_view taken = text.substr(0, element == 'D' ? SkipWhile(text, 0, is_wanted) : 1);
  text.remove_prefix(taken.size());
  return taken;
}

}  // namespace

std::optional<PatternMatch> SLCMatchRetentionPattern(std::string_view text,
                                                     std::string_view pattern, bool whole_word) {
  auto match = RetentionMatcher(text, pattern).Run();
  if (match && whole_word && !kernel::IsBlankOrEnd(text, match->end)) match.reset();
  return match;
}

std::vector<std::string> SLCFormatRetainedText(std::string_view text, const PatternMatch& match,
                                               std::string_view output, bool split) {
  text = text.substr(0, match.end);
  // There is at least this one part, so callers can read the first without a check.
  std::vector<std::string> parts(1);
  for (size_t at = 0; at < output.size();) {
    const char element = output[at++];
    const auto number = element == '#' ? SLHParseLeadingNumber(output.substr(at)) : std::nullopt;
    if (number) {
      at += number->end;
      // A number beyond the captures adds nothing, as "#3" does with two captures.
      if (number->value - 1 < match.captures.size())
        parts.back() += match.captures[number->value - 1];
    } else if (kernel::IsAmong(element, "AND")) {
      const std::string_view taken = TakeNext(text, element);
      // Once the text runs out, the rest of the output is dropped.
      if (taken.empty()) break;
      parts.back() += taken;
    } else if (element == '\\' && at < output.size()) {
      parts.back() += output[at++];
      if (!text.empty()) text.remove_prefix(1);
    } else if (element == ',' && split && at < output.size()) {
      // A comma at the very end of the output opens no further part.
      parts.emplace_back();
    }
  }
  return parts;
}

}  // namespace search_client
