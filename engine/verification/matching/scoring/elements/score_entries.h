// Turns the texts of a record into the rows of the match matrix.
#pragma once

#include "engine/verification/matching/scoring/elements/element_work.h"

namespace matching {

// Fills `work.entries`, and sets the state of every text to "no match". The entries point into the
// record.
void BuildScoreEntries(const MatrixScoring& scoring, LL2Data& record, SLGElementStateTable& states);

// Whether the ranges of the record count. When an additional set stands for one of their members,
// the record holds that member as ordinary elements.
bool ScoresRanges(const LL2Data& record);

// The sub-item of a run's element in which the member's number stands.
uint16_t MemberItem(const DDFVelmoraSettings& settings, const LL2RangeItem& run);

}  // namespace matching
