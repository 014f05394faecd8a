// The process that listens for this one's hot keys. From a press until the window has come, the
// keyboard of the whole desktop waits for the listener, so that must go on when this process hangs
// or is stopped.
//
// Only one process can hold a key. It serves the entries of all, while the others try again every
// second and so take over when it ends. A listener that is killed alone gets a successor.
#pragma once

#include <sys/types.h>

#include <condition_variable>
#include <mutex>
#include <thread>

#include "apps/zelhook/popup.h"

namespace hook {

class HotKeyListener {
 public:
  explicit HotKeyListener(PopupTable& table) : table_(table) {}
  ~HotKeyListener() { Stop(); }
  HotKeyListener(const HotKeyListener&) = delete;
  HotKeyListener& operator=(const HotKeyListener&) = delete;

  // Listens for all keys that the process has in the table now, among them this new one. Says
  // whether the new one could be grabbed.
  bool Add(ReplayKeyCode key);

 private:
  bool Start(ReplayKeyCode new_key);
  void ReplaceWhenKilled();
  void Stop();
  void Collect();

  PopupTable& table_;
  pid_t owner_ = 0;  // the process that has started the thread, and not a copy of it
  std::thread watcher_;

  // The rest is guarded by the lock once the thread runs.
  std::mutex lock_;
  std::condition_variable stops_;
  bool is_stopping_ = false;
  pid_t listener_ = -1;
  int life_line_ = -1;  // to the listener, which ends when we close it or die
};

}  // namespace hook
