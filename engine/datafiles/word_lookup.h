// Finds the nodes that hold a typed word without walking to them, for scans of large stretches.
// Only words for which the index is complete can be looked up: it lacks what may be a member of a
// range, and what a typed text means beyond its letters.
#pragma once

#include <vector>

#include "engine/datafiles/search_text.h"
#include "engine/datafiles/words.h"

namespace datafiles {

bool CanLookUp(const SearchText& text, size_t word);

// The positions in one file at which a typed word may stand, in any of its forms and in any element
// that the text admits; ascending, each once.
class WordHits {
 public:
  // The index must outlive the hits. They stand before the first one: call SkipTo.
  KXStatus LookUp(const WordIndex& index, const SearchText& text, size_t word);

  // A word that may go on in many ways has a list for each of them.
  size_t ListCount() const { return lists_.size(); }
  uint64_t PositionCount() const { return position_count_; }

  // kNoPosition behind the last one.
  uint32_t Position() const { return lists_.empty() ? kNoPosition : lists_.front().Position(); }
  // To the first position from this one on, never backwards.
  KXStatus SkipTo(uint32_t position);

 private:
  KXStatus AddLists(const WordIndex& index, const SearchText& text, std::string_view form,
                    bool beginnings);

  std::vector<Postings> lists_;  // once started a heap, the lowest position first
  uint64_t position_count_ = 0;
  bool started_ = false;
};

}  // namespace datafiles
