// Lays the units of a text of the record on the units of a token, from left to right. This is the
// only tolerance that scoring has: there is no edit distance in it.
//
// A unit is *exact* when it follows the unit placed before it directly and stands in its word as it
// does in the value. Any other placed unit is a *gap*, with a penalty of one for each letter or
// digit typed in between. An exact unit earns 100 points, a gap 100 less 10 for each penalty of the
// whole alignment, and the score is the points divided by the number of the value's units.
//
//   value   H I G H       H and I are exact. G has the typed H before it: a gap with penalty 1.
//   typed   H I H G       No H is left behind it. (100 + 100 + 90) / 4 = 72.
//
// Of all alignments the one with the most exact units is taken, then the one with the most points,
// then the narrowest. It is found by keeping, for each place at which each unit of the value was
// typed, the best alignment that ends there.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/verification/matching/scoring/elements/element_work.h"

namespace matching {

struct AlignmentTask {
  const SLGInstance& instance;
  const SLGScoreEntry& entry;
  const SLGToken& token;
  std::string_view text;             // of the value
  std::span<const ValueUnit> value;  // the units of the text that take part
  UnitRange window;                  // of the token
  uint16_t pass = kPlainPass;
  bool whole_token = false;  // the alignment must begin with the token
};

// Of two equally good places Canada takes the later for what is written last: the second half of
// the postal code, the street's type and direction, and the civic number behind a unit's.
bool TakesLastMatch(const SLGScoreEntry& entry);

// What the gaps of an alignment earn together.
int GapPoints(const Alignment& alignment);

// An upper limit of the units that an alignment can place, at a fraction of its cost.
int PlaceableUnits(const EquivalenceTable& table, std::span<const ValueUnit> value,
                   const UnitIndex& token);

// The best alignment; its data span counts within `task.value`. All that were considered stay in
// `nodes`.
Alignment SLGAlignFrom(const AlignmentTask& task, std::vector<AlignmentNode>& nodes);

// Reads a text of the record as units.
void SLGSplitValueWords(const EquivalenceTable& table, std::string_view text,
                        std::vector<ValueUnit>& units);

// Whether the words that the value shares with the token, in any order, are at least half of the
// words of either: "Smith and Jones" for "Jones and Smith Ltd".
bool SLGScoreWordSet(const AlignmentTask& task);

}  // namespace matching
