// What a map leaves over of the input, as one list. Whoever asks what nobody has taken asks here,
// so that all mean the same by it: the charge for left-over input, the search below a step, the
// rules that keep text with an address, and the account that a reply gives of the input.
//
//   Flat 2, 12B Hihg Old Street      12, H-i-h and Street are mapped
//   ------    -     ---              three gaps: "Flat 2" before the 12, "B ", and " Old "
//
// The letters of a word of which something has matched are not left over: the g of "Hihg" is a
// typing error, not an unknown word. But the B of "12B" is left over when 12 has matched.
#pragma once

#include <algorithm>
#include <span>
#include <string_view>
#include <vector>

#include "engine/verification/matching/core/types/token.h"

namespace matching {

using TokensView = std::span<const SLGToken>;

// A stretch of one token. The neighbours are entries of the map, perhaps in another token.
struct Gap {
  uint16_t token = 0;
  uint16_t from = 0, to = 0;  // its characters, without the one at `to`
  uint16_t right = 0;         // the entry behind it; the size of the map when there is none
  bool inside = false;        // the entry before that one reaches over it: "Rose No 7 House"

  size_t size() const { return to - from; }
  bool HasLeft() const { return right > 0; }
  size_t left() const { return right - size_t{1}; }
};
using Gaps = std::vector<Gap>;

// Sets the list to the gaps of a sorted map, in the order of the input, and gives it back.
Gaps& ListGaps(TokensView tokens, MapView map, Gaps& gaps);

inline std::string_view TextOf(TokensView tokens, const Gap& gap) {
  return std::string_view(tokens[gap.token].text).substr(gap.from, gap.size());
}

// The words of a gap, without the blanks around them. What a sign joins to the text beside the gap,
// as the 7 of "7/12", is none; nor, unless `with_suffix`, is the B of 12B.
Gap WordsOf(TokensView tokens, Gap gap, bool with_suffix);

// Those between an entry and the one before it; for the size of the map, those behind the last.
inline std::span<const Gap> GapsBefore(std::span<const Gap> gaps, size_t entry) {
  const auto first = std::ranges::lower_bound(gaps, entry, {}, &Gap::right);
  return {first, std::ranges::upper_bound(first, gaps.end(), entry, {}, &Gap::right)};
}

// The one that adjoins an entry in its token, on either side; null without one.
inline const Gap* GapLeftOf(std::span<const Gap> gaps, MapView map, size_t entry) {
  const std::span<const Gap> before = GapsBefore(gaps, entry);
  return !before.empty() && before.back().token == map[entry].token ? &before.back() : nullptr;
}
inline const Gap* GapRightOf(std::span<const Gap> gaps, MapView map, size_t entry) {
  const std::span<const Gap> behind = GapsBefore(gaps, entry + 1);
  return !behind.empty() && behind.front().token == map[entry].token ? &behind.front() : nullptr;
}

}  // namespace matching
