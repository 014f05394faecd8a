// Walks through stretches of a tree in the order of positions, for scans. Each node is judged with
// what was found above it, and may have everything below it left out.
#pragma once

#include "engine/datafiles/scans/scan.h"
#include "engine/datafiles/tree/joined_tree.h"

namespace datafiles {

// What is known of a node's path: for a search text one bit for each word that fits it.
using PathState = uint64_t;
// Nothing below the node is of interest.
inline constexpr PathState kLeaveOut = uint64_t{1} << 32;

// Nodes of one part, in the numbering of its file. A stretch holds whole subtrees.
struct Stretch {
  const JoinedTree::Part* part;
  uint32_t begin, end;
};

// Base nodes below which the nodes of an additional set hang; none for nodes below one of its own.
struct Anchors {
  uint32_t begin = 0, end = 0;
};

// Calls visit(stretch, anchors) for all that lies below the start: a stretch of its own part and,
// when that is the base data, one of each additional set.
template <typename Visit>
[[nodiscard]] KXStatus VisitStretchesBelow(const JoinedTree& tree, uint32_t start, Visit visit) {
  const JoinedTree::Part* part = tree.PartOf(start);
  if (part == nullptr) return kNoSuchPosition;
  uint32_t own = start - part->shift;
  if (!part->store.EndIsSound(own)) return part->store.Damaged("NODE");
  uint32_t end = part->store.Node(own).end;
  KXStatus status = visit(Stretch{part, own + 1, end}, Anchors{});
  if (part != &tree.Base()) return status;
  for (const JoinedTree::Part& additional : tree.AdditionalParts()) {
    Stretch below{&additional, 0, 0};
    if (status == 0) {
      status = additional.links.Below(additional.store, own, end, &below.begin, &below.end);
    }
    if (status == 0) status = visit(below, Anchors{own, end});
  }
  return status;
}

// Calls the progress callback once for so many nodes or postings.
class ProgressCount {
 public:
  ProgressCount(const LL2Progress& progress, uint32_t interval)
      : progress_(progress), interval_(interval), left_(interval) {}

  [[nodiscard]] KXStatus Add(uint32_t position, uint32_t end) {
    if (--left_ != 0) return 0;
    left_ = interval_;
    return progress_ ? progress_(position, end) : 0;
  }

 private:
  const LL2Progress& progress_;
  uint32_t interval_, left_;
};

// above(position, &state) gives the state at a node above the stretch. judge(own, &state) receives
// that of the node's parent and leaves the node's own there.
template <typename Above, typename Judge>
[[nodiscard]] KXStatus WalkStretch(const Stretch& stretch, ProgressCount& progress, Above above,
                                   Judge judge) {
  struct Open {
    uint32_t position, end;
    PathState state;
  };
  Open open[kMaxDepth];
  unsigned depth = 0;
  const JoinedTree::Part& part = *stretch.part;
  for (uint32_t own = stretch.begin; own < stretch.end;) {
    KXStatus status = progress.Add(own + part.shift, stretch.end + part.shift);
    if (status != 0) return status;
    const NodeEntry& node = part.store.Node(own);
    while (depth > 0 && own >= open[depth - 1].end) --depth;
    bool inside = depth > 0;
    if (node.end <= own || node.end > (inside ? open[depth - 1].end : stretch.end) ||
        (inside && node.parent != open[depth - 1].position) || depth == kMaxDepth) {
      return part.store.Damaged("NODE");
    }
    PathState state = 0;
    if (inside) {
      state = open[depth - 1].state;
    } else {
      status = above(part, own, &state);
    }
    if (status == 0 && state != kLeaveOut) status = judge(own, &state);
    if (status != 0) return status;
    if (state == kLeaveOut) {
      own = node.end;
    } else {
      open[depth++] = {own, node.end, state};
      ++own;
    }
  }
  return 0;
}

}  // namespace datafiles
