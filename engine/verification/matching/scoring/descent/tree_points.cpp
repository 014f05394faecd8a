/*
 * Turns positions in the joined tree into scored steps. The scoring entry points strip the
 * position mark and pass over positions that have a step already; then the record is read into the
 * one `step_record` of the finders and handed to SLGScoreStepPosition. SLGScoreTreePoints may scan
 * downwards for streets if the stage asks for it, and SLGScoreParentPosition first climbs to a
 * street. Since each read overwrites that record, a position has to be scored before the next one
 * is read.
 */
#include "engine/verification/matching/scoring/descent/tree_points.h"

#include <algorithm>

#include "engine/datafiles/search_instance.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/descent/step_score.h"
#include "engine/verification/matching/scoring/elements/element_score.h"
#include "engine/verification/matching/scoring/position/sibling_streets.h"

namespace matching {
namespace {

bool IsStreetObject(uint16_t object) { return (ObjectBit(object) & kStreetObjects) != 0; }

KXStatus ReadStepRecord(SLGInstance& instance, uint32_t position) {
  return instance.data.tree->GetDataAt(position, &instance.data.finders->step_record);
}

// Scores the record that was read last.
KXStatus ScoreStepRecord(SLGInstance& instance, uint32_t position, const PointScoring& scoring,
                         bool leaf, SiblingStreets* siblings = nullptr) {
  if (SLGSearchTimedOut(instance)) return 0;
  return SLGScoreStepPosition(instance, instance.data.finders->step_record,
                              {.position = position,
                               .lead_object = scoring.lead_object,
                               .street_exact_objects = scoring.street_exact_objects,
                               .leaf = leaf,
                               .push_numbers = scoring.push_numbers,
                               .siblings = siblings});
}

KXStatus ScoreAsItStands(SLGInstance& instance, uint32_t position, const PointScoring& scoring,
                         SiblingStreets* siblings = nullptr) {
  RETURN_IF_ERROR(ReadStepRecord(instance, position));
  const bool leaf = SLGIsPositionSpecial(instance.data.finders->step_record, position);
  return ScoreStepRecord(instance, position, scoring, leaf, siblings);
}

KXStatus SLGScoreScannedChildren(SLGInstance& instance, uint32_t position,
                                 const PointScoring& scoring) {
  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  uint32_t child = 0;
  KXStatus moved = tree.FirstChild(position, &child);
  for (; moved == 0 && !instance.search.stopped; moved = tree.NextSibling(child, &child)) {
    const uint16_t object = tree.Object(child);
    // Nodes that are neither a range nor a street, organisation or box get no step; the search
    // passes through them to whatever lies below.
    if (object != datafiles::kRange && !IsStreetObject(object)) {
      RETURN_IF_ERROR(SLGScoreScannedChildren(instance, child, scoring));
      continue;
    }
    if (SLGDuplicateStep(instance, child, false)) continue;
    if (instance.trace.On()) instance.trace.Print("\nScanned position: %u\n", position);
    SiblingStreets& siblings = *instance.data.finders->sibling_streets;
    // Set anew for each child, because the recursion for an earlier one may have left a deeper
    // parent in this shared object.
    siblings.SetParent(position);
    RETURN_IF_ERROR(ScoreAsItStands(instance, child, scoring, &siblings));
  }
  // Running out of siblings is the normal end of the loop, so the status goes through EndOfWalk
  // before it reaches the caller.
  return EndOfWalk(moved);
}

// An address that an additional set says more about is searched like a street, so that the set's
// levels are found too.
bool IsLeafStep(const SLGInstance& instance, const LL2Data& record, uint32_t position) {
  if (!SLGIsPositionSpecial(record, position)) return false;
  // With additional sets a special position counts as a leaf only if nothing lies below it, which
  // FirstChild() reports by a status other than 0.
  if (instance.data.additional_sets == 0) return true;
  uint32_t child = 0;
  return instance.data.tree->Tree().FirstChild(position, &child) != 0;
}

KXStatus ScorePoints(SLGInstance& instance, uint32_t position, const PointScoring& scoring) {
  // With `repeat_step` the call has appended a copy of the step by now, so nothing is left to
  // score either way.
  if (SLGDuplicateStep(instance, position, scoring.repeat_step)) {
    instance.trace.Tell("Already scored %u\n\n", position);
    return 0;
  }

  RETURN_IF_ERROR(ReadStepRecord(instance, position));
  const LL2Data& record = instance.data.finders->step_record;
  if (record.objects.empty()) return 0;
  // The stage is compared with the table before CurrentStage() is asked for its settings; beyond
  // the table nothing is scanned.
  const bool scans_tree = instance.search.stage < instance.tables.stages.size() &&
                          instance.CurrentStage().engine.scan_tree;
  if (!scans_tree || (SLGElementObjectBits(record) & kStreetObjects) != 0) {
    return ScoreStepRecord(instance, position, scoring, IsLeafStep(instance, record, position));
  }

  // A scan from a place would run through the streets below it, so such a position ends here
  // without a step.
  if (record.objects.front().type == datafiles::kPlace) return 0;
  instance.trace.Tell("\n[Scanning tree for possible matches]\n");
  // The object is made on first need and kept for later scans, so Begin() has to run before each
  // of them.
  std::shared_ptr<SiblingStreets>& siblings = instance.data.finders->sibling_streets;
  if (siblings == nullptr) siblings = std::make_shared<SiblingStreets>();
  siblings->Begin(instance);
  return SLGScoreScannedChildren(instance, position, scoring);
}

}  // namespace
}  // namespace matching

KXStatus SLGScoreTreePoints(SLGInstance& instance, uint32_t position,
                            const matching::PointScoring& scoring) {
  position &= ~datafiles::kPositionMark;
  instance.trace.Tell("\nScoring points in tree: %u\n", position);
  if (instance.data.tree->Tree().PartOf(position) == nullptr) return 0;
  return matching::EndOfWalk(matching::ScorePoints(instance, position, scoring));
}

KXStatus SLGScoreParentPosition(SLGInstance& instance, uint32_t position,
                                const matching::PointScoring& scoring, bool wide) {
  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  position &= ~datafiles::kPositionMark;
  if (tree.PartOf(position) == nullptr) return 0;

  const uint32_t wanted = wide ? matching::kStreetObjects : ObjectBit(datafiles::kStreet);
  // The position itself is tested first, so a street is its own result. If the climb finds no
  // parent any more, the call ends without a step.
  while ((ObjectBit(tree.Object(position)) & wanted) == 0) {
    if (const KXStatus moved = tree.Parent(position, &position)) return matching::EndOfWalk(moved);
  }
  // Checked after the climb: two houses of one street lead to the same position, and only the
  // first of them adds a step.
  if (SLGDuplicateStep(instance, position, false)) return 0;

  RETURN_IF_ERROR(matching::ReadStepRecord(instance, position));
  if (instance.trace.On()) instance.trace.Print("\nParent position: %u\n", position);
  return matching::ScoreStepRecord(
      instance, position,
      {.lead_object = scoring.lead_object, .street_exact_objects = scoring.street_exact_objects},
      false);
}

KXStatus SLGScoreBorderingPositions(SLGInstance& instance, std::span<const uint32_t> positions,
                                    const matching::PointScoring& scoring) {
  SLGClearRetainedScores(instance);
  for (uint32_t position : positions) {
    position &= ~datafiles::kPositionMark;
    if (SLGDuplicateStep(instance, position, scoring.repeat_step)) continue;
    RETURN_IF_ERROR(matching::EndOfWalk(matching::ScoreAsItStands(instance, position, scoring)));
  }
  return 0;
}

bool SLGDuplicateStep(SLGInstance& instance, uint32_t position, bool repeat) {
  matching::SearchState& search = instance.search;
  // The set of positions is brought up to date before it is asked. With 5 steps and `steps_noted`
  // at 3, the positions of steps 3 and 4 go in now.
  for (; search.steps_noted < search.steps.size(); ++search.steps_noted) {
    search.step_positions.Insert(search.steps[search.steps_noted].position);
  }
  if (!search.step_positions.Contains(position)) return false;

  if (repeat) {
    // An index stays good even if Add() moves the steps. The copy takes over the first step with
    // that position as it is, flags and score included, and stands at the end, where
    // SLGScoreStreetPermutations can meet it as a pending step.
    const size_t index =
        std::ranges::find(search.steps, position, &matching::Step::position) - search.steps.begin();
    matching::Step& copy = search.steps.Add();
    copy = search.steps[index];
  }
  return true;
}
