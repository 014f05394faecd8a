/*
 * Looks for addresses below the scored steps that are still eligible beside the interim best. Each
 * look builds a premise stack from the step, scores with it and clears it again. The other half
 * compares the sorted permutation texts and sets `ambiguous` on steps whose streets cannot be told
 * apart. That flag is copied into the Descent when a step is looked below, so the reduction has to
 * run before the pending steps are worked off.
 */
#include "engine/verification/matching/scoring/descent/steps.h"

#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/descent/drilling.h"
#include "engine/verification/matching/scoring/descent/premise_stack.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Points by which a step may lie behind the best one. A box shares less with its rivals than a
// street.
constexpr uint32_t kStepWindow = 150;
constexpr uint32_t kStepWindowWithBox = 300;

// The premise stack belongs to the search, so it is cleared whatever the status, also when
// building it failed. kStopSearch becomes 0, so that callers do not take it for an error.
KXStatus LookBelowStep(SLGInstance& instance, size_t index, uint16_t lead_object,
                       bool also_for_suppression) {
  if (!SLGIsCandidateEligible(instance, index) || SLGSearchTimedOut(instance)) return 0;
  ++instance.search.results_scored;

  const Step& step = instance.search.steps[index];
  Descent descent{.position = step.position,
                  .lead_object = lead_object,
                  .leaf = step.leaf,
                  .ambiguous = step.ambiguous};
  // Suppression data lie below the addresses of the base data.
  const bool again_below = also_for_suppression && step.leaf &&
                           !instance.options.suppression_sets.empty() &&
                           (step.level_flags & datafiles::kLevelBaseEnd) != 0;

  KXStatus status = SLGPremiseStackBuild(instance, step);
  if (status == 0) status = SLGScoreWithPremiseStack(instance, descent);
  if (status == 0 && again_below) {
    descent.leaf = false;
    status = SLGScoreWithPremiseStack(instance, descent);
  }
  instance.search.premise_stack.Clear();
  return status == kStopSearch ? 0 : status;
}

// The first fields of a permutation with the "<" behind them; empty when it has fewer.
std::string_view LeadingFields(std::string_view permutation, int count) {
  // When no "<" is left, find() gives npos, and adding 1 wraps that to 0, which yields the empty
  // view. For "HIGH<0<ROAD>3" and a count of 2 the length goes to 5, then 7, and the result is
  // "HIGH<0<".
  size_t length = 0;
  for (; count > 0; --count) {
    length = permutation.find('<', length) + 1;
    if (length == 0) break;
  }
  return permutation.substr(0, length);
}

void MarkStepOf(SearchState& search, std::string_view permutation) {
  const size_t mark = permutation.rfind('>');
  if (mark == std::string_view::npos) return;
  const auto step = static_cast<size_t>(kernel::ToLong(permutation.substr(mark + 1)));
  if (step < search.steps.size()) search.steps[step].ambiguous = true;
}

// Marks a permutation and those behind it that begin with the same fields, if there are any. The
// result is the index behind the last of them.
size_t MarkTwins(SearchState& search, size_t first, std::string_view fields) {
  // Twins stand side by side because the list is sorted without regard to case. Empty fields would
  // match every text, so then only `first` is taken. A lone text is passed over but not marked.
  const std::vector<std::string>& list = search.permutations;
  size_t end = first + 1;
  while (end < list.size() && !fields.empty() && kernel::StartsWithNoCase(list[end], fields)) ++end;
  for (size_t twin = first; twin < end && end > first + 1; ++twin) MarkStepOf(search, list[twin]);
  return end;
}

bool ReducesPermutations(const SLGInstance& instance) {
  const uint16_t stage = instance.search.stage;
  if (instance.options.Country().ranks_stages_itself && !AusStage::ChecksStreetTypes(stage)) {
    return false;
  }
  return instance.options.Certification && !instance.search.street_exact &&
         !instance.Settings().StreetExact.empty() && !instance.Settings().StreetTypeCheck.empty() &&
         instance.search.permutations.size() > 1;
}

void ReducePermutations(SearchState& search) {
  std::vector<std::string>& list = search.permutations;
  // Texts with "<1<" are erased even without a twin, so that the second pass, which compares the
  // first field alone, cannot pair them with "<0<" texts. After an erase the next text has moved
  // to index i, and `fields`, a view into an erased text, must not be used any more.
  for (size_t i = 0; i < list.size();) {
    const std::string_view fields = LeadingFields(list[i], 2);
    if (fields.ends_with("<1<")) {
      list.erase(list.begin() + i, list.begin() + MarkTwins(search, i, fields));
    } else {
      ++i;
    }
  }

  for (size_t i = 0; i < list.size();) {
    const size_t end = MarkTwins(search, i, LeadingFields(list[i], 1));
    if (end > i + 1) {
      list.erase(list.begin() + i, list.begin() + end);
    } else {
      ++i;
    }
  }
}

}  // namespace
}  // namespace matching

bool SLGIsCandidateEligible(const SLGInstance& instance, size_t index) {
  const matching::Step& step = instance.search.steps[index];
  if (step.street_fail) return false;

  const bool has_box = instance.request.box_types != 0;
  if (!has_box && instance.options.Country().looks_below_each_step) return true;
  // With a best score of 400 a step needs 250 to be looked below, or 100 when the request has a
  // box.
  const uint32_t window = has_box ? matching::kStepWindowWithBox : matching::kStepWindow;
  return step.score + window >= instance.search.interim.figures.score;
}

KXStatus SLGScoreStreetCandidate(SLGInstance& instance, size_t step, uint16_t lead_object) {
  return matching::LookBelowStep(instance, step, lead_object, false);
}

KXStatus SLGScoreStreetPermutations(SLGInstance& instance, uint16_t lead_object) {
  matching::SearchState& search = instance.search;
  // The index moves on before the step is looked below, so a step that ends in an error is not
  // tried again by a later call.
  while (search.first_pending_step < search.steps.size() && !search.stopped) {
    RETURN_IF_ERROR(
        matching::LookBelowStep(instance, search.first_pending_step++, lead_object, true));
  }
  return 0;
}

void SLGReduceStreetPermutations(SLGInstance& instance, bool empty_afterwards) {
  if (matching::ReducesPermutations(instance)) matching::ReducePermutations(instance.search);
  if (empty_afterwards) SLGResetStreetPermutations(instance);
}

void SLGResetStreetPermutations(SLGInstance& instance) { instance.search.permutations.clear(); }
