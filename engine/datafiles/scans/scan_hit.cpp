/*
 * Turns the record of a node into the items of a hit. The text is first matched against the record
 * as a whole, and only if all words find a place is the path walked upwards to give each level one
 * item. Once a hit is accepted, its items serve to narrow the ranges in the record to the members
 * that were found.
 */
#include "engine/datafiles/scans/scan_hit.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"

namespace datafiles {
namespace {

// Whether the item is about the level, or about what its range stands for.
bool IsOf(const LL2MatchItem& item, uint16_t object, const LL2Level& level) {
  if (item.position != level.dwPos) return false;
  if (level.range.empty()) return item.object == object && item.level == level.number;
  // A match in a range names the element that the range stands for, not the range object, so the
  // level's own numbers would not agree.
  return std::ranges::any_of(level.range.items, [&](const LL2RangeItem& run) {
    return run.wObjType == item.object && run.wLevelNum == item.level;
  });
}

}  // namespace

LL2MatchItem PathItem(uint16_t object, const LL2Level& level) {
  DDFElementCode code{object, level.number, 0};
  if (!level.tags.empty()) code.tag = level.tags.front().number;
  // What the range stands for takes precedence over the level's own first tag. With neither, the
  // tag stays 0.
  if (!level.range.empty()) code = ElementOf(level.range.items.front());
  LL2MatchItem item{level.dwPos, code.object, code.level, code.tag};
  if ((level.wAdsFlags & kLevelDeliveryPoint) != 0) item.flags = kMatchDeliveryPoint;
  return item;
}

std::string_view ChooseFoundMembers(LL2Data& data, std::span<const LL2MatchItem> items) {
  LL2Object* ranges = data.FindObject(kRange);
  if (ranges == nullptr) return {};
  std::string_view first;
  for (const LL2MatchItem& item : items) {
    // A repeated match does not count for the text, so it must not narrow the range.
    if ((item.flags & kMatchMember) == 0 || (item.flags & kMatchRepeated) != 0) continue;
    for (LL2Level& level : ranges->levels) {
      if (level.dwPos != item.position) continue;
      ChooseMember(level.range, item.member);
      for (const LL2RangeItem& run : level.range.items) {
        bool found = run.wObjType == item.object && run.wLevelNum == item.level;
        // Items run from the deepest level up, so the first text found is that of the deepest
        // member.
        if (found && first.empty()) first = run.psMatch;
      }
    }
  }
  return first;
}

bool HitBuilder::Match() {
  MatchItems matches(memory_.found);
  ForEachLevel(memory_.data, [&](uint16_t object, const LL2Level& level) {
    if (level.dwPos > start_ || MayBeTyped(above_, object)) {
      text_.MatchLevel(memory_.data, object, level, matches);
    }
  });
  // On failure the items of an earlier hit are still in memory, so they may be used only after
  // true.
  if (text_.Choose(matches.All()) != text_.AllWords()) return false;

  // Of each level the item that counts goes first, all others behind the path.
  std::vector<LL2MatchItem>& items = memory_.items;
  items.clear();
  ForEachPathLevel(memory_.data, start_, [&](uint16_t object, const LL2Level& level) {
    LL2MatchItem* best = nullptr;
    for (LL2MatchItem& match : matches.All()) {
      if (match.position == kNoPosition || !IsOf(match, object, level)) continue;
      // The first match of the level is taken, unless it is repeated and a later one is not.
      if (best == nullptr ||
          ((best->flags & kMatchRepeated) != 0 && (match.flags & kMatchRepeated) == 0)) {
        best = &match;
      }
    }
    if (best == nullptr) {
      items.emplace_back() = PathItem(object, level);
      return;
    }
    items.push_back(*best);
    // Marked after the copy is made, so that the reported item keeps its position and the loop
    // below does not add it again.
    best->position = kNoPosition;  // taken
  });
  for (const LL2MatchItem& match : matches.All()) {
    // Matches at or above the start have helped to complete the text but get no item.
    if (match.position != kNoPosition && match.position > start_) items.push_back(match);
  }
  return true;
}

}  // namespace datafiles
