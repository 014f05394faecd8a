// One address tree as a .dts or .ads file holds it: its nodes by position in the file's own
// numbering, their records and texts. Nothing here knows of other files or of a current position.
//
// Whatever a file says is checked where it is read, whether its check sums are right or not. A
// violation is reported as damage and ends the operation, so loops over children, siblings and
// parents always end.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/tree/file_image.h"

namespace datafiles {

struct StoredTag {
  uint8_t number;
  uint32_t text;  // number of the text
};

// Run of entries in a list of StoredRecord.
struct StoredRun {
  uint32_t first = 0, count = 0;
};

struct StoredItem {
  bool numeric, child;
  uint32_t step, start, width;
  uint8_t object, level, tag;
  StoredRun tags;
  uint32_t extra[4];  // kind 1: fractions; kind 2: text numbers of the suffixes
};

struct StoredLevel {
  uint8_t object, level;
  uint16_t flags;
  StoredRun tags;
  uint32_t merged, member;  // 0 and kNoMember without
  std::span<const uint8_t> ancillary;
  uint8_t range_kind;
  uint32_t range_count;
  StoredRun items;  // none: no range
};

// The levels of one node as the file holds them, without their texts. Reading another node into it
// reuses its memory.
struct StoredRecord {
  std::vector<StoredLevel> levels;
  std::vector<StoredTag> tags;
  std::vector<StoredItem> items;

  std::span<const StoredTag> Tags(const StoredRun& run) const {
    return {tags.data() + run.first, run.count};
  }
  std::span<const StoredItem> Items(const StoredLevel& level) const {
    return {items.data() + level.items.first, level.items.count};
  }
};

class Store {
 public:
  Store() = default;
  // The image must outlive the store.
  explicit Store(const FileImage& image);
  // A tree of nothing but a root, for additional data that are opened without their base data.
  static Store OnlyRoot(const FileImage& image);
  // To be asked once, before anything else.
  [[nodiscard]] KXStatus Check() const;

  uint32_t First() const { return first_; }
  uint32_t End() const { return first_ + static_cast<uint32_t>(nodes_.size()); }
  bool Has(uint32_t position) const { return position - first_ < nodes_.size(); }
  // The position must be there.
  const NodeEntry& Node(uint32_t position) const { return nodes_[position - first_]; }
  // Announces that the node, and the nearest ones above it, will be read.
  void Prefetch(uint32_t position) const {
    constexpr uint32_t kNear = 32, kInLine = 64 / sizeof(NodeEntry);
    for (uint32_t back = 0; back <= std::min(kNear, position - first_); back += kInLine) {
      __builtin_prefetch(&Node(position - back));
    }
  }
  // The same for a node's record.
  void PrefetchRecord(uint32_t position) const {
    uint64_t place = uint64_t{Node(position).record} * kRecordAlignment;
    if (place < records_.size()) __builtin_prefetch(&records_[place]);
  }
  // Whether the node's subtree ends where it can.
  bool EndIsSound(uint32_t position) const {
    uint32_t end = Node(position).end;
    return end > position && end <= End();
  }
  // Moves within this tree, from positions that are there. -2404, unreported, where there is
  // nothing.
  [[nodiscard]] KXStatus FirstChild(uint32_t position, uint32_t* child) const {
    if (!EndIsSound(position)) return Damaged("NODE");
    if (Node(position).end == position + 1) return kNoSuchPosition;
    if (Node(position + 1).parent != position) return Damaged("NODE");
    *child = position + 1;
    return 0;
  }
  // The node's parent must be in this tree too.
  [[nodiscard]] KXStatus NextSibling(uint32_t position, uint32_t* sibling) const {
    uint32_t parent = Node(position).parent, next = Node(position).end;
    if (!EndIsSound(position) || !Has(parent) || parent >= position) return Damaged("NODE");
    if (next == Node(parent).end) return kNoSuchPosition;
    if (!Has(next) || Node(next).parent != parent) return Damaged("NODE");
    *sibling = next;
    return 0;
  }

  [[nodiscard]] KXStatus ReadRecord(uint32_t position, StoredRecord* record) const;
  // Calls visit(object, level, tag, text number) for each text of the node, without keeping
  // anything: scans look at most nodes no further. *ranges tells that a range stands there too,
  // with texts of its own, and that levels may follow which were not visited.
  template <typename Visit>
  [[nodiscard]] KXStatus VisitTexts(uint32_t position, bool* ranges, Visit visit) const;
  // Appends the node's levels to the record, under the position and with flags added that its
  // caller gives.
  [[nodiscard]] KXStatus AddLevels(uint32_t position, uint32_t shown_position, uint16_t flags,
                                   StoredRecord& scratch, LL2Data* data) const;

  // False when the file is damaged there.
  bool Text(uint32_t number, std::string_view* text) const {
    if (size_t{number} + 1 >= text_offsets_.size()) return false;
    uint32_t begin = text_offsets_[number], end = text_offsets_[number + 1];
    if (begin > end || end > texts_.size() || end - begin > kMaxTextLength) return false;
    *text = {reinterpret_cast<const char*>(texts_.data()) + begin, end - begin};
    return true;
  }

  [[nodiscard]] KXStatus Damaged(const char* section) const { return image_->Damaged(section); }

 private:
  bool CopyTags(const StoredRecord& record, const StoredRun& run, ReusedList<LL2Tag>& tags) const;
  bool CopyRange(const StoredRecord& record, const StoredLevel& level, LL2Range& range) const;

  const FileImage* image_ = nullptr;
  uint32_t first_ = 0;
  std::span<const NodeEntry> nodes_;
  std::span<const uint8_t> records_;
  std::span<const uint32_t> text_offsets_;
  std::span<const uint8_t> texts_;
};

template <typename Visit>
KXStatus Store::VisitTexts(uint32_t position, bool* ranges, Visit visit) const {
  const NodeEntry& node = Node(position);
  uint64_t place = uint64_t{node.record} * kRecordAlignment;
  if (place >= records_.size()) return Damaged("RECS");
  ByteReader reader(records_.subspan(place));
  uint32_t object = node.object, level = node.level;
  for (unsigned left = reader.U8(); left > 0 && reader.Ok(); --left) {
    uint8_t form = reader.U8();
    for (unsigned tags = reader.U8(); tags > 0 && reader.Ok(); --tags) {
      uint32_t tag = reader.U8();
      RETURN_IF_ERROR(visit(object, level, tag, ReadV(reader)));
    }
    if ((form & kFormRange) != 0) {
      *ranges = true;
      return 0;
    }
    if (left == 1) break;
    if ((form & kFormMerged) != 0) reader.Skip(2 * sizeof(uint32_t));
    if ((form & kFormAncillary) != 0) reader.Skip(ReadV(reader));
    object = reader.U8();
    level = reader.U8();
    reader.Skip(sizeof(uint16_t));
  }
  return reader.Ok() ? 0 : Damaged("RECS");
}

}  // namespace datafiles
