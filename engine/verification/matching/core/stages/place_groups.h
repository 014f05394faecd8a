// Compares what the search for places has found for each token, and chooses the finds that agree. A
// chosen group is stored with its token, and the innermost chosen places become partial matches.
#pragma once

#include <optional>
#include <vector>

#include "engine/verification/matching/core/types/token.h"

struct SLGInstance;

namespace matching {

// The levels of a country's places, from the widest.
struct PlaceLevels {
  uint16_t count = 0;
  uint16_t count_alone = 0;  // so many of them are believed without a second token that agrees
  std::optional<uint16_t> beside_postcode = {};  // the one that is compared with the postcode
};

}  // namespace matching

// Adds the range to the token's group of that object and level, unless it is there.
void SLGAddDataInfo(SLGToken& token, uint16_t object, uint16_t level,
                    matching::PositionRange range);
void SLGClearDataGroups(SLGToken& token);

// Adds the starts of the inner ranges that lie within an outer one, up to 32 in all. True when the
// list is not empty then.
bool SLGIntersectDataGroups(const matching::PlaceGroup& outer, const matching::PlaceGroup& inner,
                            std::vector<uint32_t>& inner_starts);

// When all tokens together have one place, or nothing but one ZIP, there is nothing to compare.
[[nodiscard]] KXStatus SLGBuiltInSinglePlace(SLGInstance& instance,
                                             const matching::PlaceLevels& levels, bool* handled);
// Places within places.
[[nodiscard]] KXStatus SLGBuiltInPlaceLevels(SLGInstance& instance,
                                             const matching::PlaceLevels& levels);
// The postcode and the place of that level. With a distance they were found as bordering ones, and
// must be listed together as the neighbour of one locality.
[[nodiscard]] KXStatus SLGBuiltInPostcodePlace(SLGInstance& instance, uint16_t place_level,
                                               std::optional<uint16_t> bordering_distance);
