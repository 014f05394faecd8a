// What was typed decides before the points do, in every country: an address with more parts earns
// more of them, although it may have taken only the words that suit it.
//
//   1 Manor Cottages     all of it is a house of that name, but not 1 Manor Road
//   7 Rose House         is that house also when it has no flat 7, and not 7 High Street
//   Havnegade 9, 1 th    is there though it has no floors, and not the flat in number 7
//   Rose Garden House    is one name, and not the flat Rose in Garden House
//   18 Road, Dublin 4    is there also when its flat is not, and no house 18 in Dublin 6
//   104 Main St S        is in S Main St, which the data keep in another order
//   67433 Neustadt       is Neustadt an der Weinstraße, as 01844 Neustadt has another postcode
//   20 Broadway, SW19    is the one of two such houses that has a postcode in SW19
//   Bell Mount Street    is no Bellmount Street, though blanks earn no points
#pragma once

#include "engine/verification/matching/scoring/choice/comparison.h"

namespace matching {

// Positive when the input speaks for the candidate, negative for the best, 0 when it does not
// decide. A candidate whose unmatched input has not been counted yet is taken to have none.
int ChooseAsTyped(const SLGInstance& instance, const Contender& candidate, const Contender& best);

// Notes the town of a house that is all of the input, and whether another town has one as well: "12
// High Street, Newport" may be in two towns of that name, though one has only flats at number 12.
// Notes two such houses of one town as well: each may have a Unit 1.
void NoteFittingHouse(SLGInstance& instance, const LL2Data& record, const SLGMatch& match);
// So too a unit that is known by its number alone: "2/16 High Street" may be Suite 2 or Shop 2.
void NoteFittingUnit(SLGInstance& instance, const LL2Data& record, const SLGMatch& match);

// Whether the input names a house or firm and its place, and all of it is right: for "Ivy Cottage,
// Samplebury" no other street can have been meant.
bool IsNamedInFull(const SLGInstance& instance, const LL2Data& record, MapView map);

}  // namespace matching
