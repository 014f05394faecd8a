// The ways in which a text is looked up in the word lists of the settings, and the "care of" words
// that may stand before a name.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/settings/lists.h"
#include "engine/verification/matching/core/types/match_map.h"

struct SLGInstance;
struct SLGToken;

namespace matching {

using WordsView = std::span<const std::string>;

struct ListedWord {
  size_t index = 0;   // in the list
  size_t length = 0;  // of what it matched in the text
};

// What may follow a word besides a blank and the end of the text.
enum class WordEnd { kBlank, kBlankOrDigit };

struct CareOfWord {
  size_t length = 0;      // with the characters that cling to it
  bool followed = false;  // by significant text before the end that was given
};

}  // namespace matching

// The first word of the list with which the text begins, without regard to case and accents. Words
// longer than `longest` are passed over, unless that is 0.
std::optional<matching::ListedWord> SLGWordListMatchPrefix(
    matching::WordsView words, std::string_view text,
    matching::WordEnd end = matching::WordEnd::kBlank, size_t longest = 0);
// The offset of the first word of the list with which the text ends.
std::optional<size_t> SLGWordListMatchSuffix(matching::WordsView words, std::string_view text);

// The index of the whole text in a list that is sorted without regard to case.
std::optional<size_t> SLGWordListFind(matching::WordsView sorted, std::string_view text);
inline bool SLGWordListContains(matching::WordsView sorted, std::string_view text) {
  return SLGWordListFind(sorted, text).has_value();
}

// The first word of the list that is within its tolerance of the text's first words. A word that is
// shorter than its tolerance is never found.
std::optional<matching::ListedWord> SLGWordListFuzzyFind(
    std::span<const settings::TolerantWord> words, std::string_view text);
// Whether some word is within its tolerance of the whole text.
bool SLGWordListFuzzyContains(std::span<const settings::TolerantWord> words, std::string_view text);

// The other words of the text.
std::string SLGTextRemoveListedWords(std::string_view text, const settings::Words& words);

// The word of a floor that has the number which stands at these characters: "Floor" in "2nd Floor
// 25 High Street" for the 2, but nothing for the 25.
std::optional<matching::Span> FloorWordOf(const SLGInstance& instance, std::string_view text,
                                          matching::Span number);
bool HasFloorWord(const SLGInstance& instance, std::string_view text);

// The text behind a leading care-of word and the blanks after it; the whole text without one.
std::string_view SLGCareOfSkip(const SLGInstance& instance, std::string_view text);
void SLGCareOfStrip(const SLGInstance& instance, std::string& text);

// A care-of word at the start of a token, and before the offset `end` unless that is 0.
std::optional<matching::CareOfWord> SLGCareOfFind(const SLGInstance& instance,
                                                  const SLGToken& token, size_t end);
// The same, when the element is one of ScoreSkipCareOf and its value begins with such a word too.
std::optional<matching::CareOfWord> SLGCareOfElementTest(const SLGInstance& instance,
                                                         const SLGToken& token, size_t end,
                                                         const DDFElementCode& element,
                                                         std::string_view value);
