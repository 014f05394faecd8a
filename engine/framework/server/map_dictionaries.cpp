#include "engine/framework/server/map_dictionaries.h"

#include "engine/datafiles/search_instance.h"
#include "engine/transport/housekeeping/data_sets.h"

namespace framework {

std::string DictionaryFileOf(const HKHDataSet& set, const char* extension) {
  return set.directory + "/" + set.file.substr(0, set.file.rfind('.')) + extension;
}

MapDictionaries DictionariesOf(const HKDataMap_t& map, const LL2Search& data, BKSIndexFlags flags) {
  MapDictionaries dictionaries{{{DictionaryFileOf(*map.base, ".bkx"), flags}}, {0}};
  for (const LL2SetInfo& info : data.AdditionalSets()) {
    const HKHDataSet* set = HKHFindDataSet(info.name, HKHDataSet::kAdditional, map);
    if (set == nullptr || info.suppression) continue;
    dictionaries.files.push_back(
        {DictionaryFileOf(*set, ".bkx"), flags | dictionary::kRunningValues});
    dictionaries.shifts.push_back(info.typedown.shown_position - info.typedown.own_position);
  }
  return dictionaries;
}

}  // namespace framework
