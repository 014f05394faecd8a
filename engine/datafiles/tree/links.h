// Where an additional data set is tied to its base data: which base nodes have some of its nodes
// hanging below them, and which of its nodes stand for a base node or for one member of a range
// there. Base positions are those of the base set, own ones those of the additional set's file.
#pragma once

#include <span>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/tree/file_image.h"
#include "engine/datafiles/tree/store.h"

namespace datafiles {

class Links {
 public:
  Links() = default;
  // The image must outlive the links. With `alone` there is no base data: everything hangs below
  // the root.
  Links(const FileImage& image, bool alone);
  [[nodiscard]] KXStatus Check() const;

  // Whether anything hangs directly below the base node.
  bool HasGraft(uint32_t anchor) const {
    if (alone_) return anchor == 0 && count_ != 0;
    return anchor / 8 < bits_.size() && (bits_[anchor / 8] >> (anchor % 8) & 1) != 0;
  }
  // Whether anything hangs below the base nodes from `begin` to before `end`.
  bool HasGrafts(uint32_t begin, uint32_t end) const { return Rank(begin) < Rank(end); }

  // The first own node below the base node, which must have one.
  [[nodiscard]] KXStatus FirstGraft(const Store& store, uint32_t anchor, uint32_t* own) const;
  // The next own node below the same base node as `own`, which is itself a grafted one; -2404 after
  // the last.
  [[nodiscard]] KXStatus NextGraft(const Store& store, uint32_t own, uint32_t* next) const;
  // The base node below which a grafted node hangs.
  uint32_t Anchor(const Store& store, uint32_t own) const {
    return alone_ ? 0 : store.Node(own).parent;
  }
  // The own nodes below the base nodes from `begin` to before `end`: one stretch of positions.
  [[nodiscard]] KXStatus Below(const Store& store, uint32_t begin, uint32_t end,
                               uint32_t* own_begin, uint32_t* own_end) const;

  // The own nodes that stand for a base node or for a member of its range.
  std::span<const MergeEntry> Merged(uint32_t base) const;

 private:
  // Base nodes before this one that have something below.
  uint32_t Rank(uint32_t base) const;

  const FileImage* image_ = nullptr;
  bool alone_ = false;
  uint32_t limit_ = 0, count_ = 0;
  std::span<const uint8_t> bits_;
  std::span<const uint32_t> ranks_;
  std::span<const uint32_t> grafts_;
  std::span<const MergeEntry> merged_;
};

}  // namespace datafiles
