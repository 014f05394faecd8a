// Finds the nodes that hold a typed word without walking to them, for scans of large stretches.
// Only words for which the index is complete can be looked up: it lacks what may be a member of a
// range, and what a typed text means beyond its letters.
#pragma once

#include <algorithm>
#include <vector>

#include "engine/datafiles/scans/search_text.h"
#include "engine/datafiles/tree/words.h"

namespace datafiles {

bool CanLookUp(const SearchText& text, size_t word);

// The nodes of one file at or below those where a typed word may stand, in any of its forms and in
// any element that the text admits.
class WordHits {
 public:
  // The index must outlive the hits.
  [[nodiscard]] KXStatus LookUp(const WordIndex& index, const SearchText& text, size_t word);
  // To be called before SkipTo; the word does not count where it stands before the position.
  [[nodiscard]] KXStatus Begin(uint32_t position);

  // A word that may go on in many ways has a list for each of them.
  size_t ListCount() const { return lists_.size(); }
  uint64_t PositionCount() const { return position_count_; }

  // The first such node from this one on, which must not lie before the last one asked for;
  // kNoPosition when there is none.
  [[nodiscard]] KXStatus SkipTo(uint32_t position, uint32_t* found) {
    KXStatus status = !heap_.empty() && heap_.front().end <= position ? Advance(position) : 0;
    *found = heap_.empty() ? kNoPosition : std::max(position, heap_.front().position);
    return status;
  }

 private:
  // Where one list stands.
  struct Place {
    uint32_t position, end, list;
  };

  [[nodiscard]] KXStatus AddLists(const WordIndex& index, const SearchText& text,
                                  std::string_view form, bool beginnings);
  [[nodiscard]] KXStatus Advance(uint32_t position);

  std::vector<Postings> lists_;
  std::vector<Place> heap_;  // the lowest position first
  uint64_t position_count_ = 0;
};

}  // namespace datafiles
