/*
 * Runs the Australian search as a row of stages, from exact to tolerant, and leaves the answer in
 * search.best. Each stage up to the tolerant one starts from cleared results, and the next runs
 * only while nothing has been accepted. What the exact stage met is kept in search.aus_lists for
 * later stages to score again, so the stages depend on their order. If no address comes out, a
 * certified search tries buildings and then the identifiers of groups and localities. A last step
 * settles the type of unit.
 */
#include "engine/verification/matching/rules/australia/australia.h"

#include <algorithm>

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/driver/search.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/core/stages/stepping_stage.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/scoring/descent/drilling.h"
#include "engine/verification/matching/scoring/descent/steps.h"
#include "engine/verification/matching/scoring/descent/tree_points.h"
#include "engine/verification/matching/scoring/descent/word_test.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "kernel/error.h"

namespace matching::australia {
namespace {

constexpr uint16_t kTolerantThresholds = 0, kStrictThresholds = 1;

class StageSequence {
 public:
  explicit StageSequence(SLGInstance& instance)
      : instance_(instance), search_(instance.search), lists_(instance.search.aus_lists) {}

  KXStatus Run() {
    RETURN_IF_ERROR(RunStage(AusStage::kExact, &StageSequence::SearchExactly));
    // RescoreSteps needs the steps that the exact stage backs up when it ends, which it does under
    // this same condition.
    if (!IsAccepted()) RETURN_IF_ERROR(RunStage(AusStage::kAlias, &StageSequence::RescoreSteps));

    if (search_.aus.skip_bordering) {
      instance_.trace.Tell("\nSkipping Bordering Locality search stages\n");
    } else if (!IsAccepted()) {
      RETURN_IF_ERROR(RunStage(AusStage::kBordering, &StageSequence::SearchNeighbours));
      if (!IsAccepted()) {
        RETURN_IF_ERROR(RunStage(AusStage::kBorderingAlias, &StageSequence::RescoreSteps));
      }
    }

    if (!IsAccepted()) {
      RETURN_IF_ERROR(RunStage(AusStage::kTolerant, &StageSequence::SearchTolerantly));
    }
    const bool lacks_address = !search_.best.HasRecord() || search_.consider_partials;
    const bool tries_ids = instance_.options.Certification && !search_.aus.no_result;
    if (!lacks_address || !tries_ids) return 0;
    bool is_building = false;
    RETURN_IF_ERROR(ConsiderBuildings(&is_building));
    return is_building ? 0 : RunDeliveryIdStages();
  }

 private:
  // The stage's StopAt has held for the best match, and no other unit has its number.
  bool IsAccepted() const { return search_.may_stop && !search_.aus.refuses_unit; }

  // Runs one stage between its begin and its end. A stage beyond the table of stages, or one that
  // comes after the time is up, is passed over with status 0, and search_.stage then still names
  // the one before.
  KXStatus RunStage(uint16_t stage, KXStatus (StageSequence::*find)()) {
    if (stage >= instance_.tables.stages.size() || SLGSearchTimedOut(instance_)) return 0;
    SLGCountryAUSBeginStage(stage);
    const KXStatus status = (this->*find)();
    // kStopSearch only cuts the stage's own work short, so the backup in SLGCountryAUSEndStage
    // still takes place. An error returns before it.
    if (status != kStopSearch) RETURN_IF_ERROR(status);
    SLGTraceStageCounts(instance_);
    SLGCountryAUSEndStage();
    return 0;
  }

  void SLGCountryAUSBeginStage(uint16_t stage) {
    search_.stage = stage;
    search_.stage_filter = SLGStageWordFilter(instance_, stage);
    // With may_stop cleared, an answer counts as accepted only if this stage finds it.
    search_.aus.ambiguous = search_.may_stop = false;
    SLGSelectStageWeights(instance_,
                          stage == AusStage::kTolerant ? kTolerantThresholds : kStrictThresholds);
    SLGResetStreetPermutations(instance_);
    // Stages numbered above kTolerant keep the best match, so that it stays in place when no
    // identifier passes.
    if (stage <= AusStage::kTolerant) SLGCountryAUSResetStage();
  }

  // Each of these stages scores other elements or by other thresholds, so no score carries over.
  void SLGCountryAUSResetStage() {
    search_.candidates = 0;
    search_.street_exact = search_.best_is_ambiguous = false;
    search_.interim = {};
    search_.steps.Clear();
    search_.step_positions.Clear();
    search_.steps_noted = search_.first_pending_step = 0;
    search_.drilled.Clear();
    SLGMatchClear(search_.best);
    search_.alternatives.clear();
  }

  void SLGCountryAUSEndStage() {
    const bool is_exact = search_.stage == AusStage::kExact;
    if (IsAccepted() || (!is_exact && search_.stage != AusStage::kBordering)) return;

    KXAllocating what(is_exact ? "SLG: AUS step position exact backup"
                               : "SLG: AUS step position bordering localities backup");
    // The next reset clears search_.steps, so the positions are kept here. The bordering stage
    // replaces the list of the exact one: for a typed box it searches nothing, so the list becomes
    // empty and kBorderingAlias has no steps to score.
    lists_.steps.clear();
    for (const Step& step : search_.steps) lists_.steps.push_back(step.position);
    if (is_exact) BackUpPlaces();
  }

  // The search for neighbours overwrites what the tokens were found to be.
  void BackUpPlaces() {
    KXAllocating what("SLG: AUS place info exact backup");
    const Tokens& tokens = instance_.request.tokens;
    lists_.exact_places.resize(tokens.size());
    for (size_t i = 0; i < tokens.size(); ++i) {
      AustralianLists::TokenPlaces& places = lists_.exact_places[i];
      places.status = tokens[i].place_status;
      places.found = tokens[i].place_groups;
      places.chosen = tokens[i].chosen_groups;
    }
  }

  void RestorePlaces() {
    Tokens& tokens = instance_.request.tokens;
    // The swap saves a copy but leaves the neighbours' groups in exact_places, so this works once
    // per backup. The tolerant stage is reached only if the exact one was not accepted, and in
    // that case BackUpPlaces has made an entry for each token.
    for (size_t i = 0; i < tokens.size(); ++i) {
      AustralianLists::TokenPlaces& places = lists_.exact_places[i];
      tokens[i].place_status = places.status;
      tokens[i].place_groups.swap(places.found);
      tokens[i].chosen_groups.swap(places.chosen);
    }
  }

  KXStatus SearchExactly() {
    search_.phase = Phase::kPlaces;
    RETURN_IF_ERROR(SLGBuiltInBrenvikSearch(instance_, PlaceSearch::kPlaces));
    return SLGCountryAUSDictionarySearch(instance_);
  }

  // Serves both alias stages, which differ in the running stage and in the steps that the stage
  // before them has left.
  KXStatus RescoreSteps() {
    RETURN_IF_ERROR(SLGScoreBorderingPositions(instance_, lists_.steps,
                                               {.street_exact_objects = kStreetObjects}));
    return SLGScoreStreetPermutations(instance_);
  }

  // A PO box is at one post office, and never next door.
  KXStatus SearchNeighbours() {
    if (instance_.request.box_types != 0) return 0;
    search_.phase = Phase::kBorderingPlaces;
    RETURN_IF_ERROR(SLGBuiltInBrenvikSearch(instance_, PlaceSearch::kBordering));

    const auto is_neighbour = [](const SLGToken& token) {
      constexpr uint32_t kBoth = PlaceStatus::kBordering | PlaceStatus::kPlaceChosen;
      // Both bits are needed; a test for != 0 would let in a token that has just one of them.
      return (token.place_status & kBoth) == kBoth;
    };
    if (std::ranges::none_of(instance_.request.tokens, is_neighbour)) return 0;
    return SLGCountryAUSDictionarySearch(instance_);
  }

  // The addresses that the exact stage has refused compete first.
  KXStatus SearchTolerantly() {
    RestorePlaces();
    search_.phase = Phase::kDictionary;
    for (const AustralianLists::Visited& visited : lists_.exact_candidates) {
      RETURN_IF_ERROR(SLGScoreDrillPosition(
          instance_,
          {.position = visited.position, .from_ambiguous_step = visited.from_ambiguous_step}));
    }

    // Asked anew after the candidates and again after the dictionary search, so the typedown
    // search runs only if neither has settled the matter.
    const auto is_over = [&] { return search_.stopped || SLGIsSearchComplete(instance_); };
    if (!is_over()) RETURN_IF_ERROR(SLGCountryAUSDictionarySearch(instance_));
    if (is_over()) return 0;
    search_.phase = Phase::kTypedownStep;
    return SLGTypedownStepSearch(instance_);
  }

  // A building whose unit was not typed has no identifier, but says more than that of its street.
  KXStatus ConsiderBuildings(bool* found) {
    if (search_.partials.premises.empty()) return 0;
    // SLGConsiderPartials may leave something other than a building as the best match, so the
    // earlier one is kept to be put back.
    const SLGMatch before = search_.best;
    RETURN_IF_ERROR(SLGConsiderPartials(instance_, ObjectBit(datafiles::kPremise)));
    const SLGMatch& best = search_.best;
    *found = best.HasRecord() && (best.match_flags & MatchFlags::kPremisePartial) != 0;
    if (!*found) search_.best = before;
    return 0;
  }

  KXStatus ScoreDeliveryIds() { return SLGCountryAUSDeliveryIdStage(instance_); }

  KXStatus RunDeliveryIdStages() {
    for (const uint16_t stage : {AusStage::kGroup, AusStage::kLocality}) {
      RETURN_IF_ERROR(RunStage(stage, &StageSequence::ScoreDeliveryIds));
      // The stage may have been passed over, and may_stop would then be left from an earlier one,
      // hence the comparison with search_.stage.
      if (search_.stage == stage && IsAccepted()) {
        search_.consider_partials = false;
        return 0;
      }
    }
    search_.stage = AusStage::kEnded;
    // "Hihg Street, Sampleton" is to end as the street, though its identifier asks for the exact
    // name.
    SLGSelectStageWeights(instance_, kTolerantThresholds);
    return 0;
  }

  SLGInstance& instance_;
  SearchState& search_;
  AustralianLists& lists_;
};

void FinishSecondary(SLGInstance& instance) {
  SearchState& search = instance.search;
  SLGMatch& best = search.best;
  if (!best.aus.secondary_set || best.figures.confidence == kLowConfidence) return;

  if (best.IsWhole() && instance.options.RetainSecondaryType)
    return SLGCountryAUSSecondarySwap(instance);

  // Where the unit cannot be told, a sure match of the building is worth more than a partial one.
  const SLGMatch& point = search.aus_lists.delivery_point;
  if (best.IsPartial() && best.figures.confidence == kHighConfidence &&
      point.figures.confidence == kHighConfidence) {
    instance.trace.Tell("\n[Partial has been set to match to primary point]\n\n");
    best = point;
    // The position has to follow the match that was just copied in, and the alternatives belonged
    // to the match that is gone.
    search.best_position = best.position;
    search.alternatives.clear();
  }
}

}  // namespace
}  // namespace matching::australia

KXStatus SLGAusSearchStages(SLGInstance& instance) {
  if (!SLGCountryAUSSelectTerms(instance)) return 0;
  RETURN_IF_ERROR(matching::australia::StageSequence(instance).Run());
  instance.search.phase = matching::Phase::kNone;
  matching::australia::FinishSecondary(instance);
  return 0;
}

bool SLGCountryAUSMayStopSearch(const SLGInstance& instance) {
  const matching::SearchState& search = instance.search;
  const matching::Figures& best = search.best.figures;
  if (best.confidence != matching::kHighConfidence) return false;
  if (!instance.options.Certification) {
    // With a minimum of 10, nine scored results let the search go on and the tenth may end it. In
    // the typedown phase the count does not matter.
    const bool has_seen_enough = search.phase == matching::Phase::kTypedownStep ||
                                 search.results_scored >= instance.CurrentStage().engine.minimum;
    return has_seen_enough && (best.is_box || search.street_exact);
  }
  if (search.stage != matching::AusStage::kTolerant) return best.is_box || search.street_exact;

  // The kind of address that the data set prefers may be still to come.
  const uint16_t preferred = instance.Settings().preferredAddress;
  if (best.is_box) return preferred != DDFVelmoraSettings::kPreferStreet;
  // A typed box can still win where the data set prefers boxes, so a street match does not end the
  // search then. Without a typed box, box_types is 0 and the street may end it.
  const bool awaits_box =
      instance.request.box_types != 0 && preferred == DDFVelmoraSettings::kPreferBox;
  return search.street_exact && search.aus.tiebreak.full_street_match && !awaits_box;
}
