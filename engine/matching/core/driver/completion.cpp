// The three reasons for which a search ends early: its client, its time limit, and a match that is
// good enough.
#include "engine/client/protocol/message_codes.h"
#include "engine/matching/core/driver/replies.h"
#include "engine/matching/core/types/hooks.h"
#include "engine/matching/core/types/instance.h"
#include "kernel/date.h"

namespace matching {
namespace {

constexpr uint16_t kFullPoints = 100;
constexpr uint16_t kNearlyFullPoints = 90;

// Nothing but a street, and nothing to look for below it: further ZIP codes will not do better.
bool IsStreetAloneSettled(const SearchState& search) {
  // The step in hand is judged here, while the confidence is that of the best match so far. With a
  // score of 301, a premise of 90 and a place of 90 pass, but not if the postcode has points.
  const Figures& step = search.interim.figures;
  return search.best.figures.confidence == kLowConfidence && search.results_scored < 2 &&
         search.premise_stack.empty() && step.score > 3 * kFullPoints &&
         step.premise.total >= kNearlyFullPoints && step.postcode.total == 0 &&
         step.place.total >= kNearlyFullPoints;
}

bool SLGIsCsmSearchComplete(SearchState& search) {
  constexpr uint16_t kCloseStreet = 75;
  const Figures& best = search.best.figures;
  if (best.confidence < kAverageConfidence) {
    if (!IsStreetAloneSettled(search)) return false;
    // Zero scored results pass the test above as well, yet RunStages stops on a good match only if
    // at least one was counted.
    search.results_scored = 1;
    return true;
  }

  const bool makes_up_for_zip = best.premise.total >= kFullPoints &&
                                best.place.total >= 2 * kFullPoints &&
                                best.street.total >= kFullPoints;
  // With 100 for the premise, 200 for the place and 100 for the street, a postcode of 0 passes;
  // with 199 for the place it must reach 90.
  if (best.postcode.total < kNearlyFullPoints && !makes_up_for_zip) return false;
  if (best.is_box || best.box.total == kFullPoints) return true;
  return best.street.total >= kNearlyFullPoints ||
         (search.may_stop && best.premise.total == kFullPoints &&
          best.street.total >= kCloseStreet && search.best.usa.premise_matched);
}

}  // namespace
}  // namespace matching

void SLGCheckTermination(SLGInstance& instance, std::string_view progress) {
  matching::SendStatus(instance, protocol::kProgress, progress);
}

bool SLGSearchTimedOut(SLGInstance& instance) {
  matching::SearchState& search = instance.search;
  const uint32_t limit = instance.request.time_limit;
  const bool is_late = limit != 0 && KXTickCount() - search.start_tick >= limit;
  // Do stands first so that it is called on each check, even a late one.
  const bool may_go_on = search.work.Do(indexes::SearchWork::kStepsOfAddress) && !is_late;
  // Once set, stopped stays set here. A search stopped for another reason is not marked as timed
  // out, which would make AdjustOutcome discard its matches.
  if (!search.stopped && !may_go_on) {
    search.stopped = search.timed_out = true;
    if (instance.trace.Any()) instance.trace.Write("\nOverall search timeout\n\n");
  }
  return search.stopped;
}

bool SLGIsSearchComplete(SLGInstance& instance) {
  // An answer from the country is final, even false; an empty one leaves the decision to the tests
  // below.
  if (const auto own = matching::RulesOfCountry(instance.options.kind).IsSearchComplete(instance))
    return *own;
  matching::SearchState& search = instance.search;
  const matching::Figures& best = search.best.figures;
  if (instance.options.Is(DataSetKind::kUsa)) {
    if (search.phase == matching::Phase::kZip) return matching::SLGIsCsmSearchComplete(search);
    if (best.confidence == matching::kAverageConfidence && best.mismatches == 0 &&
        search.may_stop) {
      return true;
    }
  }

  if (best.confidence != matching::kHighConfidence) return false;
  if (search.phase == matching::Phase::kDictionary) {
    const SLGStageEngine& engine = instance.CurrentStage().engine;
    // With a minimum of 3, two scored results are too few even at high confidence.
    if (engine.consider_all || search.results_scored < engine.minimum) return false;
  }
  return best.is_box || search.street_exact;
}
