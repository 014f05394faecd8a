// Writes the files that the engine searches: CODE.dts with CODE.tpx, and NAME.ads. The address tree
// is given node by node in its final order; sorting, flags and placeholders are the caller's work.
// The formats stand in engine/datafiles/tree/file_format.h.
//
//   StoreTree tree;
//   tree.Add(1, town);      // a record with the node's own levels only
//   tree.Add(2, street);
//   tree.Add(3, premise);
//   WriteBaseSet(tree, {.name = "GBR", .date = 20260315, .build = 1, .settings = text}, files);
//
// A tree takes about 60 bytes a node and every distinct text once.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/tree/file_format.h"
#include "engine/datafiles/tree/store.h"
#include "tools/lldbuild/output_files.h"
#include "tools/lldbuild/text_table.h"

namespace lldbuild {

class StoreTree {
 public:
  // A base tree; its root is there.
  StoreTree();
  // The tree of an additional set, which hangs below nodes of the base tree. That must stay
  // unchanged.
  explicit StoreTree(const StoreTree& base);

  // Adds the next node, depth first: below the last one of the depth before, the root having depth
  // 0. In an additional tree depth 1 hangs below the base node last named. The record holds the
  // levels of this node: numbers, flags, tags, ranges, ancillary bytes and merged positions are
  // written, the rest of it is not looked at. Returns the node's position.
  uint32_t Add(unsigned depth, const LL2Data& levels);
  // Makes room, when it is known how many nodes will come.
  void Reserve(size_t nodes);
  // Names the base node for depth 1; base nodes come in ascending order.
  void HangBelow(uint32_t base_position);

  uint32_t First() const { return first_; }
  uint32_t End() const { return first_ + static_cast<uint32_t>(nodes_.size()); }
  // End, parent, object, level number and flags of a node; its record is not yet placed.
  const datafiles::NodeEntry& Node(uint32_t position) const { return nodes_[position - first_]; }
  // Calls visit(code, text) for each text of a node; those around the members of a run are none.
  template <typename Visit>
  void ForEachElement(uint32_t position, Visit visit) const {
    for (const Level& level : Levels(position)) {
      for (const datafiles::StoredTag& tag :
           std::span(tags_).subspan(level.first_tag, level.tag_count)) {
        visit(DDFElementCode{level.object, level.number, tag.number}, texts_[tag.text]);
      }
    }
  }
  // Calls visit(code, pattern, run, members) for each element that a run of the node stands for.
  // The pattern is its text around the number, or empty; of the run only the numbers are filled in.
  template <typename Visit>
  void ForEachRun(uint32_t position, Visit visit) const {
    for (const Level& level : Levels(position)) {
      if (level.more == kNoMore) continue;
      const More& range = more_[level.more];
      for (const auto& item : std::span(items_).subspan(range.first_item, range.item_count)) {
        LL2RangeItem run;
        run.bIsNumeric = item.numeric;
        run.dwStep = static_cast<int32_t>(item.step);
        run.dwNum = item.start;
        run.bySize = item.width;
        const DDFElementCode code = {item.object, item.level, item.tag};
        if (item.tags.count == 0) visit(code, std::string_view(), run, range.range_count);
        for (const auto& tag : std::span(tags_).subspan(item.tags.first, item.tags.count)) {
          visit(
              DDFElementCode{code.object, code.level, static_cast<uint16_t>(code.tag + tag.number)},
              texts_[tag.text], run, range.range_count);
        }
      }
    }
  }
  // How many members the node's run has, if it stands for that object; 0 for no such run.
  uint32_t RunMembers(uint32_t position, uint16_t object) const;

  // What was given to Add that no file can hold; empty: nothing. Such a tree is not written.
  const std::string& Error() const { return error_; }

 private:
  friend class RecordWriter;
  friend class WordWriter;
  friend void AddLinkSections(const StoreTree& tree, class Sections& sections);

  // A level as the tree keeps it; the first one of each node stands at NodeEntry::record.
  struct Level {
    uint8_t object, number, tag_count;
    uint16_t flags;
    uint32_t first_tag;
    uint32_t ancillary;  // in ancillary_
    uint32_t more;       // in more_; kNoMore without a range and when it is not merged
  };
  struct More {
    uint32_t merged = 0, member = datafiles::kNoMember;
    uint8_t range_kind = 0;
    uint32_t range_count = 0, first_item = 0, item_count = 0;
  };
  static constexpr uint32_t kNoMore = 0xFFFFFFFF;

  std::span<const Level> Levels(uint32_t position) const;
  uint32_t Text(std::string_view text);
  uint32_t AddTags(const datafiles::ReusedList<LL2Tag>& tags);
  uint32_t AddMore(const LL2Level& level);
  void AddItem(const LL2Range& range, const LL2RangeItem& item);
  void Require(bool fits, const char* what);

  const StoreTree* base_ = nullptr;
  uint32_t first_ = 0;
  uint32_t anchor_ = 0;
  unsigned anchor_depth_ = 0;
  std::vector<uint32_t> open_;  // the last node of each depth
  std::vector<datafiles::NodeEntry> nodes_;
  std::vector<Level> levels_;
  std::vector<datafiles::StoredTag> tags_;
  std::vector<datafiles::StoredItem> items_;
  std::vector<More> more_;
  ByteRuns ancillary_;
  TextTable texts_;
  std::string error_;
};

struct SetDescription {
  std::string name;  // at most 8 characters; also the name of the files
  std::string key;   // of an additional set, at most 3 characters
  bool suppression = false;
  uint32_t date = 0;   // year x 10000 + month x 100 + day
  uint64_t build = 0;  // the same for a base set and its additional sets, new for each release
  std::string_view settings;  // ini text
  std::string_view typedown;  // content of section TIXI; none: no section
};

[[nodiscard]] KXStatus WriteBaseSet(const StoreTree& tree, const SetDescription& set,
                                    OutputFiles& files);
[[nodiscard]] KXStatus WriteAdditionalSet(const StoreTree& tree, const SetDescription& set,
                                          OutputFiles& files);

}  // namespace lldbuild
