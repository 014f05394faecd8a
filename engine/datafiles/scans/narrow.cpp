#include "engine/datafiles/scans/narrow.h"

#include <algorithm>

#include "engine/datafiles/scans/word_lookup.h"

namespace datafiles {
namespace {

constexpr uint32_t kSmallStretch = 4096;  // nodes that are not worth a look at the index
constexpr uint32_t kNodesPerList = 4;     // that can be walked while one list is opened

// The nodes of a stretch that one word reaches: those of an additional set also lie below the base
// data's.
class Reach {
 public:
  Reach(const JoinedTree& tree, const Stretch& stretch, const Anchors& anchors)
      : tree_(&tree), part_(stretch.part), anchors_(anchors) {}

  KXStatus LookUp(const SearchText& text, size_t word) {
    KXStatus status = own_.LookUp(part_->words, text, word);
    if (status != 0 || anchors_.begin == anchors_.end) return status;
    return base_.LookUp(tree_->Base().words, text, word);
  }
  KXStatus Begin(uint32_t position) {
    KXStatus status = own_.Begin(position);
    return status != 0 ? status : base_.Begin(anchors_.begin + 1);
  }
  size_t ListCount() const { return own_.ListCount() + base_.ListCount(); }
  uint64_t PositionCount() const { return own_.PositionCount() + base_.PositionCount(); }

  // The position itself when the word reaches it; else a later one before which it reaches none.
  KXStatus SkipTo(uint32_t position, uint32_t* found) {
    KXStatus status = own_.SkipTo(position, found);
    if (status != 0 || *found == position || base_.ListCount() == 0) return status;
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
  WordHits own_, base_;
};

// The words that are worth following, the rarest first, and their bits.
KXStatus LookUpWords(const JoinedTree& tree, const Stretch& stretch, const Anchors& anchors,
                     const WantedWords& wanted, std::vector<Reach>* words, uint32_t* bits) {
  uint32_t nodes = stretch.end - stretch.begin;
  for (size_t word = 0; word < wanted.text.WordCount() && nodes > kSmallStretch; ++word) {
    if ((wanted.bits >> word & 1) == 0 || !CanLookUp(wanted.text, word)) continue;
    Reach reach(tree, stretch, anchors);
    RETURN_IF_ERROR(reach.LookUp(wanted.text, word));
    if (reach.ListCount() > nodes / kNodesPerList) continue;
    RETURN_IF_ERROR(words->emplace_back(std::move(reach)).Begin(stretch.begin));
    *bits |= uint32_t{1} << word;
  }
  std::ranges::sort(*words, {}, &Reach::PositionCount);
  return 0;
}

// The first node from `place` on that all words reach; one behind the stretch when there is none.
KXStatus FindMeeting(std::span<Reach> words, const Stretch& stretch, ProgressCount& progress,
                     uint32_t* place) {
  uint32_t shift = stretch.part->shift;
  for (size_t word = 0; word < words.size() && *place < stretch.end;) {
    uint32_t next = 0;
    RETURN_IF_ERROR(progress.Add(*place + shift, stretch.end + shift));
    RETURN_IF_ERROR(words[word].SkipTo(*place, &next));
    word = next == *place ? word + 1 : 0;
    *place = next;
  }
  return 0;
}

}  // namespace

KXStatus Narrow(const JoinedTree& tree, const Stretch& stretch, const Anchors& anchors,
                const WantedWords& wanted, ProgressCount& progress, const NarrowedWalk& walk) {
  std::vector<Reach> words;
  uint32_t bits = 0;
  KXStatus status = LookUpWords(tree, stretch, anchors, wanted, &words, &bits);
  if (status != 0) return status;
  if (words.empty()) return walk(stretch, 0);

  const Store& store = stretch.part->store;
  uint32_t place = stretch.begin;
  status = FindMeeting(words, stretch, progress, &place);
  while (status == 0 && place < stretch.end) {
    uint32_t end = store.Node(place).end;
    if (end <= place || end > stretch.end) return store.Damaged("NODE");
    Stretch subtree{stretch.part, std::exchange(place, end), end};
    // The next one is fetched from memory while this one is read.
    status = FindMeeting(words, stretch, progress, &place);
    if (place < stretch.end) store.Prefetch(place);
    if (status == 0) status = walk(subtree, bits);
  }
  return status;
}

}  // namespace datafiles
