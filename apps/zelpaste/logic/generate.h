// Lists every text that a paste line can give, by walking the top of the address tree. That is done
// only for places and countries, of which there are few enough.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <set>

#include "apps/zelpaste/logic/state.h"
#include "engine/datafiles/search_instance.h"
#include "kernel/thread.h"

namespace zelpaste {

// The status for a line whose element is neither a place nor a country.
inline constexpr KXStatus kTooManyOutputs = 1;

using Outputs = std::set<std::string>;

// Shared by a walk and the thread that watches it.
struct WalkProgress {
  std::atomic<bool> stop = false;
  std::atomic<uint32_t> position = 0;
  std::atomic<size_t> outputs = 0;
};

}  // namespace zelpaste

// Adds the names that the record's deepest object has for the element, and says whether it has the
// element at all. Of "Anytown\Newtown/Newton" both names count, but no other form and nothing after
// it.
bool LSTCollectTags(const LL2Data& data, const DDFElementCode& element, zelpaste::Outputs* outputs);

// The depth of the first position that holds the element; kNoSuchPosition when none does.
[[nodiscard]] KXStatus LSTFindSearchLevel(LL2Search& search, const DDFElementCode& element,
                                          uint16_t* depth);

// Collects from all positions down to a depth. What was found before a stop or a failure stays.
[[nodiscard]] KXStatus LSTWalkData(LL2Search& search, const DDFElementCode& element, uint16_t depth,
                                   zelpaste::Outputs& outputs, zelpaste::WalkProgress& progress);

namespace zelpaste {

// One walk for the wizard's line, on a thread of its own.
class Generation {
 public:
  Generation() = default;
  ~Generation();
  Generation(const Generation&) = delete;
  Generation& operator=(const Generation&) = delete;

  // Opens the country's data and finds the depth to recommend. May give kTooManyOutputs.
  [[nodiscard]] KXStatus Prepare(const LSTState& state);
  uint16_t RecommendedDepth() const { return depth_; }

  [[nodiscard]] KXStatus Start(uint16_t depth);
  bool IsDone();
  void Stop() { progress_.stop = true; }
  uint32_t Percent() const;
  size_t OutputsSoFar() const { return progress_.outputs; }

  // Waits for the thread, if one was started, and gives the status of its walk.
  [[nodiscard]] KXStatus Finish(std::vector<std::string>* outputs);

 private:
  static void LSTGenerateThread(void* generation, void*);
  void Wait();

  std::unique_ptr<LL2Search> search_;
  DDFElementCode element_;
  uint16_t depth_ = 0;
  uint32_t position_limit_ = 1;

  bool is_running_ = false;
  WalkProgress progress_;
  KXEvent done_;
  // The thread's own until it is done.
  Outputs ghOutputTemp;
  KXStatus status_ = 0;
};

// Both lists of a comparison are in this order, where letter case does not count.
void SortWithoutCase(std::vector<std::string>& texts);
// The row at which two such lists part; when one only ends early, the last row of that one.
std::optional<size_t> FirstDifference(const std::vector<std::string>& a,
                                      const std::vector<std::string>& b);

}  // namespace zelpaste
