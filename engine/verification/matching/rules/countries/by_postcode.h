// Choices in which the postcode speaks for the street, or for the house, against the score.
#pragma once

#include "engine/verification/matching/scoring/choice/contest.h"

namespace matching {

// A cleaner match with the better postcode wins with a lower score; so does one with the better
// street, where that suffices. A step that has led to no address may do so too.
void CompareByStreetAndPostcode(Contest& contest, bool street_suffices);

// Street or house, together with the postcode, outweigh the score.
void CompareByPostcode(Contest& contest, bool street_rule_applies);

}  // namespace matching
