// Partial matches: when the stages have found no address, the best of the premises, streets or
// places that were noted on the way is the answer.
#pragma once

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/core/types/instance.h"

// Adds the position to the premises, the streets or the places, by the deepest of the objects that
// the bits name. An organisation is never a partial match and, unless forced, nor is a position
// that is an address itself.
[[nodiscard]] KXStatus SLGPartialAddPosition(SLGInstance& instance, uint32_t objects,
                                             uint32_t position, bool force = false);

// `levels` is an object mask: the premise, the street, the place.
[[nodiscard]] KXStatus SLGConsiderPartials(SLGInstance& instance, uint32_t levels);

// Gives a partial match the level of the deepest thing that its record names, and any other match
// none.
void SLGTextSetMatchLevel(const SLGInstance& instance, SLGMatch& match);

// What becomes of a candidate that fits the input exactly as well as the best match.
//
// In batch mode nobody can be asked, so the match keeps only what both have in common: two firms at
// "42 High Street" leave the house without a firm. An operator is shown both, unless they differ
// only below what was typed; then the match goes back to the house, from which the operator steps
// down.
//
// The candidate's map is not empty. It may get the record and join `search.alternatives`.
void SLGResultHandleEquivalentBest(SLGInstance& instance, SLGMatch& candidate,
                                   const LL2Data& record, SLGMatch& best);
void SLGResultAddMultipleMatch(SLGInstance& instance, const SLGMatch& match);

namespace matching {

inline constexpr uint32_t kPartialLevels =
    MatchFlags::kPremisePartial | MatchFlags::kStreetPartial | MatchFlags::kPlacePartial;

// For an element that matched although a number in it was not typed.
void ChargeUnmatchedNumber(const SLGInstance& instance, SLGMatch& match, MaskKind kind);

// SLGResultHandleEquivalentBest, for a candidate that takes the best's confidence; both get their
// partial levels.
void AddEquivalent(SLGInstance& instance, SLGMatch& candidate, const LL2Data& record,
                   SLGMatch& best);

}  // namespace matching
