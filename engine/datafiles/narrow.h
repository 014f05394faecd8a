// Leads a scan of a large stretch to the subtrees that can hold what is typed. The rarest word is
// looked up in the index, then in each subtree below it the next one, until what is left is sooner
// walked through.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/datafiles/tree_walk.h"
#include "engine/datafiles/word_lookup.h"

namespace datafiles {

class Narrowing {
 public:
  using Walk = std::function<KXStatus(const Stretch& stretch)>;

  // The text and the options must outlive it.
  Narrowing(const JoinedTree& tree, const SearchText& text, const MatchOptions& options,
            ProgressCount& progress, Walk walk)
      : tree_(tree), text_(text), options_(options), progress_(progress), walk_(std::move(walk)) {}

  // Calls walk, in ascending order, for stretches that together hold every node of this one at
  // which all the words (one bit each) have been met on the way down.
  KXStatus Run(const Stretch& stretch, const Anchors& anchors, uint32_t words);

 private:
  static constexpr size_t kNone = SearchText::kMaxWords;

  // How far the postings of one word have been read. They are only ever read on, from one subtree
  // to the next.
  struct Reading {
    const JoinedTree::Part* part;
    size_t word;
    WordHits hits;
  };

  KXStatus Narrow(const Stretch& stretch, const Anchors& anchors, uint32_t words);
  KXStatus NarrowTo(const Stretch& stretch, const Anchors& anchors, uint32_t words, size_t word);
  size_t BestWord(const Stretch& stretch, const Anchors& anchors, uint32_t words);
  uint64_t Cost(const JoinedTree::Part& part, uint32_t nodes, size_t word);
  WordHits& HitsOf(const JoinedTree::Part& part, size_t word);

  const JoinedTree& tree_;
  const SearchText& text_;
  const MatchOptions& options_;
  std::optional<WordLookup> lookup_;  // made for the first large stretch
  ProgressCount& progress_;
  Walk walk_;
  std::vector<std::unique_ptr<Reading>> readings_;
};

}  // namespace datafiles
