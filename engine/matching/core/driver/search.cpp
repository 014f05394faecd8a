/*
 * Runs a search from opening the data to the encoded reply. SLGRunSearch calls SLGFindMatches,
 * which either lists what lies below a postcode or goes through SearchByStages, and then finishes
 * the matches and applies redirection suppression. SearchByStages tries the keys first, then the
 * stages until one is good enough, then partial matches, and last corrects the outcome. The steps
 * hand their results on in instance.search, which holds the best match, its equals, the stop flags
 * and the counts of the current stage. Their order matters, as later steps read flags and
 * confidences that earlier ones set.
 */
#include "engine/matching/core/driver/search.h"

#include <algorithm>

#include "engine/client/protocol/element_flags.h"
#include "engine/client/protocol/match_flags.h"
#include "engine/client/protocol/result_flags.h"
#include "engine/client/support/element_texts.h"
#include "engine/datafiles/records/range.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/matching/core/data/element_search.h"
#include "engine/matching/core/data/record_queries.h"
#include "engine/matching/core/driver/other_firm.h"
#include "engine/matching/core/driver/other_names.h"
#include "engine/matching/core/stages/dictionaries.h"
#include "engine/matching/core/stages/dictionary_stage.h"
#include "engine/matching/core/stages/key_stage.h"
#include "engine/matching/core/stages/place_search.h"
#include "engine/matching/core/stages/stepping_stage.h"
#include "engine/matching/core/stages/typedown_stage.h"
#include "engine/matching/core/stages/zip_stage.h"
#include "engine/matching/core/text/term_texts.h"
#include "engine/matching/core/types/element_literal.h"
#include "engine/matching/core/types/flag_masks.h"
#include "engine/matching/core/types/hooks.h"
#include "engine/matching/core/types/instance.h"
#include "engine/matching/rules/partials/partial_matches.h"
#include "engine/matching/rules/results/post_processing.h"
#include "engine/matching/rules/results/reply.h"
#include "engine/matching/rules/results/status.h"
#include "engine/matching/rules/suppression/redirection.h"
#include "engine/matching/rules/suppression/sets.h"
#include "engine/matching/scoring/choice/set_merge.h"
#include "engine/matching/scoring/descent/premise_scan.h"
#include "engine/matching/scoring/position/floors.h"
#include "engine/matching/scoring/stage_scripts/stage_scripts.h"
#include "kernel/error.h"

namespace matching {
namespace {

// --- The stages.

KXStatus SearchPlacesForStage(SLGInstance& instance) {
  SearchState& search = instance.search;
  PlaceSearchStages stages = instance.tables.place_searches;
  // Stages count from 0, so this moves the search for places to the first stage. The stages are a
  // copy, which leaves the instance's table as it was.
  if (instance.options.PlacesDecide()) stages.places = 0;

  if (stages.places == search.stage) {
    search.phase = Phase::kPlaces;
    RETURN_IF_ERROR(SLGBuiltInBrenvikSearch(instance, PlaceSearch::kPlaces));
  }
  // The flag is read after the search for places, so a stop that is set by then also prevents this
  // second search.
  if (stages.not_needed != search.stage || search.stopped) return 0;
  search.phase = Phase::kLocalitiesNotNeeded;
  return SLGBuiltInBrenvikSearch(instance, PlaceSearch::kLocalitiesNotNeeded);
}

KXStatus RunFinderOfStage(SLGInstance& instance) {
  SearchState& search = instance.search;
  SLGTextApplyStageTokenMasks(instance, search.stage);
  switch (instance.CurrentStage().engine.kind) {
    case SLGStageEngine::Kind::kDictionary:
      search.phase = Phase::kDictionary;
      // A stage whose conditions do not hold returns 0 like one that ran without error, and
      // RunStages goes on to the next.
      return SLGStageConditionsHold(instance, search.stage) ? SLGBrenvikSearch(instance) : 0;
    case SLGStageEngine::Kind::kTypedownStep:
      search.phase = Phase::kTypedownStep;
      return SLGTypedownStepSearch(instance);
    case SLGStageEngine::Kind::kTypedown:
      search.phase = Phase::kTypedown;
      for (const SLGToken& token : instance.request.tokens) {
        // The first token that is a term of this stage decides alone; later ones are not tried.
        // Without such a token the stage does nothing.
        if (token.IsTermOf(search.stage)) return SLGTypedownSearch(instance, token);
      }
      return 0;
    case SLGStageEngine::Kind::kZip:
      search.phase = Phase::kZip;
      return SLGCsmSearch(instance);
  }
  return 0;
}

// Scoring needs the lists that the key finder fills, so it is left out when the finder fails.
// Unlike in RunStages, each status other than 0 is reported as an error here.
KXStatus SearchByKeys(SLGInstance& instance) {
  KXStatus status = SLGKeyFinderSearch(instance, KeyLists::kWithAddresses);
  if (status == 0) status = SLGScoreKeyFinderMatches(instance);
  return status == 0 ? 0 : KXReportError(status, "SLG: Unable to perform address searching");
}

// Two additional sets are merged whatever was typed, a single one only if the request has no name
// tokens. Equal alternatives or a stopped search rule out merging in both cases.
bool MergesSets(const SLGInstance& instance) {
  const size_t sets = instance.data.additional_sets;
  return (sets > 1 || (sets == 1 && instance.request.name_tokens.empty())) &&
         instance.search.alternatives.empty() && !instance.search.stopped;
}

KXStatus RunStages(SLGInstance& instance) {
  SearchState& search = instance.search;
  bool is_done = false;
  // This check also returns true for a search that was stopped earlier, so no further stage starts
  // after a stop.
  while (!is_done && search.stage < instance.tables.stages.size() && !SLGSearchTimedOut(instance)) {
    RETURN_IF_ERROR(SearchPlacesForStage(instance));
    const KXStatus status = search.stopped ? 0 : RunFinderOfStage(instance);
    // Two statuses end the whole loop without being errors. kStopSearch ends just its own stage,
    // and the next may still run. Other statuses than 0 leave the function at once, without the
    // merge below.
    const bool ends_search = status == kNoPlaceToken || status == kAcceptedAsTyped;
    if (!ends_search && status != kStopSearch) RETURN_IF_ERROR(status);

    // This has to be worked out before SLGTraceStageCounts, which sets results_scored back to 0,
    // and before the stage number moves on, as the confidence needed is that of the current stage.
    const bool is_good_enough =
        search.results_scored > 0 && search.may_stop &&
        search.best.figures.confidence >= instance.CurrentStage().StoppingConfidence;
    is_done = is_good_enough || ends_search;
    SLGTraceStageCounts(instance);
    SLGTextRefreshTokens(instance);
    ++search.stage;
  }
  search.phase = Phase::kNone;
  return MergesSets(instance) ? SLGMergeKeyFinderMatches(instance) : 0;
}

// --- After the stages.

constexpr uint32_t kAllPartialLevels =
    ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPlace);

// Without a record, or when partials were asked for, all three levels are offered; otherwise just
// those that SLGBestIsInOtherStreet returns. The country's rules have the last word, and 0 makes
// SearchByStages skip partials.
uint32_t PartialLevelsToConsider(SLGInstance& instance) {
  const bool is_wanted = instance.search.consider_partials || !instance.search.best.HasRecord();
  const uint32_t levels = is_wanted ? kAllPartialLevels : SLGBestIsInOtherStreet(instance);
  return RulesOfCountry(instance.options.kind).PartialLevels(instance, levels);
}

bool IsPartialOrAmbiguous(const SLGMatch& match) {
  return (match.result_flags & (ResultFlags::kPartial | ResultFlags::kAmbiguous)) != 0;
}

// A match that is no single address must not carry the codes of one. The groups and localities of
// Australia have codes of their own.
void DropCodesOfPartial(SLGInstance& instance) {
  constexpr uint32_t kOwnCodes = ElementFlags::Aus::kGroupMatch | ElementFlags::Aus::kLocalityMatch;
  SLGMatch& best = instance.search.best;
  const bool has_own_codes =
      instance.options.Country().delivers_to_streets && (best.element_flags & kOwnCodes) != 0;
  if (IsPartialOrAmbiguous(best) && !has_own_codes) SLHClearAllLevelExtras(best.data);
}

// A building whose flats were not typed is printed without them: "Unit A ... F" is no line of an
// address.
void DropUntypedFlats(SLGMatch& match) {
  LL2Object* ranges = match.data.FindObject(datafiles::kRange);
  if (ranges == nullptr || (match.result_flags & ResultFlags::kPartial) == 0) return;
  // One typed run keeps the whole level. If none was typed, a single premise run above level 0 is
  // enough to remove it.
  const auto is_untyped_flat = [](const LL2Level& level) {
    return !level.range.empty() && std::ranges::all_of(level.range.items, [](const auto& run) {
      return run.psMatch.empty();
    }) && std::ranges::any_of(level.range.items, [](const auto& run) {
      return run.wObjType == datafiles::kPremise && datafiles::ElementOf(run).level > 0;
    });
  };
  ranges->levels.RemoveIf(is_untyped_flat);
  // Removing levels can leave an object with none, which then goes too.
  match.data.objects.RemoveIf([](const LL2Object& object) { return object.levels.empty(); });
}

// An Eircode stands below the flat in the tree, as no other address has it.
bool IsAddressOfPostcode(const SLGMatch& match) {
  // The postcode must have matched in full under its first name, and its own position must be that
  // of the match: it then picks out this very record.
  const SLGMapEntry* postcode = FindEntryOfObject(match.map, datafiles::kPostcode);
  return postcode != nullptr && postcode->score == kFullScore && postcode->name_number == 0 &&
         SLGGetLevelPosition(match.data, datafiles::kPostcode, 0) == match.position;
}

// Whether the record has a flat or floor of the house, in that level or below, and none was typed.
bool HasUntypedFlat(const SLGMatch& match, uint16_t first_level = 1) {
  const LL2Object* premises = match.data.FindObject(datafiles::kPremise);
  const auto is_flat = [&](const LL2Level& level) { return level.number >= first_level; };
  if (premises == nullptr || std::ranges::none_of(premises->levels, is_flat) ||
      (match.match_flags & MatchFlags::kNameMatched) != 0 || IsAddressOfPostcode(match)) {
    return false;
  }
  // A typed firm counts like a typed flat. With a first level of 2, a premise entry of level 1 is
  // the house and does not count.
  return std::ranges::none_of(match.map, [&](const SLGMapEntry& entry) {
    const DDFElementCode& typed = entry.element;
    return typed.object == datafiles::kOrganisation ||
           (typed.object == datafiles::kPremise && typed.level >= first_level);
  });
}

// Who types another flat or firm than the only one that the data have gets the building.
void LeaveOutOtherFlat(const SLGInstance& instance, SLGMatch& match) {
  // Countries without a first flat level have 0 here, which is raised to 1 so that level 0 remains
  // the house. IsUntypedFlat instead takes 0 to mean that there is nothing to check.
  const uint16_t first_level = std::max<uint16_t>(instance.options.Country().first_flat_level, 1);
  const uint32_t building = PositionOfBuilding(match.data, first_level);
  // A position of 0 means that there is no building to fall back on, so the match stays as it is.
  if (building == 0) return;
  const bool has_other_flat = match.figures.deficit > 0 && (HasUntypedFlat(match, first_level) ||
                                                            HasOtherUnit(instance, match.data));
  const bool has_typed_house = std::ranges::any_of(match.map, [&](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise && entry.element.level < first_level;
  });
  // Another firm leads to the building only if a premise below the first flat level was matched as
  // well; another flat needs a deficit but no such entry.
  if (!has_other_flat && !(has_typed_house && HasOtherFirm(instance, match))) return;
  if (instance.options.Country().units_are_houses) LL2RemoveElement(match.data, "P12"_element);
  // The pruning must come before the clean-up below, which looks in the record for what is still
  // there. Elements removed from the record then also lose their entries in the map and their
  // letters.
  SLGScorePruneItemsAfter(match.data, building);
  // What was typed for the flat is left over now.
  const auto is_left_out = [&](const DDFElementCode& typed) {
    return (typed.object == datafiles::kPremise || typed.object == datafiles::kOrganisation) &&
           !SLGWalkElements(match.data, [&](const DDFElementCode& element, std::string_view) {
             return SameElement(element, typed);
           });
  };
  std::erase_if(match.map, [&](const SLGMapEntry& entry) { return is_left_out(entry.element); });
  std::erase_if(match.letters, [&](const protocol::LetterItem& item) {
    return is_left_out({datafiles::kPremise, item.level, item.tag});
  });
  match.position = building;
  // DropUntypedFlats works only on matches with this flag, and IsUntypedFlat passes them over, so
  // a match cut back to its building is not lowered for a missing flat.
  match.result_flags |= ResultFlags::kPartial;
  match.match_flags |= MatchFlags::kPremisePartial;
}

void DiscardMatches(SearchState& search) {
  SLGMatchClear(search.best);
  search.alternatives.clear();
}

void LowerConfidenceByCountry(const SLGInstance& instance, SLGMatch& best) {
  constexpr uint16_t kUnmatchedNumberDeficit = 10;
  uint16_t& confidence = best.figures.confidence;
  if (best.aus.downgrade_level < kHighConfidence && !IsPartialOrAmbiguous(best)) {
    // The minimum can lower the confidence but not raise it. The deficit grows by whatever
    // SLGAddMatchFlag returns for the flag.
    confidence = std::min(confidence, best.aus.downgrade_level);
    best.figures.deficit += SLGAddMatchFlag(instance, best.match_flags,
                                            MatchFlags::kUnmatchedNumber, kUnmatchedNumberDeficit);
  }
  if (best.frx.ambiguous) {
    if (confidence == kHighConfidence) confidence = kAverageConfidence;
    best.element_flags |= ElementFlags::Frx::kDowngraded;
  }
}

bool IsUntypedFlat(const SLGInstance& instance, const SLGMatch& match) {
  const uint16_t first_level = instance.options.Country().first_flat_level;
  return first_level != 0 && !IsPartialOrAmbiguous(match) && HasUntypedFlat(match, first_level);
}

void AdjustOutcome(SLGInstance& instance) {
  SearchState& search = instance.search;
  SLGMatch& best = search.best;
  // A single candidate is not refused, nor is a best match with a perfect secondary.
  const bool is_refused_as_ambiguous =
      search.aus.ambiguous && search.candidates > 1 && !best.aus.perfect_secondary;
  // Results found before the time limit are not returned, as the search may have missed better
  // ones. A search stopped for another reason keeps its matches.
  if (search.timed_out) {
    search.suppression.Reset();
    return DiscardMatches(search);
  }
  if (search.aus.no_result || is_refused_as_ambiguous) {
    DiscardMatches(search);
    // The flag is set after the matches are discarded, since clearing the best match first would
    // otherwise take the flag with it.
    best.element_flags |=
        search.aus.ambiguous ? ElementFlags::Aus::kAmbiguous : ElementFlags::Aus::kNoResult;
    return;
  }

  // The confidence is capped only if SLGAddMatchFlagExt returns something other than 0 for the
  // flag.
  if (search.best_is_ambiguous &&
      SLGAddMatchFlagExt(instance, best.element_flags, ElementFlags::kStreetAmbiguous, 1) != 0) {
    best.figures.confidence = std::min(best.figures.confidence, kAverageConfidence);
  }
  LowerConfidenceByCountry(instance, best);
  // This stands before the tests for high confidence because it may turn the match into a partial
  // one, which changes the answer of IsUntypedFlat.
  if (!IsPartialOrAmbiguous(best) && best.HasRecord()) LeaveOutOtherFlat(instance, best);
  // The doubts are looked into only while the confidence is still high, and the first that applies
  // ends the list. An ambiguous match is left out, as it already says that it is not the only one.
  if (best.figures.confidence == kHighConfidence &&
      (best.result_flags & ResultFlags::kAmbiguous) == 0 &&
      ((search.fits_elsewhere && best.figures.name_score == 0) || IsUntypedFlat(instance, best) ||
       MayNameOtherFirm(instance, best) || MayNotNameFloor(instance, best.data, best.map) ||
       SLGBestHasOtherName(instance))) {
    best.match_flags |= MatchFlags::kFlaggedClose;
    best.figures.confidence = kAverageConfidence;
  }
  // None of several that fit equally well is surer than the others.
  for (SLGMatch& equal : search.alternatives) {
    equal.match_flags |= best.match_flags & MatchFlags::kFlaggedClose;
    // With the best match at average, an equal at high comes down to average and one at low stays
    // low.
    equal.figures.confidence = std::min(equal.figures.confidence, best.figures.confidence);
  }
}

KXStatus SearchByStages(SLGInstance& instance) {
  SLGTextPrepareTokens(instance);
  RulesOfCountry(instance.options.kind).CheckInput(instance);
  RETURN_IF_ERROR(SearchByKeys(instance));
  const auto own_stages = RulesOfCountry(instance.options.kind).RunOwnStages(instance);
  // A country that runs its own stages replaces RunStages altogether, including its merging of
  // sets, and its status is used in the same way.
  RETURN_IF_ERROR(own_stages ? *own_stages : RunStages(instance));

  // A stopped search has no levels to consider, so what it found so far goes straight to the
  // corrections.
  const uint32_t levels = instance.search.stopped ? 0 : PartialLevelsToConsider(instance);
  if (levels != 0) RETURN_IF_ERROR(SLGConsiderPartials(instance, levels));
  DropCodesOfPartial(instance);
  AdjustOutcome(instance);
  // This comes last because LeaveOutOtherFlat, called by AdjustOutcome, may only now have marked
  // the match as partial.
  DropUntypedFlats(instance.search.best);
  return 0;
}

KXStatus FinishMatches(SLGInstance& instance) {
  // The keys are searched a second time, now with all lists instead of those with addresses that
  // SearchByKeys used.
  RETURN_IF_ERROR(SLGKeyFinderSearch(instance, KeyLists::kAll));
  if (instance.options.marks_place_only) SLGResultMarkPlaceOnly(instance);
  RETURN_IF_ERROR(SLGPostProcessByCountry(instance));
  // Without verification the work ends here, so neither the general post-processing nor the match
  // status is applied.
  if (!instance.options.verification) return 0;

  RETURN_IF_ERROR(SLGPostProcessResults(instance));
  SLGResultSetMatchStatus(instance);
  // A search counts only if it ends in one record: several equal matches or none at all are not
  // counted.
  if (instance.search.alternatives.empty() && instance.search.best.HasRecord()) USGCountSearch();
  return 0;
}

}  // namespace
}  // namespace matching

// The parts open in this order, and the first failure is returned without trying the rest. The
// descriptions of the caches are handed to three of them alike.
KXStatus SLGOpenInstanceData(SLGInstance& instance, std::shared_ptr<const HKDataMap_t> map,
                             const framework::CacheDescription* chosen,
                             framework::CacheDescription* sizes) {
  RETURN_IF_ERROR(OpenDataAPI(instance, std::move(map), chosen, sizes));
  SLGPrepareScans(instance);
  RETURN_IF_ERROR(SLGSuppOpenServer(instance));
  RETURN_IF_ERROR(SLGOpenKeyFinder(instance, chosen, sizes));
  const matching::Options& options = instance.options;
  // The built-in search is asked for only if this kind of data has one and its addresses are not
  // certified elsewhere.
  return SLGOpenBrenvik(
      instance, SLGKindHasBuiltIn(options.kind) && !options.AreCertifiedElsewhere(), chosen, sizes);
}

KXStatus SLGFindMatches(SLGInstance& instance) {
  using matching::SearchMode;
  const matching::Options& options = instance.options;
  matching::Request& request = instance.request;
  // The retention rules work on whole addresses.
  if (options.verification && !instance.Settings().retention.rules.empty()) {
    // This overrides the mode of the request, even kFromPostcode, so such a request goes through
    // the stages and not the listing.
    request.search_mode = SearchMode::kAddress;
  }

  // Outside verification, a country whose batches need the certified engine skips the stages.
  // FinishMatches and the suppression still run for it.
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
  // The reply is encoded only after a search without error; otherwise this function returns the
  // error and writes nothing to it.
  return SLGEncodeReply(instance, reply);
}

void SLGTraceStageCounts(SLGInstance& instance) {
  matching::SearchState& search = instance.search;
  if (instance.trace.Detail()) {
    instance.trace.Print("\nNumber of step matches scored at stage %d: %u\n", search.stage + 1,
                         search.steps_scored);
    instance.trace.Print("Number of match results scored at stage %d: %u\n", search.stage + 1,
                         search.results_scored);
  }
  // The counts are reset whether or not they were traced, so that each stage starts from 0 and its
  // minimum is not met by results of an earlier one.
  search.steps_scored = search.results_scored = 0;
}
