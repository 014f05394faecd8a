// The word index of a .tpx or .ads file: which nodes hold a word, and in which element. Words are
// normalised as LL2NormaliseText leaves them, without wildcards. What a search text means, and
// which of its words are not in the index, is for scans to know.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/tree/file_image.h"

namespace datafiles {

// The form in which words with digits stand in the index besides their own: "AB01" as AB1.
std::string WithoutLeadingZeros(std::string_view word);

class WordIndex {
 public:
  WordIndex() = default;
  // The image must outlive the index.
  explicit WordIndex(const FileImage& image);

  // The words that are the text or, with `beginnings`, begin with it; they stand together.
  [[nodiscard]] KXStatus Find(std::string_view text, bool beginnings,
                              std::span<const WordEntry>* found) const;
  std::span<const WordEntry> All() const { return words_; }
  // Where a word occurs, by element.
  [[nodiscard]] KXStatus Lists(const WordEntry& word, std::span<const ListEntry>* lists) const;
  // Empty when the file is damaged there.
  std::string_view Text(const WordEntry& word) const;

 private:
  friend class Postings;

  const FileImage* image_ = nullptr;
  std::span<const WordEntry> words_;
  std::span<const uint8_t> texts_;
  std::span<const ListEntry> lists_;
  std::span<const SkipEntry> skips_;
  std::span<const uint8_t> postings_, spans_;
  std::span<const uint32_t> span_offsets_;
};

// Walks through the positions of one list, ascending, in the file's own numbering.
class Postings {
 public:
  // The index must outlive the walk. Stands before the first position: call SkipTo.
  Postings(const WordIndex& index, const ListEntry& list);

  // kNoPosition behind the last one.
  uint32_t Position() const { return position_; }
  // No node from here on lies at or below one of the positions so far.
  uint32_t End() const { return end_; }
  [[nodiscard]] KXStatus Next();
  // To the first position from this one on, never backwards.
  [[nodiscard]] KXStatus SkipTo(uint32_t position);
  // The same, but stays before it where it lies below one of the list's nodes.
  [[nodiscard]] KXStatus Reach(uint32_t position);

 private:
  [[nodiscard]] KXStatus SkipRuns(uint32_t position);
  [[nodiscard]] KXStatus BeginRun(uint32_t run);
  [[nodiscard]] KXStatus ReadEnd();
  [[nodiscard]] KXStatus Damaged() const { return index_->image_->Damaged("POST"); }

  const WordIndex* index_;
  uint64_t start_;      // of the list in POST
  uint32_t first_run_;  // in SKIP
  uint32_t count_;      // positions in the list
  uint32_t position_ = 0;
  uint32_t taken_ = 0;  // up to and with the current one
  uint32_t end_ = 0;
  uint32_t next_run_ = 0;  // no run that is still to come begins before this position
  ByteReader steps_, spans_;
};

}  // namespace datafiles
