// What the housekeeping clients of this process were given, so that all of them share one copy and
// a server need not send again what one of them still holds. Only housekeeping clients use it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/transport/housekeeping/housekeeping_client.h"

struct HKCCacheEntry {
  enum class Kind : uint16_t { kDataSetSettings = 1, kDataDetails = 2, kServerConfig = 3 };

  Kind kind = Kind::kDataSetSettings;
  std::string name = {};  // of the base set whose settings these are, otherwise empty
  uint32_t id = 0;        // by which the server tells this content from others
  KXIni settings = {};    // of a base set or of the server
  HKCDataDetails details;
};
// An entry stays in the cache as long as somebody holds it.
using HKCHeldEntry = std::shared_ptr<const HKCCacheEntry>;

// All entries of a kind and a name, which are compared exactly.
std::vector<HKCHeldEntry> HKCCacheCollect(HKCCacheEntry::Kind kind, const std::string& name);

// The entry that all clients share from now on: this one or an equal one that came first.
HKCHeldEntry HKCCacheAdd(HKCHeldEntry entry);
