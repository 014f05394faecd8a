// Where an instance's search stands. This is all that a searching thread shares with the threads
// that watch, cancel or close, so everything here may be called from any of them.
#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>

#include "api/zelcore.h"
#include "kernel/types.h"

namespace api {

struct XSearchState {
  enum class Phase { kNoSearch, kSearching, kResults };

  // All KX_STATE_ flags, with those that follow from the other fields.
  uint32_t AllFlags() const;

  Phase phase = Phase::kNoSearch;
  KXStatus result = 0;  // of the last search, refinement or step
  uint32_t size = 0, potential = 0;
  uint32_t flags = 0;  // KX_STATE_
  int32_t verify_level = KX_VERIFY_NONE;
  std::string moniker = {};
};

class SearchState {
 public:
  using Phase = XSearchState::Phase;

  XSearchState Copy() const;
  Phase CurrentPhase() const;

  // A search, refinement or step begins. The timeout is in milliseconds, 0 for none.
  void Begin(uint32_t timeout);
  // It is over, and its results can be read. A cancel or a timeout on the way stays among the
  // flags.
  void Finish(XSearchState outcome);

  // Affects only a search that is running.
  void Cancel(bool wait);
  // Stops the running search and all later ones, for an instance that is closed.
  void Abandon();

  // The answer to the engine's progress reports.
  bool MayGoOn();
  // Whether the server was asked to stop so long ago that it must be hanging.
  bool IsOverdue();

 private:
  bool WantsStop();

  mutable std::mutex lock_;
  std::condition_variable finished_;
  XSearchState state_;
  uint32_t start_tick_ = 0, timeout_ = 0;
  bool abandoned_ = false;
  std::optional<uint32_t> stop_wanted_since_;
};

}  // namespace api
