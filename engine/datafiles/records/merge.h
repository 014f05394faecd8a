// Cutting and merging of records. Copies need nothing of this: records are values.
#pragma once

#include "engine/datafiles/records/element_data.h"

namespace datafiles {

// Drops every level deeper in the tree than the position. When that cuts off the premise that is a
// member of a range, the range remembers the member as its choice.
void CutData(LL2Data& data, uint32_t position);

// Adds what the other record knows: levels that are not there yet, and match numbers and chosen
// members where none are set. Merging a record with itself changes nothing.
void MergeData(LL2Data& data, const LL2Data& other);

// What a step into the record's address cannot find again below it: the levels that have no
// position (a telephone key, retained text) or come from an additional set, without placeholders.
LL2Data CarriedLevels(const LL2Data& data);

}  // namespace datafiles

// Joins ranges that run in parallel (houses, and their postcodes kept apart in the data) to one on
// the deepest of them, and chooses the members that merged levels name. Levels are never removed.
void LL2MergeRangeLevels(LL2Data& data);
