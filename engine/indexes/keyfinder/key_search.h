// The search in one sub-index of the key finder, and the records that it makes of what it finds.
#pragma once

#include <string_view>
#include <vector>

#include "engine/datafiles/search_instance.h"
#include "engine/indexes/keyfinder/key_file.h"
#include "engine/indexes/shared_file.h"

struct KFSMatchBlock {
  LL2Data data;
  bool exact;
};

// One open sub-index with its matches.
struct KFSIndexEntry {
  indexes::SharedFile file = {};
  keyfinder::SubIndex index = {};
  bool suppression = false;
  uint16_t tag_value = 0;

  std::vector<KFSMatchBlock> blocks = {};
  uint32_t total = 0;  // keys that were counted, or estimated to begin with the text
  uint32_t exact = 0;
  uint32_t result_count = 0;

  void Reset() {
    blocks.clear();
    total = exact = 0;
  }
};

namespace keyfinder {

class KeySearch {
 public:
  // With `expand` an address brings along what the additional sets of `data` hold for it.
  KeySearch(LL2Search& data, bool expand) : data_(data), expand_(expand) {}

  // Adds to the entry's matches; those found before a failure stay.
  [[nodiscard]] KXStatus KFSTreeSearch(KFSIndexEntry& entry, std::string_view text);

 private:
  const LL2SetInfo* SetOf(const KFSIndexEntry& entry) const;
  LL2Data Finding(const KFSIndexEntry& entry, std::initializer_list<std::string_view> tags) const;
  KXStatus ReadPositions(const KFSIndexEntry& entry, uint32_t value);
  KXStatus AddResidents();
  KXStatus AddAddresses(KFSIndexEntry& entry, std::string_view key);
  KXStatus KFSAddMatch(KFSIndexEntry& entry, const indexes::KeyRecord& key);

  LL2Search& data_;
  const bool expand_;
  indexes::KeyTreeSearch tree_search_;
  std::vector<uint32_t> positions_, members_;  // of the key being added
};

}  // namespace keyfinder
