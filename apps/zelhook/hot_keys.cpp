#include "apps/zelhook/hot_keys.h"

namespace hook {
namespace {

constexpr std::chrono::milliseconds kGrabRetry(1000);

}  // namespace

HotKeyListener::~HotKeyListener() {
  Stop();
  desktop_->ReleaseGrabs();
}

bool HotKeyListener::Add(ReplayKeyCode key) {
  if (!desktop_->HasDisplay()) return false;
  Stop();
  const bool is_grabbed = desktop_->Grab(key);
  thread_ = std::thread(&HotKeyListener::Listen, this, table_.OwnHotKeys());
  return is_grabbed;
}

void HotKeyListener::Stop() {
  if (!thread_.joinable()) return;
  is_stopping_ = true;
  desktop_->Wake();
  thread_.join();
  is_stopping_ = false;
}

void HotKeyListener::Listen(const std::vector<ReplayKeyCode>& keys) {
  while (!is_stopping_) {
    try {
      std::optional<std::chrono::milliseconds> longest;
      for (ReplayKeyCode key : keys) {
        if (!desktop_->Grab(key)) longest = kGrabRetry;
      }
      if (const auto press = desktop_->WaitForKey(longest)) table_.ToggleFor(*desktop_, *press);
      // The keys of a replay would wait too.
      if (table_.IsReplayUnderWay()) desktop_->StopKeepingTyping();
    } catch (const std::bad_alloc&) {
      desktop_->Pause(kGrabRetry);
    }
  }
}

}  // namespace hook
