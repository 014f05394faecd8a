#include "engine/transport/housekeeping/client_cache.h"

#include <map>
#include <mutex>
#include <tuple>

#include "kernel/lasting.h"

namespace {

using Key = std::tuple<HKCCacheEntry::Kind, std::string, uint32_t>;

struct Cache {
  std::mutex lock;
  std::map<Key, std::weak_ptr<const HKCCacheEntry>> entries;
};
Cache& TheCache() { return kernel::OfProcess<Cache>(); }

}  // namespace

std::vector<HKCHeldEntry> HKCCacheCollect(HKCCacheEntry::Kind kind, const std::string& name) {
  std::vector<HKCHeldEntry> found;
  Cache& cache = TheCache();
  std::lock_guard guard(cache.lock);
  for (auto place = cache.entries.lower_bound({kind, name, 0}); place != cache.entries.end();
       ++place) {
    if (std::get<0>(place->first) != kind || std::get<1>(place->first) != name) break;
    if (HKCHeldEntry entry = place->second.lock()) found.push_back(std::move(entry));
  }
  return found;
}

HKCHeldEntry HKCCacheAdd(HKCHeldEntry entry) {
  Cache& cache = TheCache();
  std::lock_guard guard(cache.lock);
  std::erase_if(cache.entries, [](const auto& place) { return place.second.expired(); });
  auto& place = cache.entries[{entry->kind, entry->name, entry->id}];
  if (HKCHeldEntry first = place.lock()) return first;
  place = entry;
  return entry;
}
