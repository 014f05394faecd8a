/*
 * Drives a request from its tokens to the finished matches. SLGFindMatches lists a postcode or
 * runs SearchByStages, and in both cases goes on to FinishMatches and the redirection. The steps
 * hand nothing to each other but a status: finders, scoring and outcome all work on
 * `instance.search`, where `stage` is the row of the stage table that is running.
 * SLGOpenInstanceData has to succeed before the first search.
 */
#include "engine/verification/matching/core/driver/search.h"

#include <algorithm>

#include "engine/framework/server/mapping_data.h"
#include "engine/verification/matching/core/driver/other_names.h"
#include "engine/verification/matching/core/driver/outcome.h"
#include "engine/verification/matching/core/stages/dictionaries.h"
#include "engine/verification/matching/core/stages/dictionary_stage.h"
#include "engine/verification/matching/core/stages/key_stage.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/core/stages/stepping_stage.h"
#include "engine/verification/matching/core/stages/typedown_stage.h"
#include "engine/verification/matching/core/stages/zip_stage.h"
#include "engine/verification/matching/core/text/term_texts.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/rules/results/results.h"
#include "engine/verification/matching/rules/suppression/redirection.h"
#include "engine/verification/matching/rules/suppression/sets.h"
#include "engine/verification/matching/scoring/choice/set_merge.h"
#include "engine/verification/matching/scoring/descent/premise_scan.h"
#include "engine/verification/matching/scoring/stage_scripts/stage_scripts.h"
#include "kernel/error.h"

namespace matching {
namespace {

// --- The stages.

KXStatus SearchPlacesForStage(SLGInstance& instance) {
  SearchState& search = instance.search;
  PlaceSearchStages stages = instance.tables.place_searches;
  // Stages count from 0, so the places are then searched ahead of the first stage, whatever the
  // table says.
  if (instance.options.PlacesDecide()) stages.places = 0;

  if (stages.places == search.stage) {
    search.phase = Phase::kPlaces;
    RETURN_IF_ERROR(SLGBuiltInBrenvikSearch(instance, PlaceSearch::kPlaces));
  }
  // Both searches may fall on one stage. A stop during the first one leaves out the second.
  if (stages.not_needed != search.stage || search.stopped) return 0;
  search.phase = Phase::kLocalitiesNotNeeded;
  return SLGBuiltInBrenvikSearch(instance, PlaceSearch::kLocalitiesNotNeeded);
}

// A stage whose conditions do not hold, or that has no term among the tokens, returns 0 without a
// search, and the loop in RunStages goes on to the next.
KXStatus RunFinderOfStage(SLGInstance& instance) {
  SearchState& search = instance.search;
  SLGTextApplyStageTokenMasks(instance, search.stage);
  switch (instance.CurrentStage().engine.kind) {
    case SLGStageEngine::Kind::kDictionary:
      search.phase = Phase::kDictionary;
      return SLGStageConditionsHold(instance, search.stage) ? SLGBrenvikSearch(instance) : 0;
    case SLGStageEngine::Kind::kTypedownStep:
      search.phase = Phase::kTypedownStep;
      return SLGTypedownStepSearch(instance);
    case SLGStageEngine::Kind::kTypedown:
      search.phase = Phase::kTypedown;
      for (const SLGToken& token : instance.request.tokens) {
        // The first term of the stage is the only one searched for, in the order of the tokens.
        if (token.IsTermOf(search.stage)) return SLGTypedownSearch(instance, token);
      }
      return 0;
    case SLGStageEngine::Kind::kZip:
      search.phase = Phase::kZip;
      return SLGCsmSearch(instance);
  }
  return 0;
}

KXStatus SearchByKeys(SLGInstance& instance) {
  KXStatus status = SLGKeyFinderSearch(instance, KeyLists::kWithAddresses);
  if (status == 0) status = SLGScoreKeyFinderMatches(instance);
  return status == 0 ? 0 : KXReportError(status, "SLG: Unable to perform address searching");
}

// With two or more additional sets the merge does not depend on names, with a single one it needs
// an input without name tokens. Matches that are already equally good are left as they are.
bool MergesSets(const SLGInstance& instance) {
  const size_t sets = instance.data.additional_sets;
  return (sets > 1 || (sets == 1 && instance.request.name_tokens.empty())) &&
         instance.search.alternatives.empty() && !instance.search.stopped;
}

// The time is looked at between stages, before each one starts. Running out of it is no error
// here: the loop ends, and SettleOutcome discards the matches.
KXStatus RunStages(SLGInstance& instance) {
  SearchState& search = instance.search;
  bool is_done = false;
  while (!is_done && search.stage < instance.tables.stages.size() && !SLGSearchTimedOut(instance)) {
    RETURN_IF_ERROR(SearchPlacesForStage(instance));
    const KXStatus status = search.stopped ? 0 : RunFinderOfStage(instance);
    // These two end the search as a success. kStopSearch is no error either, but by itself it does
    // not end the loop.
    const bool ends_search = status == kNoPlaceToken || status == kAcceptedAsTyped;
    if (!ends_search && status != kStopSearch) RETURN_IF_ERROR(status);

    // The count is that of the running stage, so a sure match from an earlier stage does not end
    // the search at a stage that has scored nothing.
    const bool is_good_enough =
        search.results_scored > 0 && search.may_stop &&
        search.best.figures.confidence >= instance.CurrentStage().StoppingConfidence;
    is_done = is_good_enough || ends_search;
    // Has to come after the test above, because it sets the counts to 0, and before the increment,
    // because it prints the number of the stage.
    SLGTraceStageCounts(instance);
    SLGTextRefreshTokens(instance);
    // Also done for the stage that ends the search, so that afterwards `stage` is the number of
    // stages run: 1 if the first was enough.
    ++search.stage;
  }
  search.phase = Phase::kNone;
  return MergesSets(instance) ? SLGMergeKeyFinderMatches(instance) : 0;
}

// --- After the stages.

constexpr uint32_t kAllPartialLevels =
    ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPlace);

// All levels are open if a stage asked for partial matches or nothing was found. Otherwise just
// the object that SLGBestIsInOtherStreet names is, and 0 means that no partial match is looked
// for. The country has the last word on either.
uint32_t PartialLevelsToConsider(SLGInstance& instance) {
  const bool is_wanted = instance.search.consider_partials || !instance.search.best.HasRecord();
  const uint32_t levels = is_wanted ? kAllPartialLevels : SLGBestIsInOtherStreet(instance);
  return RulesOfCountry(instance.options.kind).PartialLevels(instance, levels);
}

KXStatus SearchByStages(SLGInstance& instance) {
  SLGTextPrepareTokens(instance);
  RulesOfCountry(instance.options.kind).CheckInput(instance);
  RETURN_IF_ERROR(SearchByKeys(instance));
  // A country with stages of its own does not go through the stage table at all.
  const auto own_stages = RulesOfCountry(instance.options.kind).RunOwnStages;
  RETURN_IF_ERROR(own_stages != nullptr ? own_stages(instance) : RunStages(instance));

  const uint32_t levels = instance.search.stopped ? 0 : PartialLevelsToConsider(instance);
  if (levels != 0) RETURN_IF_ERROR(SLGConsiderPartials(instance, levels));
  // Comes after the partial matches, since it judges the best match that is left in the end. It
  // runs for a stopped search as well.
  SettleOutcome(instance);
  return 0;
}

KXStatus FinishMatches(SLGInstance& instance) {
  // SearchByKeys took the lists with addresses only. This takes all of them, also after a postcode
  // listing, which has had no key search before.
  RETURN_IF_ERROR(SLGKeyFinderSearch(instance, KeyLists::kAll));
  if (instance.options.marks_place_only) SLGResultMarkPlaceOnly(instance);
  RETURN_IF_ERROR(SLGPostProcessByCountry(instance));
  if (!instance.options.verification) return 0;

  RETURN_IF_ERROR(SLGPostProcessResults(instance));
  SLGResultSetMatchStatus(instance);
  // Counts a search just when it ends in one address, without equals.
  if (instance.search.alternatives.empty() && instance.search.best.HasRecord()) USGCountSearch();
  return 0;
}

}  // namespace
}  // namespace matching

// Stops at the first part that fails to open, and the later ones are then not opened. Such an
// instance must not be searched.
KXStatus SLGOpenInstanceData(SLGInstance& instance, std::shared_ptr<const HKDataMap_t> map,
                             const framework::CacheDescription* chosen,
                             framework::CacheDescription* sizes) {
  RETURN_IF_ERROR(OpenDataAPI(instance, std::move(map), chosen, sizes));
  SLGPrepareScans(instance);
  RETURN_IF_ERROR(SLGSuppOpenServer(instance));
  RETURN_IF_ERROR(SLGOpenKeyFinder(instance, chosen, sizes));
  const matching::Options& options = instance.options;
  return SLGOpenBrenvik(
      instance, SLGKindHasBuiltIn(options.kind) && !options.AreCertifiedElsewhere(), chosen, sizes);
}

KXStatus SLGFindMatches(SLGInstance& instance) {
  using matching::SearchMode;
  const matching::Options& options = instance.options;
  matching::Request& request = instance.request;
  // The retention rules work on whole addresses.
  if (options.verification && !instance.Settings().retention.rules.empty()) {
    // Done before the mode is looked at below, so that even a request for a postcode listing
    // becomes a search for an address.
    request.search_mode = SearchMode::kAddress;
  }

  // A batch run of a country that needs a certified engine gets no stages. Its request goes
  // straight to FinishMatches.
  const bool has_stages = options.verification || !options.Country().batch_needs_certified_engine;
  if (request.search_mode == SearchMode::kFromPostcode) {
    RETURN_IF_ERROR(SLGTypedownListing(instance));
  } else if (has_stages) {
    RETURN_IF_ERROR(matching::SearchByStages(instance));
  }
  RETURN_IF_ERROR(matching::FinishMatches(instance));
  return SLGRedirectionSuppression(instance);
}

KXStatus SLGRunSearch(SLGInstance& instance, ByteWriter& reply) {
  RETURN_IF_ERROR(SLGFindMatches(instance));
  return SLGEncodeReply(instance, reply);
}

void SLGTraceStageCounts(SLGInstance& instance) {
  matching::SearchState& search = instance.search;
  instance.trace.Tell("\nNumber of step matches scored at stage %d: %u\n", search.stage + 1,
                      search.steps_scored);
  instance.trace.Tell("Number of match results scored at stage %d: %u\n", search.stage + 1,
                      search.results_scored);
  // RunStages relies on this for its test of each stage, whether anybody reads the trace or not.
  search.steps_scored = search.results_scored = 0;
}
