// From a position that a stage has found to the steps that are scored for it: the position itself,
// the street above it, or the streets below it. No position becomes a step twice in one search. The
// cursor of the tree is left alone.
#pragma once

#include <span>

#include "engine/tokeniser/token_flags.h"
#include "engine/verification/matching/core/types/objects.h"
#include "kernel/types.h"

struct SLGInstance;

namespace matching {

// What an address is found by: its street, its organisation or its PO box.
inline constexpr uint32_t kStreetObjects =
    ObjectBits(datafiles::kOrganisation, datafiles::kStreet, datafiles::kPoBox);

struct PointScoring {
  uint16_t lead_object = kAnyObject;            // what the stage looked up
  uint32_t street_exact_objects = kAllObjects;  // see StepScoring
  bool repeat_step = false;   // a step that is there already is added once more, without scoring
  bool push_numbers = false;  // see Step
};

}  // namespace matching

[[nodiscard]] KXStatus SLGScoreTreePoints(SLGInstance& instance, uint32_t position,
                                          const matching::PointScoring& scoring);
// The street at or above the position; with `wide` an organisation or a box will do as well.
[[nodiscard]] KXStatus SLGScoreParentPosition(SLGInstance& instance, uint32_t position,
                                              const matching::PointScoring& scoring, bool wide);
// Each of the positions as it stands.
[[nodiscard]] KXStatus SLGScoreBorderingPositions(SLGInstance& instance,
                                                  std::span<const uint32_t> positions,
                                                  const matching::PointScoring& scoring);

// Whether the position has a step. With `repeat` a copy of that step is added to the steps.
bool SLGDuplicateStep(SLGInstance& instance, uint32_t position, bool repeat);
