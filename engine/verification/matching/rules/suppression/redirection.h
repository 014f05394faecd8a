// Follows people who have moved. The match stays the address that was typed; the reply has the
// forwarding address beside it, and what the suppression sets say of the people there.
//
// The sets forward in the order of their priorities, each at most once: a later set may know of a
// further move from the new address.
#pragma once

#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/choice/candidate.h"

// Once for each search, when its matches are final.
[[nodiscard]] KXStatus SLGRedirectionSuppression(SLGInstance& instance);

namespace matching {

// Takes the place of the scoring of a set's candidate meanwhile. Nobody has typed the forwarding
// address, so only the names are scored, and to the rules the record seems to have no address.
[[nodiscard]] KXStatus ScoreAtForwardingAddress(SLGInstance& instance, LL2Data& record,
                                                const Candidate& candidate);

}  // namespace matching

void SLGResultEncodeRedirection(const SLGInstance& instance, protocol::ResultMessage& message);
