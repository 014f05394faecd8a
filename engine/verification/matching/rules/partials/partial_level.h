// How far down a match reaches that is not a whole address.
#pragma once

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/core/types/instance.h"

namespace matching {

inline constexpr uint32_t kPartialLevels =
    MatchFlags::kPremisePartial | MatchFlags::kStreetPartial | MatchFlags::kPlacePartial;

// For an element that matched although a number in it was not typed.
void ChargeUnmatchedNumber(const SLGInstance& instance, SLGMatch& match, MaskKind kind);

}  // namespace matching

// Gives a partial match the level of the deepest thing that its record names, and any other match
// none.
void SLGTextSetMatchLevel(const SLGInstance& instance, SLGMatch& match);
