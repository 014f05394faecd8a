// Which parts of a data map's files are worth holding in memory, within a budget. The choice is
// made from sizes and weights alone: nothing here opens a file.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/datafiles/search_instance.h"
#include "engine/settings/cache_weights.h"

namespace framework {

// Sizes in bytes, which whoever opens the files fills in, and beside each what was chosen of it.
struct CacheDescription {
  struct AdditionalSet {
    std::string name;  // under which its weights stand
    LL2CacheInfo::AdditionalSet sizes;
    uint32_t chosen_parts = 0;  // as LL2Search::AddSet takes them
  };
  struct Dictionary {
    std::vector<uint64_t> levels;  // each with all before it
    uint16_t chosen_levels = 0;
  };
  struct KeyFinderIndex {
    std::string name;
    uint64_t size = 0;
    uint64_t chosen_size = 0;
  };
  static constexpr size_t kDictionaryAreas = 13;

  std::vector<AdditionalSet> additional_sets;

  uint64_t words = 0, postings = 0;          // the main index
  std::vector<uint64_t> description_levels;  // each with all before it
  LL2CacheChoice chosen_base;

  std::vector<Dictionary> dictionaries;
  std::array<uint64_t, kDictionaryAreas> area_ends{};  // each area with all before it
  uint16_t chosen_areas = 0;                           // a bit for each
  bool whole_dictionary = false;                       // in place of chosen levels and areas

  std::vector<KeyFinderIndex> key_finders;
};

}  // namespace framework

// Replaces the description's choices by the parts of greatest total weight that fit the budget.
// Parts below one megabyte are never chosen. It fails only for want of memory.
[[nodiscard]] KXStatus USGSelectCachedFiles(framework::CacheDescription& description,
                                            const settings::CacheWeights& weights,
                                            int32_t megabytes, bool with_dictionaries);
