// The memory that all programs of one user on one display share. Any of them may have died in the
// middle of a change, so counts and texts are bounded whenever they are read.
#pragma once

#include <pthread.h>

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <string_view>

#include "platform/desktop/keys.h"

namespace hook {

// A text of at most Size - 1 characters; a longer one is cut.
template <size_t Size>
struct SharedText {
  std::array<char, Size> bytes;

  std::string Get() const { return {bytes.begin(), std::find(bytes.begin(), bytes.end() - 1, 0)}; }
  void Set(const char* text) {
    bytes = {};
    if (text != nullptr) std::string_view(text).copy(bytes.data(), Size - 1);
  }
};

template <typename T, size_t Capacity>
struct SharedList {
  uint16_t count;
  std::array<T, Capacity> items;

  std::span<T> Used() { return {items.data(), std::min<size_t>(count, Capacity)}; }
  bool Add(const T& item) {
    if (count >= Capacity) return false;
    items[count] = item;
    ++count;
    return true;
  }
  template <typename Test>
  void RemoveIf(Test test) {
    const std::span<T> used = Used();
    count = std::remove_if(used.begin(), used.end(), test) - used.begin();
  }
};

// Process ids are used again; together with the start time they are not.
struct Process {
  uint32_t id;
  uint64_t start_time;

  static Process Own();
  bool IsAlive() const;
  bool operator==(const Process&) const = default;
};

}  // namespace hook

struct PopupEntry {
  hook::Process process;
  hook::SharedText<32> name;
  ReplayKeyCode hot_key;
  ReplayKeyCode alternative_code;  // see PopupAltKeyCode
  hook::SharedText<128> default_layout;
  uintptr_t window;
};

struct PopupSharedArea {
  hook::SharedList<PopupEntry, 64> entries;  // the oldest comes first

  hook::SharedText<128> request;  // "layout,country"
  hook::SharedText<1024> search;

  hook::Process replay_owner;  // from the begin of a replay until it has been played
  uint16_t key_delay;
  ReplayKeyCode special_key;
  uint16_t special_delay;
  hook::SharedList<ReplayKeyCode, 2048> queue;
};

namespace hook {

// The name of the area of this user and the display that DISPLAY names.
std::string SharedAreaName();

class SharedMemory {
  struct Block {
    pthread_mutex_t lock;
    PopupSharedArea area;
  };

 public:
  // The area is empty unless somebody else has it open. Without a name, or when the memory of that
  // name cannot be had or is another user's, the area is this object's alone.
  explicit SharedMemory(const std::string& name = {});
  ~SharedMemory();
  SharedMemory(const SharedMemory&) = delete;
  SharedMemory& operator=(const SharedMemory&) = delete;

  // The only way to the area. Every program waits while one exists, so nothing slow is done then.
  class Locked {
   public:
    explicit Locked(SharedMemory& memory);
    ~Locked() { pthread_mutex_unlock(&block_.lock); }
    Locked(const Locked&) = delete;
    Locked& operator=(const Locked&) = delete;
    PopupSharedArea* operator->() const { return &block_.area; }

   private:
    Block& block_;
  };
  Locked Lock() { return Locked(*this); }

 private:
  Block* Map(const std::string& name);

  int file_ = -1;
  Block* block_;
};

}  // namespace hook
