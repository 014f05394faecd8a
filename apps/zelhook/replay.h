// Collects key codes in the shared queue and types them into another program. Nothing is ever typed
// into a window of any program but the one that was chosen.
#pragma once

#include "apps/zelhook/shared_area.h"
#include "platform/desktop/desktop.h"

namespace hook {

class Replay {
 public:
  Replay(SharedMemory& memory, desktop::Desktop& desktop) : memory_(memory), desktop_(desktop) {}

  // Waits a little for another process's replay; false when that goes on.
  bool Begin(uint16_t key_delay, ReplayKeyCode special_key, uint16_t special_delay);
  bool Queue(ReplayKeyCode code);
  bool QueueWait(uint16_t time);
  // See KXReplayTarget. Begin forgets it.
  void SetTarget(desktop::WindowId target, bool follows_keys);
  void End();

 private:
  struct Batch {
    uint16_t key_delay = 0;
    ReplayKeyCode special_key = 0;
    uint16_t special_delay = 0;
    std::vector<ReplayKeyCode> entries = {};
  };

  bool TakeQueue();
  Batch Queued();
  void Deliver(const Batch& batch);
  std::optional<desktop::Window> GetForm();
  bool IsDialogOf(const desktop::Window& target, desktop::WindowId id);
  desktop::WindowId AwaitFocus(const desktop::Window& target);
  void ReplayPlayQueue(const Batch& batch, const desktop::Window& target);
  desktop::Sent ReplaySendKey(desktop::WindowId receiver, ReplayKeyCode entry,
                              std::chrono::milliseconds delay);

  SharedMemory& memory_;
  desktop::Desktop& desktop_;
  const Process own_ = Process::Own();
  // The layout that the caller's key codes were made for. The target may have another.
  desktop::Layout callers_layout_;
  desktop::WindowId chosen_target_ = 0;  // none: the foremost window
  bool follows_keys_ = true;
};

}  // namespace hook
