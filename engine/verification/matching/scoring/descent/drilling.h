// From a step down to its addresses. Those that the premise stack names are found by a scan. Then
// the tree is drilled for those that need no naming: the only house of a postcode, or a building
// itself. Each address becomes a candidate at most once in a search.
#pragma once

#include <string_view>

#include "engine/verification/matching/scoring/choice/candidate.h"

namespace matching {

struct Descent {
  uint32_t position = 0;  // of the step
  uint16_t lead_object = kAnyObject;
  bool leaf = false;  // the step is the address
  bool ambiguous = false;

  Candidate CandidateAt(uint32_t address) const {
    return {.position = address, .lead_object = lead_object, .from_ambiguous_step = ambiguous};
  }
};

// Decides by its data set for which best match a candidate counts. *is_new is false when it counts
// for none, or has been a candidate for that one before.
[[nodiscard]] KXStatus AdmitCandidate(SLGInstance& instance, std::string_view data_set,
                                      Candidate& candidate, bool* is_new);

}  // namespace matching

// These give matching::kStopSearch when the search has stopped on the way.

[[nodiscard]] KXStatus SLGScoreWithPremiseStack(SLGInstance& instance,
                                                const matching::Descent& descent);

// Notes that the position is becoming a candidate; *is_new says whether it has been none before.
[[nodiscard]] KXStatus SLGScoreAddDrillPosition(SLGInstance& instance, uint16_t lead_object,
                                                uint32_t position, bool* is_new);
// Reads and scores the address at the candidate's position, unless it has been a candidate before.
[[nodiscard]] KXStatus SLGScoreDrillPosition(SLGInstance& instance, matching::Candidate candidate);

// The one way by which addresses reach the choice of the best match.
[[nodiscard]] KXStatus SLGScoreCandidate(SLGInstance& instance, LL2Data& record,
                                         const matching::Candidate& candidate);
