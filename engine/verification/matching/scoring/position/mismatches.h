// What the record holds and the input lacks. Of two addresses with equal scores the one with fewer
// such mismatches is the better: "25 High Street" is Rose House itself, not one of its flats.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

struct Mismatches {
  uint16_t count = 0;
  uint32_t matched_objects = 0, dropped_ranges = 0;  // see PositionScoring
  bool has_street = false;
  bool postcode_exact = false;
  bool irish_premise = false;  // a named house in a matching townland needs no street
};

}  // namespace matching

// Where a street has several names of several sub-items each, gives all its cells the one name that
// holds what each of them has matched. Only for Canada, France and the United States.
void SLGSplitStreetParts(SLGInstance& instance, const LL2Data& record);

// A sub-item that only another name of its element has is not in the record, rather than unmatched.
void SLGClearMissingWordSlots(const LL2Data& record, SLGElementStateTable& states);

// A run in which no member matched loses its chosen member, unless the texts are to be kept.
matching::Mismatches SLGCountPafMismatches(const SLGInstance& instance, LL2Data& record,
                                           const SLGElementStateTable& states,
                                           bool keep_range_texts);

namespace matching {

// Whether the record lacks one of the elements of ScoreMissingBonus.
bool LacksBonusElement(const SLGInstance& instance, const LL2Data& record);

}  // namespace matching

// Gives each element of ScoreMissingBonus that has not matched its bonus; the result is their sum.
int SLGApplyMissingBonus(const SLGInstance& instance, matching::Figures& figures);
