#include "engine/datafiles/narrow.h"

#include <algorithm>

#include "engine/datafiles/word_lookup.h"

namespace datafiles {
namespace {

constexpr uint32_t kSmallStretch = 4096;  // nodes that are not worth a look at the index
constexpr uint32_t kNodesPerList = 4;     // that can be walked while one list is opened

// The nodes of one file that hold a word or lie below one that does.
class Reach {
 public:
  // What stands before `begin` does not count.
  Reach(const Store& store, uint32_t begin) : store_(&store), end_(begin) {}

  WordHits& Hits() { return hits_; }
  const WordHits& Hits() const { return hits_; }

  // The first such node from this one on, which must be there; never backwards.
  KXStatus SkipTo(uint32_t position, uint32_t* found) {
    *found = position;
    if (position < end_) return 0;
    KXStatus status = hits_.SkipTo(end_);
    if (status != 0) return status;
    // Of the hits that are passed over only those count that lie above the node.
    uint32_t path[kMaxDepth + 1];
    size_t depth = 0;
    for (uint32_t node = position; node >= hits_.Position(); node = store_->Node(node).parent) {
      if (!store_->Has(node) || depth == std::size(path)) return store_->Damaged("NODE");
      path[depth++] = node;
    }
    while (depth > 0) {
      uint32_t node = path[--depth];
      status = hits_.SkipTo(node);
      if (status != 0) return status;
      if (hits_.Position() != node) continue;
      end_ = store_->Node(node).end;
      return end_ > position ? 0 : store_->Damaged("NODE");
    }
    *found = hits_.Position();
    return 0;
  }

 private:
  const Store* store_;
  WordHits hits_;
  uint32_t end_;  // of the subtree that was found last
};

// The same in the joined tree: nodes of an additional set also lie below those of the base data.
class JoinedReach {
 public:
  JoinedReach(const JoinedTree& tree, const Stretch& stretch, const Anchors& anchors)
      : tree_(&tree),
        part_(stretch.part),
        anchors_(anchors),
        own_(part_->store, stretch.begin),
        base_(tree.Base().store, anchors.begin) {}

  KXStatus LookUp(const SearchText& text, size_t word) {
    KXStatus status = own_.Hits().LookUp(part_->words, text, word);
    if (status != 0 || anchors_.begin == anchors_.end) return status;
    return base_.Hits().LookUp(tree_->Base().words, text, word);
  }
  size_t ListCount() const { return own_.Hits().ListCount() + base_.Hits().ListCount(); }
  uint64_t PositionCount() const {
    return own_.Hits().PositionCount() + base_.Hits().PositionCount();
  }

  // The position itself when the word reaches it; else a later one before which it reaches none.
  KXStatus SkipTo(uint32_t position, uint32_t* found) {
    KXStatus status = own_.SkipTo(position, found);
    if (status != 0 || *found == position || base_.Hits().ListCount() == 0) return status;
    uint32_t grafted = kNoPosition;
    status = SkipToGrafted(position, &grafted);
    *found = std::min(*found, grafted);
    return status;
  }

 private:
  KXStatus SkipToGrafted(uint32_t position, uint32_t* found) {
    uint32_t anchor = position + part_->shift, base = 0, end = 0;
    KXStatus status = 0;
    while (status == 0 && anchor >= tree_->PositionLimit()) status = tree_->Parent(anchor, &anchor);
    if (status == 0) status = base_.SkipTo(anchor, &base);
    if (status != 0 || base >= anchors_.end) return status;
    *found = position;
    if (base == anchor) return 0;
    status = part_->links.Below(part_->store, base, anchors_.end, found, &end);
    return status == 0 && *found <= position ? part_->store.Damaged("GRFT") : status;
  }

  const JoinedTree* tree_;
  const JoinedTree::Part* part_;
  Anchors anchors_;
  Reach own_, base_;
};

// The words that are worth following, the rarest first.
KXStatus LookUpWords(const JoinedTree& tree, const Stretch& stretch, const Anchors& anchors,
                     const WantedWords& wanted, std::vector<JoinedReach>* words) {
  uint32_t nodes = stretch.end - stretch.begin;
  for (size_t word = 0; word < wanted.text.WordCount() && nodes > kSmallStretch; ++word) {
    if ((wanted.bits >> word & 1) == 0 || !CanLookUp(wanted.text, word)) continue;
    JoinedReach reach(tree, stretch, anchors);
    KXStatus status = reach.LookUp(wanted.text, word);
    if (status != 0) return status;
    if (reach.ListCount() <= nodes / kNodesPerList) words->push_back(std::move(reach));
  }
  std::ranges::sort(*words, {}, &JoinedReach::PositionCount);
  return 0;
}

}  // namespace

KXStatus Narrow(const JoinedTree& tree, const Stretch& stretch, const Anchors& anchors,
                const WantedWords& wanted, ProgressCount& progress,
                const std::function<KXStatus(const Stretch& stretch)>& walk) {
  std::vector<JoinedReach> words;
  KXStatus status = LookUpWords(tree, stretch, anchors, wanted, &words);
  if (status != 0) return status;
  if (words.empty()) return walk(stretch);

  const JoinedTree::Part& part = *stretch.part;
  for (uint32_t place = stretch.begin; place < stretch.end;) {
    status = progress.Add(place + part.shift, stretch.end + part.shift);
    uint32_t next = place;
    for (size_t i = 0; i < words.size() && next == place && status == 0; ++i) {
      status = words[i].SkipTo(place, &next);
    }
    if (status == 0 && next == place) {
      next = part.store.Node(place).end;
      if (next <= place || next > stretch.end) return part.store.Damaged("NODE");
      status = walk({&part, place, next});
    }
    if (status != 0) return status;
    place = next;
  }
  return 0;
}

}  // namespace datafiles
