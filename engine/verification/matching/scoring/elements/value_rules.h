// Turns an alignment into a score: the share of the value's units that were found, corrected by the
// rules of the data set and of its country.
#pragma once

#include "engine/verification/matching/scoring/elements/alignment.h"

namespace matching {

// What the score of a value depends on besides its alignment.
struct ValueCircumstances {
  int alias_weight = kFullScore;  // per cent
  bool made_up_suffix = false;    // the value is a member of a run with a letter or fraction added
};

// A cell for the alignment, without its element and token; its score is 0 when it is no match.
SLGWordMatch ScoreAlignment(const AlignmentTask& task, Alignment alignment,
                            const ValueCircumstances& circumstances);

// Whether a result is to take the place of what the cell holds.
bool IsBetterValueMatch(const AlignmentTask& task, const SLGWordMatch& result,
                        const SLGWordMatch& cell);

// The characters of the run of letters around an offset; empty when no letter stands there.
std::string_view LettersAround(std::string_view text, size_t offset);

}  // namespace matching
