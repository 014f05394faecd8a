// The patterns of postcodes, matched with a bounded number of typing mistakes.
//
//   A  a letter, or a character that is often typed for one    a  a letter
//   N  a digit, or a character that is often typed for one     n  a digit
//   ?  any number of blanks and spacing characters             !  at least one of them
//   \x the character x                                         /x the same in either case
//
// Where the text does not fit, three repairs are tried in turn, each for one mistake: a character
// too many, one too few, a wrong one. Against "AAN?NAA" the text "ABI 2CD" has one substitution and
// stays clean, so that it can be rewritten as "AB1 2CD"; "AB1 2C" lacks a character and does not.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/settings/records/tokeniser_record.h"
#include "engine/tokeniser/data_set_kind.h"
#include "kernel/types.h"

namespace tokeniser {

struct PostcodeMatch {
  size_t start = 0, end = 0;  // in the text
  size_t consumed = 0;        // characters that the pattern took
  uint16_t mistakes = 0;
  bool clean = true;    // every character has its place in the pattern
  bool marker = false;  // only the format's first minLength characters fit
};

// Whether a country's letter in front of a postcode may be the house's instead: the d of "Hauptstr.
// 12 d 05999 Musterstadt", but not that of "Hauptstr. 12 D-05999" and "Hauptstr. 12 D - 05999".
bool MayBelongToHouse(std::string_view text, size_t letter);

enum class TypingMistakes { kAllowed, kNone };

class PostcodePatterns {
 public:
  PostcodePatterns(const settings::TokeniserRecord& record, DataSetKind kind)
      : record_(record), kind_(kind) {}

  // Tries the format at one place of the text.
  [[nodiscard]] KXStatus Match(const settings::PostcodeFormat& format, std::string_view text,
                               size_t start, std::optional<PostcodeMatch>& match,
                               TypingMistakes mistakes = TypingMistakes::kAllowed) const;

  // Rewrites a clean match by an output pattern: A and N take the next letter or digit, \x writes
  // x, and ~x passes over an x of the text.
  [[nodiscard]] KXStatus Reformat(std::string_view output, std::string& postcode) const;

 private:
  const settings::TokeniserRecord& record_;
  DataSetKind kind_;
};

}  // namespace tokeniser
