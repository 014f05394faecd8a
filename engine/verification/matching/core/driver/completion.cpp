// The three reasons for which a search ends early: its client, its time limit, and a match that is
// good enough.
#include "engine/verification/client/protocol/message_codes.h"
#include "engine/verification/matching/core/driver/replies.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/date.h"

// Checks nothing itself: it sends the progress text as a status message. Whether to stop is
// answered by SLGSearchTimedOut.
void SLGCheckTermination(SLGInstance& instance, std::string_view progress) {
  matching::SendStatus(instance, protocol::kProgress, progress);
}

bool SLGSearchTimedOut(SLGInstance& instance) {
  matching::SearchState& search = instance.search;
  const uint32_t limit = instance.request.time_limit;
  const bool is_late = limit != 0 && KXTickCount() - search.start_tick >= limit;
  // Do stands first in the condition, so the step is counted on every call, even when the time is
  // already up.
  const bool may_go_on = search.work.Do(indexes::SearchWork::kStepsOfAddress) && !is_late;
  // Only the first overrun sets timed_out and writes to the trace. A search that was stopped for
  // another reason is not marked as timed out.
  if (!search.stopped && !may_go_on) {
    search.stopped = search.timed_out = true;
    if (instance.trace.Any()) instance.trace.Write("\nOverall search timeout\n\n");
  }
  return search.stopped;
}

bool SLGIsSearchComplete(SLGInstance& instance) {
  // The country's own rules answer first; the general ones below apply only when those give no
  // value.
  if (const auto own = matching::RulesOfCountry(instance.options.kind).IsSearchComplete(instance))
    return *own;
  matching::SearchState& search = instance.search;
  const matching::Figures& best = search.best.figures;
  if (best.confidence != matching::kHighConfidence) return false;
  if (search.phase == matching::Phase::kDictionary) {
    const SLGStageEngine& engine = instance.CurrentStage().engine;
    // In the dictionary phase a good match is not enough: with a minimum of 5 and 4 results scored
    // the search goes on, and with consider_all it always does.
    if (engine.consider_all || search.results_scored < engine.minimum) return false;
  }
  return best.is_box || search.street_exact;
}
