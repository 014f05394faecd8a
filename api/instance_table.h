// Turns handles into instances. A handle is the number of its slot, from 1; the first free slot is
// taken. Closing only empties the slot: an instance lives as long as any call still holds it.
#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <vector>

#include "api/instance/api_instance.h"

class UPIInstanceTable {
 public:
  struct Entry {
    explicit Entry(CResourceManager& manager) : instance(manager) {}

    CApiInstance instance;
    std::atomic<bool> busy = false;  // a call has it for itself
  };
  // The last one to go destroys the instance, with no lock held.
  using Held = std::shared_ptr<Entry>;

  // 0: no limit.
  void SetMaximum(uint32_t maximum);

  [[nodiscard]] KXStatus Add(CResourceManager& manager, uint32_t flags, std::string_view file,
                             std::string_view section, int32_t* handle);
  // Its search is cancelled.
  [[nodiscard]] KXStatus Remove(CResourceManager& manager, int32_t handle);
  // Returns when no instance exists any more. Nothing may be added meanwhile.
  void RemoveAll();
  uint32_t OpenCount();

  [[nodiscard]] KXStatus Find(int32_t handle, Held* held);

 private:
  Held NewEntry(CResourceManager& manager);
  Held* Slot(int32_t handle);  // null unless it holds an instance

  std::mutex lock_;
  std::condition_variable destroyed_;
  std::vector<Held> slots_;
  uint32_t maximum_ = 0;
  uint32_t open_ = 0;   // in slots
  uint32_t alive_ = 0;  // also those being opened, and closed ones that calls still hold
};
