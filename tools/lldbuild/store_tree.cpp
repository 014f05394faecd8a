/*
 * Collects the nodes of a store in flat lists that refer to each other by index: nodes to levels,
 * levels to texts and runs. Nodes come parents first, one for each call of Add, and open_ holds
 * the path down to the latest one. A tree on top of a base counts its positions on from there, and
 * HangBelow names the base node for those that follow. Failures do not interrupt the caller: the
 * first one stays in error_, and from then on Add stores no more nodes.
 */
#include <algorithm>

#include "engine/datafiles/tree/file_format.h"
#include "tools/lldbuild/write_store.h"

namespace lldbuild {

using namespace datafiles;

// The empty text goes in first and so gets number 0. The root is at position 0, which is also the
// first entry of open_.
StoreTree::StoreTree() {
  Text("");
  nodes_.push_back({1, kNoPosition, 0, kRootObject, 0, 0});
  open_.push_back(0);
}

// Has no root node of its own. The 0 in open_ stands for a position of the base, which Add leaves
// untouched.
StoreTree::StoreTree(const StoreTree& base) : base_(&base), first_(base.End()) {
  Text("");
  open_.push_back(0);
}

// Most nodes have one level with one text.
void StoreTree::Reserve(size_t nodes) {
  nodes_.reserve(nodes);
  levels_.reserve(nodes);
  tags_.reserve(nodes + nodes / 4);
}

// Keeps the first error, since later ones may just follow from it.
void StoreTree::Require(bool fits, const char* what) {
  if (!fits && error_.empty()) error_ = what;
}

// Base nodes must be named in rising order, though one may come twice. Cutting open_ to one entry
// makes the next node start at depth 1 again. The loop counts the steps up to the root, so that
// Add can limit the depth of both trees together.
void StoreTree::HangBelow(uint32_t base_position) {
  Require(base_ != nullptr && base_position < first_ && base_position >= anchor_,
          "base nodes out of order");
  anchor_ = base_position;
  anchor_depth_ = 0;
  open_.resize(1);
  for (uint32_t node = base_position; node != 0; node = base_->Node(node).parent) ++anchor_depth_;
}

uint32_t StoreTree::Add(unsigned depth, const LL2Data& levels) {
  uint32_t position = End();
  // A node may be at most one deeper than the latest. With 0, 5 and 6 open, depths 1 to 3 are
  // possible.
  Require(depth >= 1 && depth <= open_.size() && anchor_depth_ + depth <= kMaxDepth,
          "node at a depth that cannot be");
  Require(position < kPositionMark, "too many nodes");
  if (!error_.empty()) return position;

  // Closes what is as deep as the new node or deeper. With 0, 5 and 6 open, depth 2 leaves 0 and
  // 5, and 5 becomes the parent.
  open_.resize(depth);
  NodeEntry node = {position + 1, open_.back(), static_cast<uint32_t>(levels_.size()), 0, 0, 0};
  if (depth == 1) node.parent = anchor_;
  size_t first_level = levels_.size();
  for (const LL2Object& object : levels.objects) {
    for (const LL2Level& level : object.levels) {
      // Type and number are stored in one byte each, and a larger value would be cut off.
      Require(object.type < kObjectTypes && level.number <= 255, "element that cannot be stored");
      levels_.push_back({static_cast<uint8_t>(object.type), static_cast<uint8_t>(level.number),
                         static_cast<uint8_t>(level.tags.size()), level.wAdsFlags,
                         AddTags(level.tags), ancillary_.Add(level.ancillary), AddMore(level)});
    }
  }
  size_t count = levels_.size() - first_level;
  Require(count >= 1 && count <= kMaxNodeLevels, "node without levels or with too many");
  if (!error_.empty()) return position;
  node.object = levels_[first_level].object;
  node.level = levels_[first_level].number;
  node.flags = levels_[first_level].flags;
  nodes_.push_back(node);
  open_.push_back(position);
  // The end of a node is the position behind its last descendant, so every open node grows with
  // the new one. Adding 7 below 0 and 5 sets all three ends to 8. Positions before first_ belong
  // to the base and are skipped.
  for (uint32_t above : open_) {
    if (above >= first_) nodes_[above - first_].end = position + 1;
  }
  return position;
}

std::span<const StoreTree::Level> StoreTree::Levels(uint32_t position) const {
  size_t index = position - first_;
  size_t begin = nodes_[index].record;
  // A node stores just where its levels begin. They end where those of the next node begin, or
  // with the list for the last node.
  size_t end = index + 1 < nodes_.size() ? nodes_[index + 1].record : levels_.size();
  return {levels_.data() + begin, end - begin};
}

uint32_t StoreTree::RunMembers(uint32_t position, uint16_t object) const {
  for (const Level& level : Levels(position)) {
    // A merged level has an entry in more_ even without a run, hence the test for items.
    if (level.more == kNoMore || more_[level.more].item_count == 0) continue;
    const More& run = more_[level.more];
    // The first item alone decides whether the run is of this object. A count of 0 is given as 1,
    // because 0 tells the caller that there is no such run.
    if (items_[run.first_item].object == object) return std::max(run.range_count, 1u);
  }
  return 0;
}

uint32_t StoreTree::Text(std::string_view text) {
  Require(text.size() <= kMaxTextLength, "text of more than 1023 bytes");
  return texts_.Add(text);
}

uint32_t StoreTree::AddTags(const ReusedList<LL2Tag>& tags) {
  // Text() adds nothing to tags_, so the texts of one level lie in a row and the first place and
  // the count are enough to find them.
  auto first = static_cast<uint32_t>(tags_.size());
  Require(tags.size() <= 255, "too many texts in one level");
  for (const LL2Tag& tag : tags) {
    Require(tag.number <= 255, "element that cannot be stored");
    tags_.push_back({static_cast<uint8_t>(tag.number), Text(tag.sTagData)});
  }
  return first;
}

uint32_t StoreTree::AddMore(const LL2Level& level) {
  bool merged = (level.wAdsFlags & kLevelMerged) != 0;
  if (!merged && level.range.empty()) return kNoMore;
  More more;
  if (merged) {
    more.merged = level.dwMergedDplPos;
    more.member = level.dwMergedRangeOffset;
  }
  const LL2Range& range = level.range;
  more.range_kind = static_cast<uint8_t>(range.dwType);
  more.range_count = range.dwCount;
  // Taken before the items are added. AddItem appends one entry at a time, so the run lies in a
  // row from here.
  more.first_item = static_cast<uint32_t>(items_.size());
  more.item_count = static_cast<uint32_t>(range.items.size());
  Require(range.dwType <= LL2Range::kHasSuffixes && range.dwCount <= kMaxRangeMembers &&
              range.items.size() <= kMaxRangeItems,
          "range that cannot be stored");
  for (const LL2RangeItem& item : range.items) AddItem(range, item);
  more_.push_back(more);
  return static_cast<uint32_t>(more_.size() - 1);
}

void StoreTree::AddItem(const LL2Range& range, const LL2RangeItem& item) {
  // A step of 0 would not lead from one member to the next. The other limits keep the values
  // within the narrow fields below.
  Require(item.dwStep >= 1 && item.bySize <= kMaxNumberWidth && item.wObjType < kObjectTypes &&
              item.wLevelNum <= 255 && item.wTagNumber <= 255,
          "range that cannot be stored");
  StoredItem stored = {};
  stored.numeric = item.bIsNumeric;
  stored.child = range.bIsChildI;
  stored.step = static_cast<uint32_t>(item.dwStep);
  stored.start = item.dwNum;
  stored.width = item.bySize;
  stored.object = static_cast<uint8_t>(item.wObjType);
  stored.level = static_cast<uint8_t>(item.wLevelNum);
  stored.tag = static_cast<uint8_t>(item.wTagNumber);
  stored.tags = {AddTags(item.ptTag), static_cast<uint32_t>(item.ptTag.size())};
  // The same extra fields hold four numbers for fractions or two text numbers for suffixes. The
  // range_kind of the run tells which, so it must be stored along with the items.
  if (range.dwType == LL2Range::kHasFractions) {
    stored.extra[0] = item.wStartNumerator;
    stored.extra[1] = item.wStartDenominator;
    stored.extra[2] = item.wEndNumerator;
    stored.extra[3] = item.wEndDenominator;
  } else if (range.dwType == LL2Range::kHasSuffixes) {
    stored.extra[0] = Text(item.psStartSuffix);
    stored.extra[1] = Text(item.psEndSuffix);
  }
  items_.push_back(stored);
}

}  // namespace lldbuild
