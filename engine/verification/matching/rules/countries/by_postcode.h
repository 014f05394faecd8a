// Choices in which the postcode speaks for the street, or for the house, against the score.
#pragma once

#include "engine/verification/matching/scoring/choice/contest.h"

namespace matching {

// `wins` says whether a lower score wins by its street and postcode. A step that has led to no
// address may do so too.
void CompareByStreetAndPostcode(Contest& contest, bool (*wins)(const Contender&, const Contender&));

// Street or house, together with the postcode, outweigh the score.
void CompareByPostcode(Contest& contest, bool street_rule_applies);

}  // namespace matching
