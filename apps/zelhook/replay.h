// Collects key codes in the shared queue and types them into another program. Nothing is ever typed
// into a window of any program but the one that was chosen.
#pragma once

#include "apps/zelhook/shared_area.h"
#include "platform/desktop/desktop.h"

namespace hook {

class Replay {
 public:
  // Once a stop is requested, no key is typed any more.
  Replay(SharedMemory& memory, desktop::Desktop& desktop, std::stop_token stop = {})
      : memory_(memory), desktop_(desktop), stop_(std::move(stop)) {}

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
  bool MayFollowTo(desktop::WindowId id, const desktop::Window& target);
  desktop::WindowId AwaitFocus(const desktop::Window& target);
  bool KnowsItsField(const desktop::Window& target);
  void ReplayPlayQueue(const Batch& batch, const desktop::Window& target);
  char32_t CharacterOf(ReplayKeyCode entry) const;
  desktop::Sent ReplaySendKey(desktop::WindowId receiver, ReplayKeyCode entry);

  SharedMemory& memory_;
  desktop::Desktop& desktop_;
  const std::stop_token stop_;
  const Process own_ = Process::Own();
  // The layout that the caller's key codes were made for. The target may have another.
  desktop::Layout callers_layout_;
  desktop::WindowId chosen_target_ = 0;  // none: the foremost window
  // Where the next key may go besides the target. Keys open windows of its program, or go to one,
  // but in the middle of a text it is the person who goes to a window that was there before.
  enum class Follows { kNothing, kItsProgram, kItsNewWindows };
  Follows follows_ = Follows::kNothing;
  std::vector<desktop::WindowId> in_view_before_ = {};
};

}  // namespace hook
