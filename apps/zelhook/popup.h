// The table of windows that can be popped up, by a hot key or by name, and the request that such a
// window reads when it wakes. Entries of processes that have died are dropped wherever they matter.
#pragma once

#include <vector>

#include "apps/zelhook/shared_area.h"
#include "platform/desktop/desktop.h"

// For a punctuation key its modifiers and its place; 0 for any other key. Without a scan code the
// key's usual place is taken.
ReplayKeyCode PopupAltKeyCode(ReplayKeyCode code, uint8_t scan_code = 0);

namespace hook {

class PopupTable {
 public:
  explicit PopupTable(SharedMemory& memory) : memory_(memory) {}

  bool Define(const char* name, ReplayKeyCode hot_key, const char* layout);
  void RemoveOwn();
  void SetOwnWindow(desktop::WindowId window);
  std::vector<ReplayKeyCode> OwnHotKeys();
  size_t EntriesWithKey(ReplayKeyCode hot_key);

  std::string RequestedLayout();
  std::string RequestedCountry();
  std::string RequestedSearch();
  void ResetRequest();

  // The entry's window, or 0.
  desktop::WindowId Activate(desktop::Desktop& desktop, const char* name, uint16_t mode,
                             const char* layout, const char* search);
  // Whether the key is some entry's, whatever became of toggling its window.
  bool ToggleFor(desktop::Desktop& desktop, const desktop::KeyPress& press);
  // Whether some program is typing into another at this moment.
  bool IsReplayUnderWay();

 private:
  struct Request {
    const char* layout;
    const char* search;
    desktop::Time time = 0;
  };

  std::vector<PopupEntry> LivingEntries();
  bool PopupActivateWindow(desktop::Desktop& desktop, desktop::WindowId id, uint16_t mode,
                           const Request& request);
  void Store(const Request& request);

  SharedMemory& memory_;
};

}  // namespace hook
