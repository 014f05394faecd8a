// Whether a candidate takes the place of the best match so far. The higher score wins, unless the
// data set's AdjustScore or PreferredAddress say otherwise; equal scores go through a chain of
// tie-breaks, at whose end the stored match stays.
#pragma once

#include "engine/verification/matching/scoring/choice/comparison.h"

namespace matching {

struct DecisionOptions {
  bool exact_secondary = true;        // ExactSecondary of AdjustScore may act
  bool high_confidence_only = false;  // for suppression sets
  int tie_direction = 0;              // of SLGBestTieBreak
};

// Of two addresses whose figures are equal the input may still name one, or the rules of the
// country choose one. Positive for the candidate, negative for the best; at 0 they are equals.
int ChooseBetweenEquals(const SLGInstance& instance, const Contender& candidate,
                        const Contender& best);

}  // namespace matching

bool SLGBestDecideBetter(SLGInstance& instance, const matching::Contender& candidate,
                         const matching::Contender& best, const matching::DecisionOptions& options);
