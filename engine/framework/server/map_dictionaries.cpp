#include "engine/framework/server/map_dictionaries.h"

#include "engine/datafiles/search_instance.h"
#include "engine/transport/housekeeping/data_sets.h"

namespace framework {

MapDictionaries DictionariesOf(const HKDataMap_t& map, const LL2Search& data, BKSIndexFlags flags) {
  auto file_of = [](const HKHDataSet& set) {
    return set.directory + "/" + set.file.substr(0, set.file.rfind('.')) + ".bkx";
  };
  MapDictionaries dictionaries{{{file_of(*map.base), flags}}, {0}};
  for (const LL2SetInfo& info : data.AdditionalSets()) {
    const HKHDataSet* set = HKHFindDataSet(info.name, HKHDataSet::kAdditional, map);
    if (set == nullptr || info.suppression) continue;
    dictionaries.files.push_back({file_of(*set), flags | dictionary::kRunningValues});
    dictionaries.shifts.push_back(info.typedown.shown_position - info.typedown.own_position);
  }
  return dictionaries;
}

}  // namespace framework
