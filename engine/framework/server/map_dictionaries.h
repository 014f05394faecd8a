// The dictionary files that serve a data map, for the engines that search by names.
#pragma once

#include <string>
#include <vector>

#include "engine/indexes/dictionary/dictionary.h"

class LL2Search;
struct HKDataMap_t;
struct HKHDataSet;

namespace framework {

// One that was made from other addresses than the set would lead to wrong ones, and is refused. The
// extension is "bkx" or "bkb".
[[nodiscard]] KXStatus FindDictionary(const HKHDataSet& set, const char* extension,
                                      std::string& file);

struct MapDictionaries {
  std::vector<BKSIndexDescriptor> files;  // the base set's first; suppression sets have none
  std::vector<uint32_t> shifts;           // from each file's positions to those of the open data
};

[[nodiscard]] KXStatus DictionariesOf(const HKDataMap_t& map, const LL2Search& data,
                                      BKSIndexFlags flags, MapDictionaries& dictionaries);

}  // namespace framework
