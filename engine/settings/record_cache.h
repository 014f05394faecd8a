// The records of one type that the process shares, by what they were read from. An entry goes when
// its last user lets go.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <utility>

#include "kernel/lasting.h"

namespace settings {

template <typename Record>
class RecordCache {
 public:
  // Never destroyed: threads may go on searching while the process ends.
  static RecordCache& Get() { return kernel::OfProcess<RecordCache>(); }

  std::shared_ptr<const Record> Find(const std::string& key) {
    std::lock_guard guard(lock_);
    auto place = records_.find(key);
    return place != records_.end() ? place->second.lock() : nullptr;
  }

  // A record that only the caller knows until it is shared.
  std::shared_ptr<Record> New(const std::string& key) {
    auto entry = std::make_shared<Entry>(key, *this);
    return {entry, &entry->record};
  }

  // The record for everybody: that of another thread when it came first.
  std::shared_ptr<const Record> Share(const std::string& key,
                                      const std::shared_ptr<Record>& record) {
    std::lock_guard guard(lock_);
    std::weak_ptr<const Record>& place = records_[key];
    if (auto first = place.lock()) return first;
    place = record;
    return record;
  }

 private:
  struct Entry {
    Entry(std::string key_, RecordCache& cache_) : key(std::move(key_)), cache(cache_) {}
    Entry(const Entry&) = delete;
    Entry& operator=(const Entry&) = delete;
    ~Entry() { cache.Forget(key); }

    const std::string key;
    RecordCache& cache;
    Record record;
  };

  void Forget(const std::string& key) {
    std::lock_guard guard(lock_);
    auto place = records_.find(key);
    if (place != records_.end() && place->second.expired()) records_.erase(place);
  }

  std::mutex lock_;
  std::unordered_map<std::string, std::weak_ptr<const Record>> records_;
};

}  // namespace settings
