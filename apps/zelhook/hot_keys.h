// The thread that listens for this process's hot keys. Only one process can hold a key. It serves
// the entries of all, while the others try again every second and so take over when it ends.
#pragma once

#include <atomic>
#include <thread>

#include "apps/zelhook/popup.h"

namespace hook {

class HotKeyListener {
 public:
  HotKeyListener(PopupTable& table, std::unique_ptr<desktop::Desktop> desktop)
      : table_(table), desktop_(std::move(desktop)) {}
  ~HotKeyListener();

  // Listens for all keys that the process has in the table now, among them this new one. Says
  // whether the new one could be grabbed.
  bool Add(ReplayKeyCode key);

 private:
  void Stop();
  void Listen(const std::vector<ReplayKeyCode>& keys);

  PopupTable& table_;
  const std::unique_ptr<desktop::Desktop> desktop_;  // the thread's while that runs
  std::atomic<bool> is_stopping_ = false;
  std::thread thread_;
};

}  // namespace hook
