// Who is meant by the name that was typed. Everything that a name decides asks here: whether it is
// completed, whether it chooses a flat, and whether a suppression set speaks of the person.
//
// A name decides only where it can be one person alone. So all are asked about whom any set knows
// at the address: with Eric and Erica in one house, "E Reed" is nobody in particular, and that only
// Eric is in the list of the dead says nothing.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// Where the address of a record is. One of a flat that was not typed is anywhere in the building.
Home HomeOfRecord(const LL2Data& record);

// Whether the record at that position, of whatever set, is the one person at home there who can be
// meant.
[[nodiscard]] KXStatus IsPersonMeant(SLGInstance& instance, const Home& home, uint32_t position,
                                     bool* is_meant);

}  // namespace matching
