/*
 * Ranks data sets by the request's precedence list, finds them by name in the map, and finds them
 * by position in the tree. The name look-up copes with an instance that has no map, but the
 * look-up by position needs a tree to be open.
 */
#include "engine/verification/matching/core/data/precedence.h"

#include "engine/datafiles/search_instance.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/text.h"

int16_t SLGPrecedenceDistance(const SLGInstance& instance, std::string_view a, std::string_view b) {
  const auto& order = instance.request.precedence;
  const auto place_of = [&](std::string_view code) {
    for (size_t i = 0; i < order.size(); ++i) {
      if (kernel::EqualNoCase(order[i].data_set, code)) return static_cast<int>(i);
    }
    // With two listed sets the places are 0 and 1 and an unlisted code gets 3. Two unlisted codes
    // therefore differ by 0, and a listed one is ahead of them by at least 2.
    return static_cast<int>(order.size()) + 1;
  };
  return static_cast<int16_t>(place_of(b) - place_of(a));
}

bool SLGIsDataSetAvailable(const SLGInstance& instance, std::string_view name) {
  const HKDataMap_t* map = instance.data.map.get();
  return map != nullptr && HKHFindDataSet(name, HKHDataSet::kAdditional, *map) != nullptr;
}

const LL2SetInfo* matching::AdditionalSetAt(const SLGInstance& instance, uint32_t position) {
  for (const LL2SetInfo& set : instance.data.tree->AdditionalSets()) {
    // Both ends belong to the set.
    if (position >= set.first_position && position <= set.last_position) return &set;
  }
  return nullptr;
}
