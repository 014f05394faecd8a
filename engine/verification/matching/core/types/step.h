// Steps, and what is looked for below them. A step is a position that a stage has found and that
// was scored as far as it goes, usually a street or a postcode. The input that it leaves over is
// the premise stack: for "Flat 2, 25 High Street, Anytown" at High Street, "Flat 2" and "25".
#pragma once

#include <string>
#include <vector>

#include "engine/verification/matching/core/types/match_map.h"

namespace matching {

// A set of positions that allocates nothing once it has grown.
class PositionSet {
 public:
  // False when the position was there already.
  bool Insert(uint32_t position);
  bool Contains(uint32_t position) const;
  size_t size() const { return used_.size(); }
  void Clear();

 private:
  size_t SlotOf(uint32_t position) const;
  void Grow();

  std::vector<uint32_t> slots_;  // a power of two, at most half of them used
  std::vector<uint32_t> used_;   // their numbers, so that clearing costs no more than filling
};

struct Step {
  uint32_t position = 0;
  uint32_t score = 0;
  Map map;
  uint16_t object = 0;        // of the level at the position
  uint16_t level_flags = 0;   // its LL2Level::wAdsFlags
  bool leaf = false;          // the position is an address itself
  bool street_fail = false;   // StreetFail held: nothing is looked for below it
  bool ambiguous = false;     // another step has the same street under StreetTypeCheck
  bool push_numbers = false;  // of the left-over input only the words with a digit are stacked

  void Clear();
};

}  // namespace matching

struct SLGPremiseStackEntry {
  std::string text;
  uint32_t objects = 0;       // what the text may be
  bool textual = false;       // it has no digit
  bool after_street = false;  // it was typed behind the street

  void Clear() { text.clear(); }
};

// The positions that have been candidates in this search.
using SLGDrillList = matching::PositionSet;
