#include "engine/verification/matching/scoring/choice/acceptance.h"

#include <algorithm>
#include <utility>

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/rules/suppression/sets.h"
#include "engine/verification/matching/scoring/choice/decision.h"
#include "engine/verification/matching/scoring/position/element_match.h"
#include "kernel/error.h"

namespace matching {

bool ScoredCandidate::RuleHolds(const SLGInstance& instance, std::string_view name,
                                const SLGRuleScript& rule, Confidence confidence) {
  uint16_t unused = match.figures.confidence;
  return matching::RuleHolds(
      instance, name, rule,
      {.states = states,
       .record = record,
       .map = match.map,
       .match = &match,
       .confidence = confidence == Confidence::kMayFall ? &match.figures.confidence : &unused,
       .names = &record,
       .name_map = match.name_map});
}

namespace {

// The result says whether the search may stop at this candidate.
bool GiveConfidence(const SLGInstance& instance, ScoredCandidate& candidate) {
  using enum ScoredCandidate::Confidence;
  const DDFVelmoraSettings& rules = instance.Settings();
  SLGMatch& match = candidate.match;
  Figures& figures = match.figures;

  if (!rules.Preferred.empty() && !candidate.RuleHolds(instance, "Preferred", rules.Preferred))
    match.match_flags |= MatchFlags::kPreferredFailed;
  if (!rules.FlagClose.empty() && candidate.RuleHolds(instance, "Close", rules.FlagClose, kMayFall))
    match.match_flags |= MatchFlags::kFlaggedClose;
  const bool in_stage =
      instance.search.stage < instance.tables.stages.size() && candidate.Set() == nullptr;
  const bool may_stop = !in_stage || candidate.RuleHolds(instance, "MayStopAt",
                                                         instance.CurrentStage().StopAt, kMayFall);
  const bool box_is_doubtful =
      figures.is_box && RulesOfCountry(instance.options.kind).DoubtsBox(instance, candidate);

  if (!candidate.essential) {
    match.match_flags |= MatchFlags::kEssentialFailed;
    figures.confidence = kLowConfidence;
    return may_stop;
  }
  const bool rest_is_ignored = instance.options.verification && instance.request.no_unused_input;
  const bool is_clean = rest_is_ignored || (figures.deficit == 0 && candidate.out_of_order == 0);
  const bool is_flagged =
      (match.match_flags & (MatchFlags::kPreferredFailed | MatchFlags::kFlaggedClose)) != 0;
  if (!is_clean || is_flagged || box_is_doubtful)
    figures.confidence = std::min(figures.confidence, kAverageConfidence);

  if (figures.confidence == kHighConfidence && !rules.TestFail.empty() &&
      candidate.RuleHolds(instance, "TestFail", rules.TestFail)) {
    match.match_flags |= MatchFlags::kTestFailed;
    figures.confidence = kAverageConfidence;
  }
  return may_stop;
}

void ConsiderPartialsBecause(SLGInstance& instance, const char* reason) {
  instance.search.consider_partials = true;
  if (instance.trace.Detail())
    instance.trace.Print("\nBUT partial matches will be considered - %s\n", reason);
}

// A run of which no member was typed is no single address.
void MarkIfPartial(SLGInstance& instance, ScoredCandidate& candidate) {
  const bool data_only = instance.request.search_mode == SearchMode::kDataOnly;
  uint32_t unresolved = candidate.scoring.dropped_ranges;
  const bool stands_for_member =
      SLGRangeUnmappedObjects(candidate.record, candidate.match.map, unresolved);
  if ((unresolved == 0 || stands_for_member) && !(candidate.scoring.unmatched_number && data_only))
    return;
  candidate.match.result_flags |= ResultFlags::kPartial;
  if (data_only && candidate.IsForResult(instance))
    ConsiderPartialsBecause(instance, "unresolved/ambiguous reference range item");
}

void AskWhetherToTryPartials(SLGInstance& instance, ScoredCandidate& candidate) {
  const DDFVelmoraSettings& rules = instance.Settings();
  const uint16_t confidence = candidate.match.figures.confidence;
  bool& consider = instance.search.consider_partials;
  if (instance.request.search_mode == SearchMode::kDataOnly && !candidate.match.letters.empty()) {
    ConsiderPartialsBecause(instance, "supplied premise no. suffix unmatched");
  } else if (confidence == kAverageConfidence) {
    consider = !rules.AveConfTryPartial.empty() &&
               candidate.RuleHolds(instance, "\nAveConfTryPartial", rules.AveConfTryPartial);
  } else if (confidence == kLowConfidence) {
    consider = instance.options.verification || rules.LowConfTryPartial.empty() ||
               candidate.RuleHolds(instance, "\nLowConfTryPartial", rules.LowConfTryPartial);
  }
}

// Where the data may end at a street or a place, another street or place may fit as well.
bool EndsAbovePremises(const SLGInstance& instance, const LL2Data& record) {
  if ((SLGElementObjectBits(record) &
       ObjectBits(datafiles::kPremise, datafiles::kOrganisation, datafiles::kPoBox)) != 0)
    return false;
  if (!instance.options.Country().villages_are_addresses) return true;
  const auto street = SLGFindElement(record, "S30"_element);
  return !street || !SLGTextHasPremiseToken(instance, *street);
}

}  // namespace
}  // namespace matching

KXStatus SLGAcceptCandidate(SLGInstance& instance, matching::ScoredCandidate& candidate,
                            const SLGMatch& best) {
  using namespace matching;
  SearchState& search = instance.search;
  SLGMatch& match = candidate.match;
  const bool may_stop = GiveConfidence(instance, candidate);
  if (candidate.origin.name_matched) match.match_flags |= MatchFlags::kNameMatched;
  if (!SLGBestDecideBetter(instance, {match, candidate.record}, Contender(best),
                           {.high_confidence_only = candidate.Set() != nullptr,
                            .tie_direction = candidate.tie_direction}))
    return 0;

  candidate.is_stored = true;
  instance.trace.Tell("\n[Address stored as best match to date]\n");
  const bool is_for_result = candidate.IsForResult(instance);
  match.position = candidate.origin.position;
  if (is_for_result) {
    search.best_position = match.position;
    search.may_stop = may_stop;
    search.consider_partials = false;
    search.best_is_ambiguous = candidate.origin.from_ambiguous_step;
  }

  candidate.merged.SLGUnmergeTags();
  match.match_flags |= SLGCheckElementRules(instance, candidate.record, match.map);
  if (candidate.Set() == nullptr) SetCountryFlags(instance, candidate.record, match);
  MarkIfPartial(instance, candidate);
  if (is_for_result && !search.consider_partials) AskWhetherToTryPartials(instance, candidate);

  KXAllocating what("SLG: Unable to allocate map");
  match.data = candidate.record;
  if (match.IsPartial()) SLGTextSetMatchLevel(instance, match);
  SLGMatch& stored = SLGBestStore(instance, match, candidate.holder);
  if (SLGSuppressionResult* result = candidate.origin.suppression) {
    return SLGSuppressionScoring(instance, *result, candidate.states);
  }
  RulesOfCountry(instance.options.kind).NoteStoredMatch(instance, stored, candidate.states);
  if (!is_for_result) return 0;

  if (instance.options.marks_place_only && EndsAbovePremises(instance, match.data)) {
    search.consider_partials = true;
    if (instance.trace.Detail())
      instance.trace.Write("\nForcing partial matching due to data coverage\n");
  }
  search.alternatives.clear();
  return 0;
}

SLGMatch* SLGBestHolder(SLGInstance& instance, const LL2Data& record,
                        const matching::Candidate& candidate) {
  if (candidate.suppression != nullptr) return &candidate.suppression->match;
  if (instance.data.additional_sets <= 1 || candidate.by_precedence || record.data_set.empty())
    return &instance.search.best;
  for (SLGMatch& best : instance.search.set_bests) {
    if (best.data.data_set == record.data_set) return &best;
  }
  return nullptr;
}

SLGMatch& SLGBestStore(SLGInstance& instance, const SLGMatch& match, SLGMatch* holder) {
  if (holder != nullptr) return *holder = match;
  KXAllocating what("SLG: Reallocate best alternatives array");
  return instance.search.set_bests.emplace_back(match);
}

bool SLGRangeUnmappedObjects(const LL2Data& record, matching::MapView map, uint32_t& objects) {
  const LL2Object* ranges = record.FindObject(datafiles::kRange);
  if (ranges == nullptr) return false;
  bool stands_for_member = false;
  for (const LL2Level& level : ranges->levels) {
    stands_for_member = stands_for_member || (level.wAdsFlags & datafiles::kLevelMerged) != 0;
    // Parallel runs, such as that of the +4 codes, follow the one that was typed.
    const bool is_resolved = std::ranges::any_of(level.range.items, [&](const LL2RangeItem& run) {
      return !run.psMatch.empty() || SLGMapHasElement(map, datafiles::ElementOf(run));
    });
    if (is_resolved) continue;
    for (const LL2RangeItem& run : level.range.items) objects |= ObjectBit(run.wObjType);
  }
  return stands_for_member;
}
