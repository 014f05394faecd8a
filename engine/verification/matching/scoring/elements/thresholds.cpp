/*
 * Looks up the score that an element must reach to count as close or exact. CloseThreshold and
 * ExactThreshold pick their table from the current set, and ThresholdIn searches it for the whole
 * element unless the hamlet rule applies. SLGSelectStageWeights sets the index of that set, so it
 * must run before the lookups it is meant for.
 */
#include "engine/verification/matching/scoring/elements/thresholds.h"

#include <algorithm>

#include "engine/verification/matching/core/types/instance.h"

namespace matching {
namespace {

// A French hamlet must be all but exact, whatever the settings say.
constexpr DDFElementCode kFrenchHamlet = {datafiles::kPlace, 3, 1};
constexpr uint16_t kFrenchHamletThreshold = 90;

uint16_t ThresholdIn(const settings::ScoreThresholds::Table& table, const SLGInstance& instance,
                     const DDFElementCode& element) {
  if (instance.options.Country().has_hamlets && SameElement(element, kFrenchHamlet)) {
    return kFrenchHamletThreshold;
  }
  return SLGLookupWeight(table, WholeElement(element));
}

}  // namespace

uint16_t CloseThreshold(const SLGInstance& instance, const DDFElementCode& element) {
  return ThresholdIn(instance.Thresholds().close, instance, element);
}

uint16_t ExactThreshold(const SLGInstance& instance, const DDFElementCode& element) {
  return ThresholdIn(instance.Thresholds().exact, instance, element);
}

}  // namespace matching

void SLGSelectStageWeights(SLGInstance& instance, uint16_t set) {
  const size_t last = instance.Settings().thresholdSets.size() - 1;
  instance.search.threshold_set = static_cast<uint16_t>(std::min<size_t>(set, last));
}

uint16_t SLGLookupWeight(const settings::ScoreThresholds::Table& table,
                         const DDFElementCode& code) {
  // An object without entries yields 0, which a score of 0 already reaches.
  if (code.object >= table.size() || table[code.object].empty()) return 0;
  for (const settings::ScoreThresholds::Entry& entry : table[code.object]) {
    if (entry.level == code.level && entry.tag == code.tag && entry.item == code.item) {
      return entry.threshold;
    }
  }
  // The first entry serves as the object's default, so its place in the list matters.
  return table[code.object].front().threshold;
}
