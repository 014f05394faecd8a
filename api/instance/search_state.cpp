#include "api/instance/search_state.h"

#include "api/pool/ticks.h"

namespace api {
namespace {

constexpr uint32_t kStopFlags = KX_STATE_CANCELLED | KX_STATE_TIMED_OUT;

}  // namespace

uint32_t XSearchState::AllFlags() const {
  uint32_t all = flags;
  if (phase == Phase::kNoSearch) all |= KX_STATE_NO_SEARCH;
  if (phase == Phase::kSearching) all |= KX_STATE_SEARCHING;
  if (!moniker.empty()) all |= KX_STATE_HAS_MONIKER;
  return all;
}

XSearchState SearchState::Copy() const {
  std::lock_guard guard(lock_);
  return state_;
}

SearchState::Phase SearchState::CurrentPhase() const {
  std::lock_guard guard(lock_);
  return state_.phase;
}

void SearchState::Begin(uint32_t timeout) {
  std::lock_guard guard(lock_);
  state_.phase = Phase::kSearching;
  state_.result = 0;
  state_.flags &= KX_STATE_REFINING;
  state_.verify_level = KX_VERIFY_NONE;
  start_tick_ = Now();
  timeout_ = timeout;
}

void SearchState::Finish(XSearchState outcome) {
  std::lock_guard guard(lock_);
  if (state_.phase == Phase::kSearching) outcome.flags |= state_.flags & kStopFlags;
  state_ = std::move(outcome);
  if (!abandoned_) stop_wanted_since_.reset();
  finished_.notify_all();
}

void SearchState::Cancel(bool wait) {
  std::unique_lock guard(lock_);
  // The owner may begin the next search before this thread wakes: that one is cancelled too.
  while (state_.phase == Phase::kSearching) {
    state_.flags |= KX_STATE_CANCELLED;
    if (!wait) return;
    finished_.wait(guard);
  }
}

void SearchState::Abandon() {
  std::lock_guard guard(lock_);
  abandoned_ = true;
}

bool SearchState::WantsStop() {
  if (state_.phase != Phase::kSearching) return abandoned_;
  if (abandoned_) state_.flags |= KX_STATE_CANCELLED;
  const bool stopping = (state_.flags & kStopFlags) != 0;
  if (!stopping && timeout_ != 0 && Elapsed(start_tick_, Now(), timeout_)) {
    state_.flags |= KX_STATE_TIMED_OUT;
  }
  return (state_.flags & kStopFlags) != 0;
}

bool SearchState::MayGoOn() {
  std::lock_guard guard(lock_);
  return !WantsStop();
}

// A working server reports progress every second, learns of the stop then, and ends soon after.
bool SearchState::IsOverdue() {
  constexpr uint32_t kPatience = 4000;  // milliseconds
  std::lock_guard guard(lock_);
  if (!WantsStop()) return false;
  if (!stop_wanted_since_) stop_wanted_since_ = Now();
  return Elapsed(*stop_wanted_since_, Now(), kPatience);
}

}  // namespace api
