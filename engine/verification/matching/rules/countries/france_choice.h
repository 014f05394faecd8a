// The choice between two French addresses. With Certification it follows the accreditation rules
// of the post: a ladder of tests on the places, whatever the scores. For "3 rue Haute, Villexemple"
// the commune that is named exactly so beats a like-named one, even if only that has a Rue Haute.
#pragma once

#include "engine/verification/matching/scoring/choice/contest.h"

void SLGCompareFRX(matching::Contest& contest);

// Whether a step beats the best step so far; where the rules do not decide, the score does.
bool SLGAccreditationBetterThanInterim(const SLGInstance& instance, const matching::Figures& step);
// False only when the rules say that b is the better one.
bool SLGAccreditationNotWorse(const SLGInstance& instance, const matching::Figures& a,
                              const matching::Figures& b);
