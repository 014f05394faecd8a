/*
 * Empties and copies what the suppression sets have found, so that results of one search do not
 * reach the next.
 */
#include "engine/verification/matching/core/types/suppression.h"

void SLGSuppResetResult(SLGSuppressionResult& result) {
  static_cast<matching::SuppressionVerdict&>(result) = {};
  SLGMatchClear(result.match);
  result.forwarding = {};
  result.visited.Clear();
}

void SLGSuppCopyResult(SLGSuppressionResult& target, const SLGSuppressionResult& source) {
  // Only the verdict part is assigned here; the target keeps its own set and visited positions.
  static_cast<matching::SuppressionVerdict&>(target) = source;
  SLGMatchClear(target.match);
  target.match.data = source.match.data;
  target.forwarding = {};
}

void matching::SuppressionState::Reset() {
  // The results are emptied in place, so both vectors stay parallel to the sets.
  for (SLGSuppressionResult& result : current) SLGSuppResetResult(result);
  for (SLGSuppressionResult& result : redirected) SLGSuppResetResult(result);
  listed.clear();
  redirecting = foreign = false;
  priority = 0;
  forwarding_address.Clear();
  forwarding_member.clear();
}
