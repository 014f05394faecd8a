// Compares a text of the data with the input that was mapped to it, where punctuation and a few
// abbreviations must not count. The Australian rules need most of this.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct LL2Tag;
struct SLGInstance;

namespace matching {

// The punctuation that belongs to a name. For any other, and for blanks, a text has a "_".
inline constexpr std::string_view kStreetPunctuation = "&'-./";
inline constexpr std::string_view kPlacePunctuation = "'-()";

// One of the names of an element's text.
struct ValuePart {
  std::string_view text;
  uint16_t number = 0;         // from 0
  bool public_alias = false;   // it stands behind kNextGroup
  bool private_alias = false;  // behind kNextName

  bool IsAlias() const { return public_alias || private_alias; }
};

}  // namespace matching

// Takes the next name off the front of an element's text, without its first sub-items. `part` is
// the name before, or new. A text that begins with a separator has no name 0.
void SLGTextNextValuePart(std::string_view& rest, matching::ValuePart& part,
                          uint16_t items_to_skip = 0);

namespace matching {

// A name of an element's text by its number; empty when there are fewer.
ValuePart NameOfText(std::string_view text, uint16_t number);
// The name that the search text matched, or the official one.
std::string_view MatchedNameOf(const LL2Tag& tag);

// Whether the texts differ at most in case and punctuation.
bool HaveSameLetters(std::string_view a, std::string_view b);

// Whether a text of the data holds these words of the input. The client sends accented letters as
// plain ones, and some as two: Bäckerei as BAECKEREI.
bool HoldsTyped(const SLGInstance& instance, std::string_view known, std::string_view typed);

// The typing errors that part the texts: a letter that is missing, wrong or too many, or two
// neighbours that changed places.
size_t CountSlips(std::string_view a, std::string_view b);

// The text with its separators as people write them: "High^Street\Old^Road".
std::string ReadableText(std::string_view text);

}  // namespace matching

inline std::string_view SLGCopyTextPart(std::string_view text, uint16_t number) {
  return matching::NameOfText(text, number).text;
}
// The most sub-items that one of the text's names has.
uint16_t SLGCountTextWords(std::string_view text);

// "St. John's  Rd" becomes "St.John's_Rd" under kStreetPunctuation.
void SLGScoreMapPunctuation(std::string& text, std::string_view punctuation);
// SAINT, MOUNT and PORT become ST, MT and PT.
void SLGScoreAbbreviateWords(std::string& text);

// With Certification the punctuation is mapped; without it the words are abbreviated.
void SLGScoreNormalisePair(bool Certification, std::string& a, std::string& b);
void SLGScoreNormalisePairPlace(bool Certification, std::string& a, std::string& b);
void SLGScoreNormaliseText(bool Certification, std::string& text);

// The edit distance of the first 128 characters, where "_" equals the punctuation at its own
// offset.
size_t SLGScoreEditDistanceWith(std::string_view a, std::string_view b,
                                std::string_view punctuation);
inline size_t SLGScoreEditDistanceStreet(std::string_view a, std::string_view b) {
  return SLGScoreEditDistanceWith(a, b, matching::kStreetPunctuation);
}
inline size_t SLGScoreEditDistance(std::string_view a, std::string_view b) {
  return SLGScoreEditDistanceWith(a, b, matching::kPlacePunctuation);
}

// Each cuts one end off the text, as far as the first character that is `kept` or is:
std::string_view SLGScoreTrimLeading(std::string_view text, std::string_view kept);  // alphanumeric
std::string_view SLGScoreTrimTrailing(std::string_view text,
                                      std::string_view kept);  // alphanumeric
std::string_view SLGScoreFromFirstDigit(std::string_view text, std::string_view kept);  // a digit

// Takes "Flat", "Level" and their like off an Australian unit or floor and the input for it.
void SLGScoreStripUnitWords(std::string& element, std::string& input, uint16_t level, uint16_t tag,
                            uint16_t stage);

void SLGStripSpaces(std::string& text);

// The template of a run of premises with a member in the place of kMemberNumber, or behind it.
// Without a member that place is blank.
void SLGTextFillPlaceholder(std::string_view pattern, std::string_view member, std::string& text);
