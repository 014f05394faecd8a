/*
 * Matches one postcode pattern at one place of a text by a depth-first search, and rewrites a
 * match by an output pattern. Match checks the pattern, then Complete walks it element by element
 * on a State; a mismatch goes to Repair, which makes changed copies of the state and calls
 * Complete on each. When the pattern is used up, Finish judges what stands behind the match. A
 * failed branch changes its own copy alone, so Match can still fall back on the leading characters
 * that fitted. The memory of tried states belongs to one PostcodeAttempt, which therefore serves
 * one format, text and start.
 */
#include "engine/tokeniser/postcode_pattern.h"

#include <array>
#include <set>
#include <utility>

#include "engine/tokeniser/messages.h"
#include "engine/tokeniser/token_block.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"

namespace tokeniser {
namespace {

using kernel::CharAt;

// The character that was meant; NUL when this one is no substitute.
char Meant(std::span<const settings::Substitute> substitutes, char typed) {
  for (const settings::Substitute& substitute : substitutes) {
    // Case is ignored on both sides, and the first row wins where a character is listed twice.
    if (kernel::ToUpper(substitute.accepted) == kernel::ToUpper(typed)) return substitute.meant;
  }
  return '\0';
}

size_t PostcodeElementLength(char element) { return element == '\\' || element == '/' ? 2 : 1; }

bool IsPostcodePattern(std::string_view pattern) {
  size_t at = 0;
  while (at < pattern.size() && kernel::IsAmong(pattern[at], "ANan?!\\/")) {
    at += PostcodeElementLength(pattern[at]);
  }
  return at == pattern.size();
}

class PostcodeAttempt {
 public:
  struct State {
    size_t element = 0, at = 0;  // in the pattern and in the text
    size_t consumed = 0;
    size_t matched = 0, marker_end = 0;  // count up to the format's minLength only
    uint16_t mistakes = 0, substitutions = 0;
    bool clean = true;
  };

  PostcodeAttempt(const settings::TokeniserRecord& record, DataSetKind kind,
                  const settings::PostcodeFormat& format, std::string_view text,
                  TypingMistakes mistakes)
      : record_(record),
        kind_(kind),
        format_(format),
        most_mistakes_(mistakes == TypingMistakes::kNone ? 0 : format.maxMistakes),
        most_substitutions_(mistakes == TypingMistakes::kNone ? 0 : format.maxSubs),
        text_(text) {}

  // After a failure the state is that at the first mismatch.
  bool Complete(State& state) {
    while (state.element < format_.pattern.size()) {
      if (!Accept(state)) return Repair(state);
      state.element = NextElement(state);
    }
    return Finish(state);
  }

 private:
  // Below this many mistakes it is quicker to try a state again than to remember it.
  static constexpr uint16_t kMistakesWorthRemembering = 2;
  static constexpr size_t kFrenchHouseNumber = 4;

  size_t NextElement(const State& state) const {
    return state.element + PostcodeElementLength(format_.pattern[state.element]);
  }
  bool IsSpacing(char c) const { return kernel::IsSpace(c) || kernel::IsAmong(c, record_.spacing); }

  bool Accept(State& state) const {
    const char element = format_.pattern[state.element];
    if (element == '?' || element == '!') {
      const size_t end = kernel::SkipWhile(text_, state.at, [&](char c) { return IsSpacing(c); });
      const size_t skipped = end - std::exchange(state.at, end);
      state.consumed += skipped;
      // A ! that finds no spacing is a mismatch, which Repair can pass over as a missing
      // character.
      return element == '?' || skipped > 0;
    }

    if (state.at >= text_.size() || !(Fits(state) || Substitute(state))) return false;
    ++state.at;
    ++state.consumed;
    // Both values freeze at minLength characters. With minLength 3 and NNNNN, "123 Stadt" holds
    // matched 3 and marker_end 3 when the blank fails.
    if (state.matched < format_.minLength) {
      ++state.matched;
      state.marker_end = state.at;
    }
    return true;
  }

  bool Fits(const State& state) const {
    const char c = text_[state.at];
    switch (format_.pattern[state.element]) {
      case '\\':
        return c == format_.pattern[state.element + 1];
      case '/':
        return kernel::ToUpper(c) == kernel::ToUpper(format_.pattern[state.element + 1]);
      case 'A':
      case 'a':
        return kernel::IsLetter(c);
      default:
        return kernel::IsDigit(c);
    }
  }

  bool Substitute(State& state) const {
    const char element = format_.pattern[state.element];
    if ((element != 'A' && element != 'N') || state.substitutions >= most_substitutions_)
      return false;
    // Before any repair, substitutions are bound by their own limit alone; after one, each must
    // also stay below the limit of mistakes. As a substitution counts as a mistake too, a format
    // that allows one of each takes either, but not both.
    const bool has_repairs = state.mistakes > state.substitutions;
    if (has_repairs && state.mistakes >= most_mistakes_) return false;
    if (Meant(element == 'A' ? record_.alphaSubs : record_.numericSubs, text_[state.at]) == '\0') {
      return false;
    }
    ++state.substitutions;
    ++state.mistakes;
    return true;
  }

  bool Repair(State& state) {
    if (state.mistakes >= most_mistakes_) return false;
    // Three repairs for each mistake would take exponential time, but most lead to the same states.
    if (state.mistakes >= kMistakesWorthRemembering &&
        !tried_.insert({state.element, state.at, state.mistakes, state.substitutions}).second) {
      return false;
    }

    const bool has_character = state.at < text_.size();
    State repaired = state;
    ++repaired.mistakes;
    repaired.clean = false;
    State surplus = repaired, missing = repaired, wrong = repaired;
    ++surplus.at;
    // Skipping a blank keeps the match clean, since each element still gets its own character: "A
    // B1 2CD" against AAN?NAA can be rewritten as "AB1 2CD".
    surplus.clean = state.clean && kernel::IsSpace(CharAt(text_, state.at));
    missing.element = wrong.element = NextElement(state);
    ++wrong.at;
    ++wrong.consumed;

    // The first success wins, so the order decides between repairs. At the end of the text only a
    // missing character is possible, which is how "AB1 2C" gets past the last A.
    for (State* next : {&surplus, &missing, &wrong}) {
      if ((has_character || next == &missing) && Complete(*next)) {
        state = *next;
        return true;
      }
    }
    return false;
  }

  bool RunsOn(size_t at) const {
    const char c = CharAt(text_, at);
    return kernel::IsDigit(c) || (kernel::IsAnyLetter(c) && !format_.merge);
  }

  // In France "1200 B" is a house number. Y and L begin the names of communes.
  bool IsFrenchHouseNumber(const State& state) const {
    if (!IsOneOf(kind_, DataSetKind::kFrx, DataSetKind::kFrc)) return false;
    const size_t next = kernel::SkipBlanks(text_, state.at);
    const char letter = kernel::ToUpper(CharAt(text_, next));
    // The letter must stand alone: "1200 B" against NNNNN, its fifth digit passed over as missing,
    // is refused, but "1200 Bordeaux" is not.
    return state.consumed == kFrenchHouseNumber && kernel::IsLetter(letter) &&
           kernel::IsBlankOrEnd(text_, next + 1) && letter != 'Y' && letter != 'L';
  }

  bool Finish(State& state) const {
    // Complete cannot repair once the pattern is used up, so mistakes left over pay here for
    // surplus characters. With one allowed and no merge, "AB1 2CDE" is taken whole, but is not
    // clean.
    while (state.mistakes < most_mistakes_ && RunsOn(state.at)) {
      ++state.at;
      ++state.mistakes;
      state.clean = false;
    }
    return state.consumed > 0 && !RunsOn(state.at) && !IsFrenchHouseNumber(state);
  }

  const settings::TokeniserRecord& record_;
  DataSetKind kind_;
  const settings::PostcodeFormat& format_;
  const uint16_t most_mistakes_, most_substitutions_;
  std::string_view text_;
  std::set<std::array<size_t, 4>> tried_;
};

}  // namespace

bool MayBelongToHouse(std::string_view text, size_t letter) {
  const size_t before = kernel::SkipBackWhile(text, letter, kernel::IsSpace);
  const size_t behind = kernel::SkipBlanks(text, letter + 1);
  // In "12 d 05999" the letter is at 3, before is 2 and behind is 5. In "12 D-05999" behind is 4,
  // directly after the letter, so no blank parts them and the answer is no.
  return before > 0 && before < letter && kernel::IsDigit(text[before - 1]) &&
         kernel::IsAnyLetter(kernel::CharAt(text, letter)) && behind > letter + 1 &&
         kernel::CharAt(text, behind) != '-';
}

// Returns 0 without a match too, so the caller has to look at `match`; an error comes from a
// malformed pattern.
KXStatus PostcodePatterns::Match(const settings::PostcodeFormat& format, std::string_view text,
                                 size_t start, std::optional<PostcodeMatch>& match,
                                 TypingMistakes mistakes) const {
  match.reset();
  if (!IsPostcodePattern(format.pattern)) {
    return KXReportError(kInvalidPostcodeFormat, "TOK: Unable to match postcode");
  }

  start = kernel::SkipBlanks(text, start);
  PostcodeAttempt::State state = {.at = start};
  if (PostcodeAttempt(record_, kind_, format, text, mistakes).Complete(state)) {
    // A ? at the end of the pattern may have taken blanks, which are no part of the match.
    const size_t end = kernel::SkipBackWhile(text, state.at, kernel::IsSpace);
    if (end > start) match = {start, end, state.consumed, state.mistakes, state.clean};
  } else if (format.minLength > 0 && state.matched == format.minLength) {
    match = {start, state.marker_end, state.matched, ++state.mistakes, false, true};
  }
  return 0;
}

KXStatus PostcodePatterns::Reformat(std::string_view output, std::string& postcode) const {
  std::string text;
  size_t at = 0;
  for (size_t i = 0; i < output.size(); ++i) {
    const char element = output[i];
    if (element == 'A' || element == 'N') {
      const auto& substitutes = element == 'A' ? record_.alphaSubs : record_.numericSubs;
      at = kernel::SkipWhile(postcode, at, [&](char c) {
        return !kernel::IsAlnum(c) && Meant(substitutes, c) == '\0';
      });
      if (at == postcode.size()) continue;
      const char c = postcode[at++], meant = Meant(substitutes, c);
      const bool fits = element == 'A' ? kernel::IsLetter(c) : kernel::IsDigit(c);
      // A character of the right kind is kept even if it is also listed as a substitute; one that
      // neither fits nor has a substitute is copied as typed.
      text += fits || meant == '\0' ? c : meant;
    } else if (element == '\\' && ++i < output.size()) {
      text += output[i];
    } else if (element == '~' && ++i < output.size()) {
      if (at < postcode.size() && kernel::ToUpper(postcode[at]) == kernel::ToUpper(output[i])) ++at;
    } else {
      return KXReportError(kInvalidPostcodeFormat, "TOK: Unable to reformat postcode");
    }
  }
  postcode = text.substr(0, kLongestText);
  return 0;
}

}  // namespace tokeniser
