/*
 * Opens the address tree of a data map's base set, adds the additional sets that share its root,
 * and then opens the typedown index over the result. The instance takes the map first, because the
 * set names and directories are read from it, here and again by the index. The tree is built in a
 * local pointer and handed to the instance once every set is in it. An error ends the work at that
 * step and is returned.
 */
#include "engine/verification/matching/core/data/open_data.h"

#include <algorithm>

#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/error.h"

namespace {

// Gives 0 when nothing was chosen and also when the description does not mention the set, so such
// a set is still added, only without chosen parts.
uint32_t PartsChosenOf(const framework::CacheDescription* chosen, const HKHDataSet& set) {
  if (chosen == nullptr) return 0;
  for (const framework::CacheDescription::AdditionalSet& described : chosen->additional_sets) {
    if (described.name == set.name) return described.chosen_parts;
  }
  return 0;
}

}  // namespace

KXStatus OpenDataAPI(SLGInstance& instance, std::shared_ptr<const HKDataMap_t> map,
                     const framework::CacheDescription* chosen,
                     framework::CacheDescription* sizes) {
  matching::Data& data = instance.data;
  data.finders = std::make_shared<matching::Finders>();  // the old ones go before their tree
  data.map = std::move(map);

  const HKHDataSet& base = *data.map->base;
  std::unique_ptr<LL2Search> tree;
  LL2CacheInfo info;
  LL2CacheInfo* wanted_info = sizes != nullptr ? &info : nullptr;
  if (const KXStatus status =
          LL2Search::Open(base.file.c_str(), base.directory.c_str(),
                          chosen != nullptr ? &chosen->chosen_base : nullptr, &tree, wanted_info)) {
    return KXReportError(status, "SLG: Unable to open data files");
  }
  // The search framework opens no suppression sets, and must know the others by the same positions.
  HKHSetList sets = data.map->additional;
  // The partition must be stable so that the other sets keep their map order. With A, S, B, where
  // S is a suppression set, the order becomes A, B, S, and B takes the place directly after A. It
  // works on a copy of the list, so the map itself keeps its order.
  std::stable_partition(sets.begin(), sets.end(), [](const HKHDataSet* set) {
    return (set->contents & HKHDataSet::kSuppressionData) == 0;
  });
  for (const HKHDataSet* set : sets) {
    if (&HKHRootDataSet(*set) != &base) continue;
    RETURN_IF_ERROR(tree->AddSet(set->file.c_str(), set->directory.c_str(),
                                 PartsChosenOf(chosen, *set), wanted_info));
    // back() is the entry of the set added just before, so this has to follow its AddSet directly.
    if (sizes != nullptr)
      sizes->additional_sets.push_back({set->name, info.additional_sets.back()});
  }
  if (sizes != nullptr) {
    sizes->words = info.dictionary;
    sizes->postings = info.postings;
    sizes->description_levels = info.description_levels;
  }

  // Read through the local pointer, which is null after the move below. The index opening then
  // takes the tree from the instance.
  data.additional_sets = tree->AdditionalSets().size();
  data.tree = std::move(tree);
  return SLGTypedownOpen(instance);
}
