#include "engine/datafiles/narrow.h"

#include <algorithm>

namespace datafiles {
namespace {

constexpr uint32_t kSmallStretch = 4096;  // nodes that are not worth a look at the index

// The stretches that an additional set hangs below base nodes with a word.
class GraftedStretches {
 public:
  GraftedStretches(const JoinedTree& tree, const JoinedTree::Part& part, const Anchors& anchors,
                   WordHits* base_hits, ProgressCount& progress)
      : tree_(tree),
        part_(part),
        anchors_(anchors),
        base_hits_(base_hits),
        progress_(progress),
        below_{anchors.begin, anchors.begin} {}

  // To the next one that is not empty. Behind the last one it begins at the part's end.
  KXStatus Next() {
    for (;;) {
      current_ = {&part_, part_.store.End(), part_.store.End()};
      if (base_hits_ == nullptr || below_.end >= anchors_.end) return 0;
      uint32_t hit = 0;
      KXStatus status = base_hits_->SkipTo(below_.end, &hit);
      if (status == 0) status = progress_.Add(below_.end, anchors_.end);
      if (status != 0 || hit >= anchors_.end) return status;
      const Store& base = tree_.Base().store;
      if (!base.Has(hit) || !base.EndIsSound(hit)) return base.Damaged("NODE");
      below_ = {hit, base.Node(hit).end};
      status =
          part_.links.Below(part_.store, below_.begin, below_.end, &current_.begin, &current_.end);
      if (status != 0 || current_.begin < current_.end) return status;
    }
  }
  const Stretch& Current() const { return current_; }
  const Anchors& Below() const { return below_; }

 private:
  const JoinedTree& tree_;
  const JoinedTree::Part& part_;
  Anchors anchors_;
  WordHits* base_hits_;
  ProgressCount& progress_;
  Anchors below_;
  Stretch current_{};
};

}  // namespace

KXStatus Narrowing::Run(const Stretch& stretch, const Anchors& anchors, uint32_t words) {
  readings_.clear();
  if (stretch.end - stretch.begin <= kSmallStretch) return walk_(stretch);
  if (!lookup_.has_value()) lookup_.emplace(text_, options_);
  return Narrow(stretch, anchors, words);
}

KXStatus Narrowing::Narrow(const Stretch& stretch, const Anchors& anchors, uint32_t words) {
  size_t word = BestWord(stretch, anchors, words);
  if (word == kNone) return walk_(stretch);
  return NarrowTo(stretch, anchors, words & ~(uint32_t{1} << word), word);
}

// What looking for the word costs, in steps of a walk: a look at each of its lists, and the
// subtrees that are expected below its hits.
uint64_t Narrowing::Cost(const JoinedTree::Part& part, uint32_t nodes, size_t word) {
  const WordLists& lists = lookup_->Find(part, word);
  uint64_t all = part.store.End() - part.store.First();
  return all == 0 ? 0 : 2 * lists.lists.size() + 4 * lists.positions * nodes / all;
}

size_t Narrowing::BestWord(const Stretch& stretch, const Anchors& anchors, uint32_t words) {
  size_t best = kNone;
  uint64_t lowest = stretch.end - stretch.begin;
  for (size_t word = 0; word < text_.WordCount(); ++word) {
    if ((words & lookup_->Words() & uint32_t{1} << word) == 0) continue;
    uint64_t cost = Cost(*stretch.part, stretch.end - stretch.begin, word) +
                    Cost(tree_.Base(), anchors.end - anchors.begin, word);
    if (cost >= lowest) continue;
    lowest = cost;
    best = word;
  }
  return best;
}

WordHits& Narrowing::HitsOf(const JoinedTree::Part& part, size_t word) {
  for (const auto& reading : readings_) {
    if (reading->part == &part && reading->word == word) return reading->hits;
  }
  readings_.push_back(
      std::make_unique<Reading>(Reading{&part, word, WordHits(part, lookup_->Find(part, word))}));
  return readings_.back()->hits;
}

// Goes into the subtrees below the word: those of the part itself, and in an additional set also
// what hangs below base nodes with the word.
KXStatus Narrowing::NarrowTo(const Stretch& stretch, const Anchors& anchors, uint32_t words,
                             size_t word) {
  const JoinedTree::Part& part = *stretch.part;
  WordHits& hits = HitsOf(part, word);
  bool has_anchors = anchors.begin < anchors.end;
  GraftedStretches grafted(tree_, part, anchors,
                           has_anchors ? &HitsOf(tree_.Base(), word) : nullptr, progress_);
  KXStatus status = grafted.Next();
  for (uint32_t place = stretch.begin; status == 0 && place < stretch.end;) {
    uint32_t hit = 0;
    status = hits.SkipTo(place, &hit);
    if (status == 0) status = progress_.Add(place + part.shift, stretch.end + part.shift);
    if (status != 0 || std::min(hit, grafted.Current().begin) >= stretch.end) break;
    if (hit < grafted.Current().begin) {
      if (!part.store.EndIsSound(hit)) return part.store.Damaged("NODE");
      place = std::min(part.store.Node(hit).end, stretch.end);
      status = Narrow({&part, hit, place}, {}, words);
    } else {
      if (grafted.Current().begin < place) return part.store.Damaged("GRFT");
      place = std::min(grafted.Current().end, stretch.end);
      status = Narrow({&part, grafted.Current().begin, place}, grafted.Below(), words);
      if (status == 0) status = grafted.Next();
    }
  }
  return status;
}

}  // namespace datafiles
