// The base data and the additional sets of one instance, joined to one tree. Children of a base
// node are its own first, then those that the additional sets hang below it, set by set. There is
// no current position here: whoever walks keeps one.
//
// Each file numbers its own nodes. In the joined tree base nodes keep their numbers; those of an
// additional set are moved by its shift, which is 0 for the first set.
#pragma once

#include <deque>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/tree/links.h"
#include "engine/datafiles/tree/store.h"
#include "engine/datafiles/tree/words.h"

// The typedown index that an additional set carries in its file.
struct LL2AdsSubIndex {
  std::span<const uint8_t> file;
  uint64_t offset = 0, length = 0;  // 0: none
  // Positions in the set's files from the first of these on are shown from the second on.
  uint32_t own_position = 0, shown_position = 0;
};

struct LL2SetInfo {
  std::string name;  // at most 8 characters
  std::string key;   // at most 3
  uint32_t first_position = 0, last_position = 0;
  bool suppression = false;
  LL2AdsSubIndex typedown;
};

namespace datafiles {

// The positions from a node up to below the root.
struct TreePath {
  uint32_t positions[kMaxDepth];
  unsigned depth = 0;
  std::span<const uint32_t> All() const { return {positions, depth}; }
};

class JoinedTree {
 public:
  // The base data or one additional set. Base data have neither links nor a shift.
  struct Part {
    SharedImage tree_image, word_image;
    Store store;
    WordIndex words;
    Links links;
    uint32_t shift = 0;  // from the file's numbers to those of the joined tree
    uint16_t flags = 0;  // that every level of the part carries
    uint8_t number = 0;  // 0 for the base data

    bool Has(uint32_t position) const { return store.Has(position - shift); }
  };

  // The files NAME.dts and NAME.tpx; without the first NAME.ads alone, all of it below the root.
  [[nodiscard]] KXStatus Open(const char* directory, const char* name);
  // A set that is there already stays as it is.
  [[nodiscard]] KXStatus AddSet(const char* directory, const char* name, const Part** part);

  uint32_t PositionLimit() const { return limit_; }
  std::span<const LL2SetInfo> Sets() const { return infos_; }
  const Part& Base() const { return base_; }
  const std::deque<Part>& AdditionalParts() const { return parts_; }

  // The part that holds the position; null when there is no such position.
  const Part* PartOf(uint32_t position) const {
    if (base_.store.Has(position)) return &base_;
    for (const Part& part : parts_) {
      if (part.Has(position)) return &part;
    }
    return nullptr;
  }
  // The object type of a node that is there; 0xFFFF for the root.
  uint16_t Object(uint32_t position) const {
    return position == 0 ? 0xFFFF : Node(*PartOf(position), position).object;
  }
  static const NodeEntry& Node(const Part& part, uint32_t position) {
    return part.store.Node(position - part.shift);
  }

  // -2404, unreported, where there is nothing.
  [[nodiscard]] KXStatus FirstChild(uint32_t position, uint32_t* child) const;
  [[nodiscard]] KXStatus NextSibling(uint32_t position, uint32_t* sibling) const;
  [[nodiscard]] KXStatus Parent(uint32_t position, uint32_t* parent) const;
  // Behind the last node below the position in its own part.
  [[nodiscard]] KXStatus SubtreeEnd(uint32_t position, uint32_t* end) const;
  [[nodiscard]] KXStatus PathTo(uint32_t position, TreePath* path) const;

  // Fills the record with the levels from the position up to the root, or up to before `above` when
  // that is not 0.
  [[nodiscard]] KXStatus ReadData(uint32_t position, uint32_t above, StoredRecord& scratch,
                                  LL2Data* data) const;

 private:
  [[nodiscard]] KXStatus FirstGraft(uint8_t behind_part, uint32_t anchor, uint32_t* child) const;
  [[nodiscard]] KXStatus AddPart(SharedImage image);
  bool HasAdditional(uint32_t begin, uint32_t end) const;
  void NameSet(uint32_t position, LL2Data* data) const;

  Part base_;
  std::deque<Part> parts_;
  std::vector<LL2SetInfo> infos_;
  uint32_t limit_ = 0;
  uint64_t build_ = 0;
  bool alone_ = false;
};

}  // namespace datafiles
