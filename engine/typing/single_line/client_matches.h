// The matches of one search at the client: those of the highest rank that the server has sent.
#pragma once

#include <vector>

#include "engine/framework/base/entry_details.h"
#include "engine/typing/single_line/line_terms.h"

struct BKCMatch {
  LL2Data data;
  uint16_t score = 0;
  uint16_t flags = 0;
  uint32_t position = 0;  // the highest of its record
  std::vector<UFUnusedInput> unmatched;
};

namespace single_line {

class Matches {
 public:
  Matches() = default;
  // The line must outlive this.
  Matches(const Line& line, size_t most) : line_(&line), most_(most) {}

  // A failure is a reason to stop the search.
  [[nodiscard]] KXStatus BKCReceiveMatches(const COMMessage& reply);
  // Whether there were too many of the highest rank.
  bool HasOverflowed() const { return has_overflowed_; }
  // The server has ended the search before it had tried everything.
  void NoteBound() { may_be_more_ = true; }
  bool MayBeMore() const { return may_be_more_; }
  // Sorts by position, and drops the matches that others make pointless.
  void Tidy();

  const std::vector<BKCMatch>& All() const { return matches_; }

 private:
  void Add(Result& result);
  void BKCKeepBestAtPosition();
  void BKCDropCoveredRanges();
  void PutHousesFirst();
  void PutNamesAsTypedFirst();

  const Line* line_ = nullptr;
  size_t most_ = 0;
  std::vector<BKCMatch> matches_;
  std::vector<Result> received_;
  Rank rank_;
  bool has_overflowed_ = false, may_be_more_ = false;
  uint32_t dropped_batches_ = 0;
};

}  // namespace single_line
