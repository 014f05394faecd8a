// Whether, and how well, a typed text fits the texts of an address. Nothing here moves in the
// address tree: scans call these functions node by node, pick lists entry by entry. Matching
// allocates nothing.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"

namespace datafiles {

// Bits of LL2MatchItem::flags.
inline constexpr uint32_t kMatchWhole = 0x1;       // a whole name
inline constexpr uint32_t kMatchBeginning = 0x2;   // more words or letters follow in the name
inline constexpr uint32_t kMatchWords = 0x4;       // whole words inside a name
inline constexpr uint32_t kMatchKinds = 0x7;       // any of these three: something matched
inline constexpr uint32_t kMatchOtherName = 0x8;   // not the official name
inline constexpr uint32_t kMatchMember = 0x20;     // a member of a range; with kMatchBeginning
                                                   // further members begin with the number
inline constexpr uint32_t kMatchPart = 0x80;       // element or typed word not covered whole
inline constexpr uint32_t kMatchRepeated = 0x200;  // a better item covers this part of the text
inline constexpr uint32_t kMatchNumber = 0x800;    // as numbers, though the texts differ
inline constexpr uint32_t kMatchSuffix = 0x1000;   // a letter was typed behind the member's number
inline constexpr uint32_t kMatchInexact = 0x8000;  // through an abbreviation, a wildcard or a typo
inline constexpr uint32_t kMatchNumberOnly = 0x40000;     // something of the data's word is left
inline constexpr uint32_t kMatchDeliveryPoint = 0x80000;  // the level is a delivery point

}  // namespace datafiles

// One element that a text fits, or one level on the path to a node that a scan found.
struct LL2MatchItem {
  uint32_t position = datafiles::kNoPosition;
  // For a range the element that it stands for.
  uint16_t object = 0, level = 0, tag = 0;
  uint16_t match_number = datafiles::kUnmatched;  // the name that fits, from 0
  uint32_t flags = 0;
  uint32_t start = 0, length = 0;  // in the text as it was passed
  uint32_t member = datafiles::kNoMember;
};
using LL2FoundPosition = LL2MatchItem;

namespace datafiles {

// Normalised words of which one may stand for the other.
struct Abbreviation {
  std::string_view brief, full;
};

struct MatchOptions {
  std::span<const DDFElementCode> elements = {};   // that may match; none: every element
  std::span<const std::string> po_box_types = {};  // name of each type, by tag number
  std::span<const Abbreviation> abbreviations = {};
  bool whole_words = false;    // the last word is complete
  uint8_t word_tolerance = 0;  // wrong letters allowed in each word
  bool exact_members = false;  // a run 2A ... 8 has 2A, but neither 2B nor 4A
};

enum class MatchResult { kMatched = 0, kNoMatch = 1, kTooManyItems = 2 };

}  // namespace datafiles

// Compares the text, normalised or not, with the record. Items are delivered with every result, the
// one behind the last with kNoPosition if there is room. Matched when each word is covered.
datafiles::MatchResult LL2MatchDataWithOptions(const LL2Data& data, std::string_view text,
                                               std::span<LL2MatchItem> items, size_t* count,
                                               const datafiles::MatchOptions& options);
inline datafiles::MatchResult LL2MatchData(const LL2Data& data, std::string_view text,
                                           std::span<LL2MatchItem> items, size_t* count,
                                           std::span<const std::string> po_box_types = {}) {
  return LL2MatchDataWithOptions(data, text, items, count, {.po_box_types = po_box_types});
}

// Takes the kind bits from all but the best of the items that begin at the same place of the text.
// Returns whether there were such; *member tells whether one of them was a member of a range.
bool LL2ResolveDuplicateMatches(std::span<LL2MatchItem> items, bool* member);
// Index of the first item that is a member and also begins others, or the number of items.
size_t LL2FirstFullMatch(std::span<const LL2MatchItem> items);
// Orders entries that fit a text: higher is better. Elements count more the earlier they stand in
// the order, or by their weights when these are given.
uint16_t LL2ScoreMatchItems(std::span<const LL2MatchItem> items,
                            std::span<const DDFElementCode> order,
                            std::span<const uint16_t> weights = {});
// Whether the matched elements, taken in the given order, stand in this order in the text.
bool LL2MatchItemsInOrder(std::span<const LL2MatchItem> items,
                          std::span<const DDFElementCode> order);
