/*
 * Finds the dictionary file of the base set, then those of the additional sets that the map knows
 * and that do not suppress, each with the shift that turns its positions into those of the open
 * data. Files and shifts are parallel lists and must grow together.
 */
#include "engine/framework/server/map_dictionaries.h"

#include "engine/datafiles/search_instance.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/transport/housekeeping/descriptor.h"
#include "kernel/error.h"

namespace framework {

KXStatus FindDictionary(const HKHDataSet& set, const char* extension, std::string& file) {
  // A set is configured with or without the extension of its data file.
  const std::string name = set.file.substr(0, set.file.rfind('.'));
  // Written before the check, so the caller's path is replaced even when the check fails.
  file = set.directory + "/" + name + "." + extension;
  return HKSCheckFile(name + ":" + extension, set);
}

KXStatus DictionariesOf(const HKDataMap_t& map, const LL2Search& data, BKSIndexFlags flags,
                        MapDictionaries& dictionaries) {
  dictionaries = {{{"", flags}}, {0}};
  RETURN_IF_ERROR(FindDictionary(*map.base, "bkx", dictionaries.files[0].file_name));
  for (const LL2SetInfo& info : data.AdditionalSets()) {
    const HKHDataSet* set = HKHFindDataSet(info.name, HKHDataSet::kAdditional, map);
    if (set == nullptr || info.suppression) continue;
    dictionaries.files.push_back({"", flags | dictionary::kRunningValues});
    RETURN_IF_ERROR(FindDictionary(*set, "bkx", dictionaries.files.back().file_name));
    // A set shown from 5000 whose own positions start at 200 gets 4800, so its 210 is 5010 in the
    // open data.
    dictionaries.shifts.push_back(info.typedown.shown_position - info.typedown.own_position);
  }
  return 0;
}

}  // namespace framework
