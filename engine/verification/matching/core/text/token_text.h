// What can be done to the text of a token to make a search term of it, and what its words say about
// it. Results are views into the text that was passed.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/verification/matching/core/types/match_map.h"

struct LL2Data;
struct SLGInstance;

// --- Operations. For the Drop functions every character but letters and digits separates words.

std::string_view SLGTextDropFirstWord(std::string_view text);
std::string_view SLGTextDropFirstTwoWords(std::string_view text);
std::string_view SLGTextDropLastWord(std::string_view text);
std::string_view SLGTextDropLastTwoWords(std::string_view text);
// Up to the first blank.
std::string_view SLGTextFirstWord(std::string_view text);
// The last word that has two letters and is no premise item: STREET of "12 HIGH STREET 3A".
std::string_view SLGTextLastWord(const SLGInstance& instance, std::string_view text,
                                 bool punctuation_separates);
// From the first blank behind the first digit on; the whole text without such a blank.
std::string_view SLGTextRemoveNumberWord(std::string_view text);

// --- Tests. Blanks separate words.

// A word of the Premise list, alone or behind a number: "FLAT", "2FLOOR".
bool SLGTextIsPremiseItem(const SLGInstance& instance, std::string_view word);
// Whether some word is a house number or a premise item.
bool SLGTextHasPremiseToken(const SLGInstance& instance, std::string_view text);
bool SLGTextHasPremiseDescriptor(const SLGInstance& instance, std::string_view text);
bool SLGTextHasStreetDescriptor(const SLGInstance& instance, std::string_view text);
// Where the first word begins that is a street descriptor, or near enough to one.
std::optional<size_t> SLGTextFindRuleWord(const SLGInstance& instance, std::string_view text);
// Whether there is nothing but premise items, numbers and single letters: "Flat 2", "12A-14".
bool SLGTextIsPremiseOnly(const SLGInstance& instance, std::string_view text);

// --- Stretches of the address tokens.

namespace matching {

// From a character of the first token to one of the last, both included.
struct TokenStretch {
  size_t first_token = 0, last_token = 0;
  size_t start = 0, end = 0;
};

struct StreetSearch {
  size_t longest_name = 0;       // a name of this length or more is none
  bool descriptor_only = false;  // no name is wanted
  bool must_end = false;         // a descriptor that ends the text goes before later words
};

struct FoundStreet {
  std::string name;
  std::string_view descriptor;  // as the list has it
  size_t offset = 0;            // of the name, or of the descriptor when no name is wanted
};

}  // namespace matching

// The street in "Rear 12 High Street": the name High and the descriptor STREET.
std::optional<matching::FoundStreet> SLGFindStreetDescriptor(const SLGInstance& instance,
                                                             std::string_view text,
                                                             const matching::StreetSearch& search);
// The same in the last token of the stretch that has one. When whole addresses are being cleaned it
// is added to the map.
std::optional<matching::FoundStreet> SLGMatchTextInTokens(const SLGInstance& instance,
                                                          matching::Map& map,
                                                          const matching::TokenStretch& stretch,
                                                          const matching::StreetSearch& search);
// The text of the last token that the stretch covers whole and that is a PO box of the type. When
// whole addresses are being cleaned it is added to the map.
std::optional<std::string_view> SLGTokensHoldObject(const SLGInstance& instance, matching::Map& map,
                                                    uint16_t box_type,
                                                    const matching::TokenStretch& stretch);

// Whether the text of one of the record's elements that the retention rules name is first found in
// a token that the client has determined to be of that object.
bool SLGTokenHasListedText(const SLGInstance& instance, const LL2Data& data, uint16_t object);
