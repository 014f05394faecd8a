// Scores a position that a stage has found as a step: as far as it goes, and without asking for a
// premise. The step joins `search.steps`, and what lies above it is noted for partial matches.
#pragma once

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/matching/core/types/objects.h"
#include "kernel/types.h"

struct SLGInstance;

namespace matching {

class SiblingStreets;

struct StepScoring {
  uint32_t position = 0;
  uint16_t lead_object = kAnyObject;  // see PositionScoring
  // Only a step in which one of these objects matched can be the interim best or an exact street.
  uint32_t street_exact_objects = 0;
  bool leaf = false;                   // for Step::leaf
  bool push_numbers = false;           // for Step::push_numbers
  SiblingStreets* siblings = nullptr;  // see PositionScoring
};

}  // namespace matching

// Adds no step for a mere county or state, or when the search has stopped.
[[nodiscard]] KXStatus SLGScoreStepPosition(SLGInstance& instance, LL2Data& record,
                                            const matching::StepScoring& scoring);
