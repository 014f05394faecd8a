#include "engine/datafiles/tree/links.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace datafiles {
namespace {

constexpr uint32_t kRankBytes = kRankInterval / 8;

uint32_t CountBits(std::span<const uint8_t> bytes) {
  uint32_t count = 0;
  while (bytes.size() >= 8) {
    uint64_t word;
    std::memcpy(&word, bytes.data(), 8);
    count += static_cast<uint32_t>(std::popcount(word));
    bytes = bytes.subspan(8);
  }
  for (uint8_t byte : bytes) count += static_cast<uint32_t>(std::popcount(byte));
  return count;
}

}  // namespace

Links::Links(const FileImage& image, bool alone)
    : image_(&image),
      alone_(alone),
      limit_(image.Header().position_limit),
      count_(image.Header().node_count),
      bits_(image.Entries<uint8_t>("GBIT")),
      ranks_(image.Entries<uint32_t>("GRNK")),
      grafts_(image.Entries<uint32_t>("GRFT")),
      merged_(image.Entries<MergeEntry>("MERG")) {}

KXStatus Links::Check() const {
  if (bits_.size() != (uint64_t{limit_} + 7) / 8) return image_->Damaged("GBIT");
  if (ranks_.size() != (uint64_t{limit_} + kRankInterval - 1) / kRankInterval) {
    return image_->Damaged("GRNK");
  }
  uint64_t grafts =
      uint64_t{ranks_.back()} + CountBits(bits_.subspan((ranks_.size() - 1) * kRankBytes));
  return grafts == grafts_.size() ? 0 : image_->Damaged("GRFT");
}

uint32_t Links::Rank(uint32_t base) const {
  if (alone_) return base == 0 || count_ == 0 ? 0 : 1;
  if (base >= limit_) return static_cast<uint32_t>(grafts_.size());
  uint32_t block = base / kRankInterval;
  uint32_t count =
      ranks_[block] + CountBits(bits_.subspan(block * kRankBytes, base / 8 - block * kRankBytes));
  uint8_t before = static_cast<uint8_t>(bits_[base / 8] & ((1u << (base % 8)) - 1));
  return count + static_cast<uint32_t>(std::popcount(before));
}

KXStatus Links::FirstGraft(const Store& store, uint32_t anchor, uint32_t* own) const {
  uint32_t rank = Rank(anchor);
  if (!alone_ && rank >= grafts_.size()) return image_->Damaged("GRNK");
  uint32_t first = alone_ ? store.First() : grafts_[rank];
  if (!store.Has(first) || !store.EndIsSound(first) || Anchor(store, first) != anchor) {
    return image_->Damaged("GRFT");
  }
  *own = first;
  return 0;
}

KXStatus Links::NextGraft(const Store& store, uint32_t own, uint32_t* next) const {
  if (!store.EndIsSound(own)) return image_->Damaged("NODE");
  uint32_t behind = store.Node(own).end;
  if (behind == store.End()) return kNoSuchPosition;
  if (!store.EndIsSound(behind) || store.Node(behind).parent >= limit_) {
    return image_->Damaged("NODE");
  }
  if (Anchor(store, behind) != Anchor(store, own)) return kNoSuchPosition;
  *next = behind;
  return 0;
}

KXStatus Links::Below(const Store& store, uint32_t begin, uint32_t end, uint32_t* own_begin,
                      uint32_t* own_end) const {
  auto first_from = [&](uint32_t rank) {
    if (alone_) return rank == 0 ? store.First() : store.End();
    return rank < grafts_.size() ? grafts_[rank] : store.End();
  };
  *own_begin = first_from(Rank(begin));
  *own_end = first_from(Rank(end));
  bool sound = *own_begin >= store.First() && *own_begin <= *own_end && *own_end <= store.End();
  return sound ? 0 : image_->Damaged("GRFT");
}

std::span<const MergeEntry> Links::Merged(uint32_t base) const {
  return {std::ranges::lower_bound(merged_, base, {}, &MergeEntry::merged),
          std::ranges::upper_bound(merged_, base, {}, &MergeEntry::merged)};
}

}  // namespace datafiles
