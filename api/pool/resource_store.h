// A pool: it owns resources, files them in groups by signature, and lends them out. For a request
// it reuses an idle resource of that signature; without one, its strategy decides between making a
// new one and taking over an idle one of another signature:
//
//   strategy            first                             when nothing can be taken over
//   kCreate             create; at the maximum take over  the pool is full
//   kTakeOverFirst      take over                         create while two or more places are free
//   kTakeOverOnly       take over                         the pool is full
//   kAdaptive           as kTakeOverFirst, until heavier work raises the level; then as kCreate
//
// An empty pool always creates. The store never opens or prepares a resource: the borrower does,
// without the lock.
#pragma once

#include <algorithm>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "api/messages.h"
#include "api/pool/log_tags.h"
#include "api/pool/resource.h"
#include "api/pool/ticks.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace api {

// By the numbers of the setting ConnectionStrategy.
enum class Strategy : uint16_t { kCreate, kTakeOverFirst, kTakeOverOnly, kAdaptive };

// What the adaptive strategy has seen; it never falls.
enum class AdaptiveLevel : uint16_t {
  kUnused = 0,
  kInteractive = 1,
  kStateless = 3,  // states are restored: idle resources stay for hours
  kBatch = 4,      // they stay for ever
};

enum class GrabMode {
  kNormal,
  kReuseOnly,
  kCreateOnly,    // but never into the last place
  kPreferCreate,  // the last place is given as by kNormal
};

struct StoreSettings {
  bool shared = false;  // a resource may have several borrowers at once
  Strategy strategy = Strategy::kCreate;
  uint32_t maximum = 0;            // 0: no limit
  uint32_t linger = 0;             // of new resources
  bool linger_configured = false;  // the adaptive strategy leaves it alone
  uint32_t expiry_interval = 0;    // between the expiries that releases set off
};

}  // namespace api

template <typename Resource>
struct CResourceGroup {
  bool IsEmpty() const { return free.empty() && engaged.empty(); }

  // Resources move between lists without an allocation, so that one always finds its way back.
  using List = std::list<std::unique_ptr<Resource>>;

  List free;  // the longest idle first
  List engaged;
};

template <typename Resource>
class CResourceStore {
 public:
  using Signature = typename Resource::Signature;
  using Group = CResourceGroup<Resource>;
  using Groups = std::map<Signature, Group>;
  using Filter = std::function<bool(const Resource&)>;  // none accepts all

  // Every operation asks for one as proof that the store is locked. What is freed meanwhile is
  // destroyed after the unlocking, because closing a connection takes its time.
  class Lock {
   public:
    explicit Lock(CResourceStore& store) : guard_(store.mutex_) {}
    std::unique_lock<std::mutex>& Guard() { return guard_; }

   private:
    friend CResourceStore;
    typename Group::List freed_;
    std::unique_lock<std::mutex> guard_;
  };

  struct Loan {
    Resource* resource = nullptr;
    bool matched = true;  // false: it was taken over, and is to be prepared anew and refiled
  };

  explicit CResourceStore(const api::StoreSettings& settings)
      : settings_(settings),
        level_(settings.strategy == api::Strategy::kAdaptive ? api::AdaptiveLevel::kInteractive
                                                             : api::AdaptiveLevel::kUnused) {}

  // 0 without a resource when the mode or the maximum allows none; kPoolFull, unreported, when the
  // strategy allows none.
  [[nodiscard]] KXStatus Grab(Lock&, const Signature& signature, api::GrabMode mode, Loan* loan,
                              const Filter& filter = {});
  void Release(Lock& lock, Resource& resource);
  // Moves a lent resource to another group.
  void Refile(Lock&, Resource& resource, const Signature& signature);

  // Frees idle resources whose linger is over and says how many. In the group of `stop_at` it goes
  // no further than to that one.
  uint32_t Expire(Lock& lock, bool force, const void* stop_at = nullptr);
  // Whether one that is not forced would do anything.
  bool IsExpiryDue(Lock&) const {
    return api::Elapsed(last_expiry_, api::Now(), settings_.expiry_interval);
  }
  // Frees idle resources, the longest idle first, while there are more than suggested.
  void MinimiseConnections(Lock& lock, uint32_t suggested);

  uint32_t Count(Lock&) const { return count_; }
  const Groups& AllGroups(Lock&) const { return groups_; }
  api::AdaptiveLevel Level(Lock&) const { return level_; }
  void RaiseLevel(Lock&, api::AdaptiveLevel level) {
    if (level_ != api::AdaptiveLevel::kUnused) level_ = std::max(level_, level);
  }
  // Whether the adaptive strategy has turned to keeping a resource for every need.
  bool IsEscalated(Lock&) const { return Escalated(); }

  void Dump(Lock&) const;

 protected:
  // Frees the idle resources that are chosen.
  void FreeIdle(Lock& lock, const Filter& chosen);

 private:
  using List = typename Group::List;

  bool Escalated() const { return level_ > api::AdaptiveLevel::kInteractive; }
  bool HasRoomFor(uint32_t more) const {
    return settings_.maximum == 0 || count_ + more <= settings_.maximum;
  }
  bool TakesOverFirst() const;
  Resource* Share(Group& group, const Filter& filter);
  Resource* Engage(Group& group, const Filter& filter);
  Resource* Create(const Signature& signature);
  void Free(Lock& lock, List& list, const Resource& resource);
  void DropEmptyGroups() {
    std::erase_if(groups_, [](const auto& entry) { return entry.second.IsEmpty(); });
  }
  static void Move(List& from, List& to, const Resource& resource) {
    to.splice(to.end(), from, std::ranges::find(from, &resource, &std::unique_ptr<Resource>::get));
  }

  const api::StoreSettings settings_;
  std::mutex mutex_;  // guards all below, and every resource that is idle
  api::AdaptiveLevel level_;
  uint32_t count_ = 0;  // of the resources, idle and lent
  uint32_t last_expiry_ = api::Now();
  Groups groups_;
};

template <typename Resource>
KXStatus CResourceStore<Resource>::Grab(Lock&, const Signature& signature, api::GrabMode mode,
                                        Loan* loan, const Filter& filter) {
  using api::GrabMode;
  *loan = {};
  const auto lend = [&](Resource* resource) {
    if (resource != nullptr) ++resource->borrowers_;
    loan->resource = resource;
    return 0;
  };
  const bool one_place_left = count_ + 1 == settings_.maximum;
  if (one_place_left && mode == GrabMode::kCreateOnly) return api::kPoolFull;
  if (one_place_left && mode == GrabMode::kPreferCreate) mode = GrabMode::kNormal;
  if (mode == GrabMode::kCreateOnly || mode == GrabMode::kPreferCreate) {
    return lend(Create(signature));
  }

  const auto own = groups_.find(signature);
  if (own != groups_.end()) {
    if (Resource* shared = Share(own->second, filter)) return lend(shared);
    if (Resource* idle = Engage(own->second, filter)) return lend(idle);
  }
  if (mode == GrabMode::kReuseOnly) return 0;

  if (TakesOverFirst()) {
    for (auto other = groups_.begin(); other != groups_.end(); ++other) {
      if (Resource* idle = other == own ? nullptr : Engage(other->second, filter)) {
        loan->matched = false;
        return lend(idle);
      }
    }
    if (settings_.strategy == api::Strategy::kTakeOverOnly || !HasRoomFor(2)) return api::kPoolFull;
  }
  return lend(Create(signature));
}

template <typename Resource>
bool CResourceStore<Resource>::TakesOverFirst() const {
  if (count_ == 0) return false;
  const bool creates_first = Escalated() || settings_.strategy == api::Strategy::kCreate;
  return !creates_first || !HasRoomFor(1);
}

template <typename Resource>
Resource* CResourceStore<Resource>::Share(Group& group, const Filter& filter) {
  if (!settings_.shared) return nullptr;
  for (const auto& resource : group.engaged) {
    if (resource->valid && (!filter || filter(*resource))) return resource.get();
  }
  return nullptr;
}

// Without a filter one of the ten that came back last is drawn: they share the work, and any others
// stay idle until they expire.
template <typename Resource>
Resource* CResourceStore<Resource>::Engage(Group& group, const Filter& filter) {
  constexpr size_t kRecent = 10;
  List& idle = group.free;
  if (idle.empty()) return nullptr;
  auto chosen = std::prev(idle.end());
  if (filter) {
    chosen = std::ranges::find_if(idle, [&](const auto& resource) { return filter(*resource); });
    if (chosen == idle.end()) return nullptr;
  } else if (idle.size() > 1) {
    std::advance(chosen,
                 -static_cast<ptrdiff_t>(api::RandomNumber() % std::min(idle.size(), kRecent)));
  }
  Resource* resource = chosen->get();
  Move(idle, group.engaged, *resource);
  return resource;
}

template <typename Resource>
Resource* CResourceStore<Resource>::Create(const Signature& signature) {
  constexpr uint32_t kFourHours = 14400000;
  if (!HasRoomFor(1)) return nullptr;
  auto resource = std::make_unique<Resource>();
  resource->linger = settings_.linger;
  if (Escalated() && !settings_.linger_configured) {
    resource->linger = level_ == api::AdaptiveLevel::kBatch ? api::kLingerForEver : kFourHours;
  }

  KXAllocating what("Unable to allocate resource group");
  auto& [key, group] = *groups_.try_emplace(signature).first;
  resource->signature_ = &key;
  Resource* created = group.engaged.emplace_back(std::move(resource)).get();
  ++count_;
  created->LogCreation();
  return created;
}

template <typename Resource>
void CResourceStore<Resource>::Release(Lock& lock, Resource& resource) {
  if (--resource.borrowers_ == 0) {
    const auto entry = groups_.find(*resource.signature_);
    Group& group = entry->second;
    resource.idle_since = api::Now();
    if (resource.valid && resource.linger != 0) {
      Move(group.engaged, group.free, resource);
    } else {
      Free(lock, group.engaged, resource);
      if (group.IsEmpty()) groups_.erase(entry);
    }
  }
  Expire(lock, false);
}

template <typename Resource>
void CResourceStore<Resource>::Refile(Lock&, Resource& resource, const Signature& signature) {
  KXAllocating what("Unable to allocate resource group");
  const auto from = groups_.find(*resource.signature_);
  const auto to = groups_.try_emplace(signature).first;
  if (from == to) return;
  Move(from->second.engaged, to->second.engaged, resource);
  resource.signature_ = &to->first;
  if (from->second.IsEmpty()) groups_.erase(from);
}

template <typename Resource>
void CResourceStore<Resource>::Free(Lock& lock, List& list, const Resource& resource) {
  if (KXComponentLogLevel(KXUPIRESOURCES, api::kLogDumps)) {
    KXComponentLog(api::kResourceTag, "Freeing resource", resource.signature_->Text().c_str());
  }
  Move(list, lock.freed_, resource);
  lock.freed_.back()->signature_ = nullptr;
  --count_;
}

template <typename Resource>
void CResourceStore<Resource>::FreeIdle(Lock& lock, const Filter& chosen) {
  for (auto& [signature, group] : groups_) {
    for (auto next = group.free.begin(); next != group.free.end();) {
      const Resource& resource = **next++;
      if (chosen(resource)) Free(lock, group.free, resource);
    }
  }
  DropEmptyGroups();
}

template <typename Resource>
uint32_t CResourceStore<Resource>::Expire(Lock& lock, bool force, const void* stop_at) {
  const uint32_t now = api::Now();
  if (!force && !IsExpiryDue(lock)) return 0;
  const uint32_t before = count_;
  for (auto& [signature, group] : groups_) {
    for (auto next = group.free.begin(); next != group.free.end();) {
      const Resource& resource = **next++;
      const bool expires = resource.linger != api::kLingerForEver;
      if (expires && !api::Elapsed(resource.idle_since, now, resource.linger)) break;
      if (expires && (!resource.persistent || Escalated())) Free(lock, group.free, resource);
      if (&resource == stop_at) break;
    }
  }
  DropEmptyGroups();
  last_expiry_ = now;
  return before - count_;
}

template <typename Resource>
void CResourceStore<Resource>::MinimiseConnections(Lock& lock, uint32_t suggested) {
  if (Escalated() || suggested >= count_) return;
  const uint32_t before = count_, now = api::Now();
  std::vector<const Resource*> idle;
  for (const auto& [signature, group] : groups_) {
    for (const auto& resource : group.free) {
      if (!resource->persistent) idle.push_back(resource.get());
    }
  }
  std::ranges::stable_sort(idle, std::greater<>(),
                           [&](const Resource* resource) { return now - resource->idle_since; });
  for (const Resource* resource : idle) {
    if (count_ > suggested) Free(lock, groups_.at(*resource->signature_).free, *resource);
  }
  DropEmptyGroups();

  if (AppTraceLevel() <= 1) return;
  KXLogWrite(
      kernel::Format("Minimise connections - Suggested : %u, Before Count : %u, After Count : %u\n",
                     suggested, before, count_)
          .c_str());
}

template <typename Resource>
void CResourceStore<Resource>::Dump(Lock&) const {
  for (const auto& [signature, group] : groups_) {
    KXComponentLog(api::kResourceTag, signature.Text().c_str());
    if (group.IsEmpty()) KXComponentLog(api::kResourceTag, "  --  < Empty Resource Group >  --  ");
    for (size_t i = 0; i < group.free.size() + group.engaged.size(); ++i) {
      const char* state = i < group.free.size() ? "FREE" : "BUSY";
      KXComponentLog(api::kResourceTag, kernel::Format(" -BANK %5zu %5s", i, state).c_str());
    }
  }
}
