/*
 * Keeps counted objects in slots, each a map from key to entry behind one lock. A request finds
 * its slot, locks it and goes to Acquire or Release, which run the slot's constructor or
 * destructor under that lock and keep the counts of holders and users in step. Since those
 * functions may send requests to the same slot, each entry also counts its running calls, which
 * keeps it in the map meanwhile.
 */
#include "kernel/shared_registry.h"

#include <array>
#include <unordered_map>

#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/program/system_info.h"
#include "kernel/thread.h"

namespace {

constexpr KXStatus kKeyNotFound = -3452;

constexpr size_t kSlots = 128;

// Keys stay known when their object is gone, but some are made anew for every object: beyond this
// number the forgotten ones go.
constexpr size_t kKeysKept = 64;

struct Entry {
  void* object = nullptr;
  uint32_t holders = 0;
  // During a first acquire the object is null and there are no holders yet, so this count alone
  // stops a nested request from erasing the entry.
  uint32_t calls = 0;  // of its constructor or destructor, running now

  bool Idle() const { return object == nullptr && holders == 0 && calls == 0; }
};

struct Slot {
  KXLock lock;
  // Entries keep their address while others come and go: a constructor may use the same slot.
  std::unordered_map<std::string, Entry> entries;
  uint32_t users = 0;  // holders and running calls of all entries
  decltype(SHRAcquire::constructor) constructor = nullptr;
  decltype(SHRAcquire::destructor) destructor = nullptr;
};

Slot* FindSlot(uint16_t number) {
  auto& slots = kernel::OfProcess<std::array<Slot, kSlots>>();
  return number < kSlots ? &slots[number] : nullptr;
}

Entry* FindEntry(Slot& slot, const std::string& key, bool must_exist) {
  auto place = slot.entries.find(key);
  if (place != slot.entries.end()) return &place->second;
  if (must_exist) return nullptr;
  // Only idle entries go. If all are in use, the map grows beyond 64.
  if (slot.entries.size() >= kKeysKept) {
    std::erase_if(slot.entries, [](const auto& entry) { return entry.second.Idle(); });
  }
  KXAllocating what("SHR: Can't (re)allocate key space");
  return &slot.entries[key];
}

KXStatus Acquire(Slot& slot, SHRAcquire& request) {
  Entry* entry = FindEntry(slot, request.key, request.mustExist);
  if (entry == nullptr) return KXReportError(kKeyNotFound, request.key.c_str());
  // A running call counts as a user, so a request nested in the first constructor does not replace
  // the functions.
  if (slot.users == 0) {
    slot.constructor = request.constructor;
    slot.destructor = request.destructor;
  }
  if (slot.constructor == nullptr) return KXReportError(kKeyNotFound, request.key.c_str());
  ++slot.users;
  ++entry->calls;
  const KXStatus status =
      kernel::AtDoor([&] { return slot.constructor(&entry->object, entry->holders, request); });
  --entry->calls;
  // A failed first acquire leaves the key known but without an object, so the next one is called
  // with count 0 again. With other holders, their object stays.
  if (status != 0) {
    --slot.users;
    if (entry->holders == 0) entry->object = nullptr;
    request.object = nullptr;
    return status;
  }
  ++entry->holders;
  if (request.object == nullptr) request.object = entry->object;
  return 0;
}

void Release(Slot& slot, const SHRRelease& request) {
  auto place = slot.entries.find(request.key);
  // A release without a holder changes nothing, and SHRRequest still returns 0.
  if (place == slot.entries.end() || place->second.holders == 0) return;
  // The destructor may add keys and rehash the map. That invalidates the iterator but not this
  // reference.
  Entry& entry = place->second;
  --entry.holders;
  ++entry.calls;
  if (slot.destructor != nullptr) {
    slot.destructor(&entry.object, request.object, entry.holders);
  }
  --entry.calls;
  --slot.users;
  if (entry.holders == 0) entry.object = nullptr;
}

}  // namespace

KXStatus SHRRequest(SHRAcquire& request) {
  request.object = nullptr;
  Slot* slot = FindSlot(request.slot);
  if (slot == nullptr) return KXReportError(kNotPossible, "SHR: No such slot");
  std::lock_guard guard(slot->lock);
  return kernel::AtDoor([&] { return Acquire(*slot, request); });
}

KXStatus SHRRequest(SHRRelease& request) {
  Slot* slot = FindSlot(request.slot);
  if (slot == nullptr) return KXReportError(kNotPossible, "SHR: No such slot");
  std::lock_guard guard(slot->lock);
  Release(*slot, request);
  return 0;
}
