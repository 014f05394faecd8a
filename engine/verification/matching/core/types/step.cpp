/*
 * A hash set of positions with linear probing, and the reset of a step. Insert grows the table
 * before it probes, so a free slot is left to end each search. The filled slots are listed in
 * used_, from which Grow and Clear work.
 */
#include "engine/verification/matching/core/types/step.h"

#include <algorithm>
#include <utility>

#include "engine/datafiles/records/element_data.h"

namespace matching {

using datafiles::kNoPosition;

// The slot that holds the position, or the free one where it belongs.
size_t PositionSet::SlotOf(uint32_t position) const {
  constexpr uint64_t kGoldenRatio = 0x9E3779B97F4A7C15;  // spreads neighbouring positions
  const size_t mask = slots_.size() - 1;
  size_t slot = (position * kGoldenRatio >> 32) & mask;
  while (slots_[slot] != position && slots_[slot] != kNoPosition) slot = (slot + 1) & mask;
  return slot;
}

void PositionSet::Grow() {
  constexpr size_t kFirstSize = 256;
  std::vector<uint32_t> old(std::max(kFirstSize, slots_.size() * 2), kNoPosition);
  old.swap(slots_);
  // Each entry still names a slot of the old table; the position is read there before the entry
  // takes its new slot.
  for (uint32_t& slot : used_) {
    const uint32_t position = old[slot];
    slot = static_cast<uint32_t>(SlotOf(position));
    slots_[slot] = position;
  }
}

bool PositionSet::Insert(uint32_t position) {
  // 128 positions fill half of 256 slots, so the next call doubles the table first.
  if (used_.size() * 2 >= slots_.size()) Grow();
  const size_t slot = SlotOf(position);
  if (slots_[slot] == position) return false;
  used_.push_back(static_cast<uint32_t>(slot));
  slots_[slot] = position;
  return true;
}

bool PositionSet::Contains(uint32_t position) const {
  // A set that has never grown has no slots to probe, hence the first test.
  return !used_.empty() && slots_[SlotOf(position)] == position;
}

void PositionSet::Clear() {
  for (const uint32_t slot : used_) slots_[slot] = kNoPosition;
  used_.clear();
}

void Step::Clear() {
  Map kept = std::move(map);
  kept.clear();
  *this = {};
  map = std::move(kept);
}

}  // namespace matching
