// The words of a term, and the qualifiers that each of them may be.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/dictionary/index_file.h"

struct BKSQualifierMatch {
  const dictionary::Qualifier* qualifier;
  uint16_t differences;
  uint16_t words;  // that it takes
};

namespace dictionary {

class RecentWords;

struct TermWord {
  std::string text;         // in the dictionary's characters
  std::string_view number;  // as it was typed, "5-7"; empty for a word that is no number
  bool ends_road = false;   // the 7 of "Co Rd 7"
  std::vector<BKSQualifierMatch> qualifiers = {};  // that it may be, the best first

  bool IsQualifier() const { return !qualifiers.empty() && qualifiers.front().differences == 0; }
};

struct TermWords {
  std::vector<TermWord> words;
  bool is_open = false;  // it ends with "*"
};

// Without habits every number stays in its name.
TermWords SplitTerm(const BKSCharMap& map, std::string_view text, const settings::Habits* habits);

// Whether the text is one number, which no dictionary holds: "12 bis", "2/14" and "#05-12", but not
// "Flat 2", "1. th" or "1 9".
bool IsBareNumber(const settings::Habits& habits, std::string_view text);

// Appends what the map makes of the text, without white space.
void AppendMapped(const BKSCharMap& map, std::string_view text, std::string& out);

// Whether it is "123951003", "12395-1003" or "1239510ND".
bool IsZipPlusFour(std::string_view word);

// Gives each word its qualifiers, the best first. With `misspelt`, which remembers them, a word may
// have a slip.
[[nodiscard]] KXStatus BKSSearchQualifiers(const Dictionary& dictionary, RecentWords* misspelt,
                                           std::span<TermWord> words);

}  // namespace dictionary
