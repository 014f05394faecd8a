// What a scan reports of one node: the record, and an item for each level of the path that leads
// there from the scan's start.
#pragma once

#include <span>
#include <string_view>

#include "engine/datafiles/records/walks.h"
#include "engine/datafiles/scans/node_fit.h"
#include "engine/datafiles/scans/search_text.h"

namespace datafiles {

// The element that an item of the level names when nothing of it fits: its first one, or the one
// that its range stands for.
LL2MatchItem PathItem(uint16_t object, const LL2Level& level);

// Calls visit(object, level) for the levels below the start, the deepest first.
template <typename Visit>
void ForEachPathLevel(const LL2Data& data, uint32_t start, Visit visit) {
  // Positions fall on the way up, and objects may take turns on it.
  for (uint32_t last = kNoPosition;;) {
    uint32_t next = start;
    ForEachLevel(data, [&](uint16_t, const LL2Level& level) {
      if (level.dwPos < last) next = std::max(next, level.dwPos);
    });
    if (next == start) return;
    ForEachLevel(data, [&](uint16_t object, const LL2Level& level) {
      if (level.dwPos == next) visit(object, level);
    });
    last = next;
  }
}

// Chooses, in the record, the members of ranges that the items found; gives the text of the first.
std::string_view ChooseFoundMembers(LL2Data& data, std::span<const LL2MatchItem> items);

// Which elements at and above the start the text may name too.
enum class TypedAbove : uint8_t { kNothing, kItsStreet, kEverything };
inline bool MayBeTyped(TypedAbove above, uint16_t object) {
  return above == TypedAbove::kEverything || (above == TypedAbove::kItsStreet && object == kStreet);
}

class HitBuilder {
 public:
  HitBuilder(ScanMemory& memory, const SearchText& text, uint32_t start, TypedAbove above)
      : memory_(memory), text_(text), start_(start), above_(above) {}

  // Makes the items of the record in memory.data. False when it does not fit the whole text.
  bool Match();

 private:
  ScanMemory& memory_;
  const SearchText& text_;
  uint32_t start_;
  TypedAbove above_;
};

}  // namespace datafiles
