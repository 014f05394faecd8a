/*
 * Scores one position of the tree as a new step of the search. SLGScoreStepPosition first asks the
 * country's rules and passes over records that are not worth a step, then adds an empty step that
 * ScoreNewStep fills from the shared scratch match. Along the way the interim best and the store
 * of exact streets are brought up to date. A step whose scoring fails is taken off again, so the
 * list holds no half-filled ones.
 */
#include "engine/verification/matching/scoring/descent/step_score.h"

#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/scoring/descent/street_rules.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "engine/verification/matching/scoring/position/tag_merge.h"
#include "kernel/error.h"

namespace matching {
namespace {

// A county or a state holds too much to be searched through.
bool EndsAtTopPlace(const LL2Data& record) {
  // The front object and its front level are the deepest. A record without objects, or whose
  // deepest object has no levels, is not held back.
  if (record.objects.empty()) return false;
  const LL2Object& deepest = record.objects.front();
  return deepest.type == datafiles::kPlace && !deepest.levels.empty() &&
         deepest.levels.front().number == 0;
}

// Whether the step is the best so far.
bool KeepInterimBest(InterimBest& interim, const Figures& figures, std::optional<bool> by_country) {
  // The country's verdict replaces the comparison of scores when there is one. Otherwise a tie
  // leaves the earlier best in place.
  if (by_country.value_or(figures.score > interim.figures.score)) {
    interim.figures = figures;
    return true;
  }
  // A step that loses to the best figures may still raise step_score. With a best of 80 and a
  // step_score of 60, a score of 70 sets step_score to 70, leaves the figures alone and counts as
  // best.
  if (!interim.keeps_step_score || figures.score <= interim.step_score) return false;
  interim.step_score = figures.score;
  return true;
}

KXStatus ScoreNewStep(SLGInstance& instance, LL2Data& record, const StepScoring& request) {
  SearchState& search = instance.search;
  Step& step = search.steps.back();
  step.position = request.position & ~datafiles::kPositionMark;
  step.leaf = request.leaf;
  step.push_numbers = request.push_numbers;
  if (const LL2Level* level = SLGFindLevelByPosition(record, step.position, &step.object)) {
    step.level_flags = level->wAdsFlags;
  }

  SLGMatch& match = instance.scratch.step_match;
  SLGElementStateTable& states = instance.scratch.step_states;
  // A named object lives until the function returns, past the street test and the store; a
  // temporary would end on this line.
  const MergedTags merged(instance.Settings(), record, step.map);
  PositionScoring scoring = {.position = step.position,
                             .lead_object = request.lead_object,
                             .leaf = request.leaf,
                             .is_step = true,
                             .siblings = request.siblings};
  RETURN_IF_ERROR(SLGScorePosition(instance, record, match, states, scoring));
  // The match is scratch that the next step reuses, so the map and score are copied into the step.
  step.map = match.map;
  step.score = match.figures.score;
  ++search.steps_scored;

  const bool may_be_exact = (request.street_exact_objects & scoring.matched_objects) != 0;
  const std::optional<bool> by_country =
      RulesOfCountry(instance.options.kind).BeatsInterimBest(instance, match.figures);
  // KeepInterimBest changes the interim best, so the test before it also guards that: a step that
  // neither may be exact nor has a country verdict leaves it untouched.
  const bool best_so_far = (may_be_exact || by_country.has_value()) &&
                           KeepInterimBest(search.interim, match.figures, by_country);
  // Must come before the next line, which reads street_fail.
  RETURN_IF_ERROR(SLGStreetFailTest(instance, step, record, states, request.siblings));
  if (!may_be_exact || step.street_fail) return 0;
  SLGStreetExactStore(instance, search.steps.size() - 1, record, states, best_so_far);
  return 0;
}

}  // namespace
}  // namespace matching

KXStatus SLGScoreStepPosition(SLGInstance& instance, LL2Data& record,
                              const matching::StepScoring& scoring) {
  bool skip = false;
  RETURN_IF_ERROR(matching::RulesOfCountry(instance.options.kind)
                      .NoteStep(instance, record, scoring.position, &skip));
  // Returns 0 as well, so the status does not tell the caller whether a step was added.
  if (skip || instance.search.stopped || matching::EndsAtTopPlace(record)) return 0;

  KXAllocating what("SLG: Step data allocation");
  auto& steps = instance.search.steps;
  // The step is added first because ScoreNewStep works on the last one in the list.
  steps.Add();
  const KXStatus status = matching::ScoreNewStep(instance, record, scoring);
  if (status != 0) steps.Remove(&steps.back());
  return status;
}
