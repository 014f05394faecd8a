// The dictionary files that serve a data map, for the engines that search by names.
#pragma once

#include <string>
#include <vector>

#include "engine/indexes/dictionary/dictionary.h"

class LL2Search;
struct HKDataMap_t;
struct HKHDataSet;

namespace framework {

// A set is configured with or without the extension of its data file.
std::string DictionaryFileOf(const HKHDataSet& set, const char* extension);

struct MapDictionaries {
  std::vector<BKSIndexDescriptor> files;  // the base set's first; suppression sets have none
  std::vector<uint32_t> shifts;           // from each file's positions to those of the open data
};

MapDictionaries DictionariesOf(const HKDataMap_t& map, const LL2Search& data, BKSIndexFlags flags);

}  // namespace framework
