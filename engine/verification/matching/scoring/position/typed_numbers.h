// Whether typed numbers have gone to what they count: a floor, a flat or the house.
#pragma once

#include "engine/verification/matching/core/types/match_map.h"

struct LL2Data;
struct SLGInstance;

namespace matching {

// In "Flat 2, 2nd Floor" the flat may have been found in the floor's number, and in "12 12 High
// Street" the house in the first one. Its entry is moved to the equal number that nothing has
// matched.
void MoveOffOtherNumbers(const SLGInstance& instance, Map& map);

// Whether the number of a unit or floor has gone to something else. "Suite 3, Level 2" is not Suite
// 2 on Level 3, nor "Unit 7, Station Hotel" the house 7. Only the 12 of "Flat 12 High Street",
// right before the street, may be the house's as well.
bool GivesUnitToOther(const SLGInstance& instance, const LL2Data& record, MapView map);

// Whether a number has led to a flat, and the word before it says that it may count something else:
// "Dept 5" need not be Apt 5, though the settings may keep the word beside it.
bool MayNotNameFlat(SLGInstance& instance);

// Whether a number has led to a floor, and no word says that it counts one: "60 Broadway #2" may be
// another suite than the 2nd floor.
bool MayNotNameFloor(SLGInstance& instance);

// Whether a unit or floor was typed that is another than the record's: "Level 1, Suite 2" is not
// Suite 2 on Level 2.
bool HasOtherUnit(const SLGInstance& instance, const LL2Data& record);

// Whether a unit or floor was typed that the record lacks, or the letter of another house: neither
// "Flat 3, 40 High Street" nor "40A" is the shop at number 40.
bool IsAtOtherDoor(const SLGInstance& instance, const LL2Data& record);

// Whether the house is another than the one typed: by its number, by that of its road, or because
// one word of a firm has led there.
bool IsOtherHouse(const SLGInstance& instance, const LL2Data& record, MapView map);

}  // namespace matching
