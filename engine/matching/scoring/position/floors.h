// Keeps the numbers of floors apart from those of flats and houses.
#pragma once

#include "engine/matching/core/types/match_map.h"

struct SLGInstance;

namespace matching {

// In "Flat 2, 2nd Floor" the flat may have been found in the floor's number, and in "12 12 High
// Street" the house in the first one. Its entry is moved to the equal number that nothing has
// matched.
void MoveOffOtherNumbers(const SLGInstance& instance, Map& map);

// "2nd Floor, 25 High Street" is not Flat 2 there, nor is it number 2. Where the data have floors,
// the word belongs to one of them as the number does.
bool TakesFloorForPremise(const SLGInstance& instance, MapView map);

// Of several numbers the house's is the one beside its street, whatever words the others have:
// "Block 12, 99 High Street" is not number 12 there, nor is "Hauptstraße 99, Haus 12".
bool TakesOtherNumberForHouse(const SLGInstance& instance, MapView map);

}  // namespace matching
