// Finds the nodes that hold a typed word without walking to them, for scans of large stretches.
// Only words for which the index is complete can be looked up: it lacks what may be a member of a
// range, and what a typed text means beyond its letters.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/joined_tree.h"
#include "engine/datafiles/search_text.h"

namespace datafiles {

// Where a word occurs in one part: all lists that its forms and elements lead to.
struct WordLists {
  std::vector<const ListEntry*> lists;
  uint64_t positions = 0;
};

// Walks through the positions of several lists at once, ascending, each once.
class WordHits {
 public:
  WordHits(const JoinedTree::Part& part, const WordLists& word);
  // The first position from this one on, never backwards; kNoPosition when there is none.
  KXStatus SkipTo(uint32_t position, uint32_t* found);

 private:
  std::vector<Postings> postings_;  // a heap, the lowest position first
  bool started_ = false;
};

class WordLookup {
 public:
  // All arguments must outlive it.
  WordLookup(const SearchText& text, const MatchOptions& options);

  // The words that can be looked up, one bit for each.
  uint32_t Words() const { return words_; }
  const WordLists& Find(const JoinedTree::Part& part, size_t word);

 private:
  bool CanLookUp(std::string_view word) const;
  void AddLists(const JoinedTree::Part& part, std::string_view form, bool beginnings,
                WordLists* found) const;

  const SearchText& text_;
  const MatchOptions& options_;
  uint32_t words_ = 0;
  struct Known {
    const JoinedTree::Part* part;
    size_t word;
    WordLists lists;
  };
  std::vector<std::unique_ptr<Known>> known_;
};

}  // namespace datafiles
