/*
 * Turns the words found in a record into the list of items that a hit reports. Match collects
 * candidates level by level, gives up unless the chosen ones cover all words, and then writes one
 * item for each level of the path, followed by the matches left over. ChooseFoundMember later uses
 * such items to pick the member of a range that was found.
 */
#include "engine/datafiles/scan_hit.h"

#include <algorithm>

#include "engine/datafiles/range.h"

namespace datafiles {
namespace {

constexpr size_t kMaxFound = 256;  // items of one record, repeated ones included

// Whether the item is about the level, or about what its range stands for.
bool IsOf(const LL2MatchItem& item, uint16_t object, const LL2Level& level) {
  if (item.position != level.dwPos) return false;
  // An item found in a range carries the object and level that the range stands for, so those of
  // the range level itself would not fit.
  if (level.range.empty()) return item.object == object && item.level == level.number;
  return std::any_of(level.range.items.begin(), level.range.items.end(),
                     [&](const LL2RangeItem& run) {
                       return run.wObjType == item.object && run.wLevelNum == item.level;
                     });
}

}  // namespace

// Stands in for a level of the path that no word matched. A range is described by its first run,
// whose tag number is a base: with base 10 and a first tag 2 the item's tag is 12.
LL2MatchItem PathItem(uint16_t object, const LL2Level& level) {
  LL2MatchItem item;
  item.position = level.dwPos;
  item.object = object;
  item.level = level.number;
  item.tag = level.tags.empty() ? 0 : level.tags.front().number;
  if (!level.range.empty()) {
    const LL2RangeItem& run = level.range.items.front();
    item.object = run.wObjType;
    item.level = run.wLevelNum;
    item.tag =
        static_cast<uint16_t>(run.wTagNumber + (run.ptTag.empty() ? 0 : run.ptTag.front().number));
  }
  if ((level.wAdsFlags & kLevelDeliveryPoint) != 0) item.flags = kMatchDeliveryPoint;
  return item;
}

// The view returned refers to psMatch inside `data` and ends when that changes. It is empty when
// no item leads to a range.
std::string_view ChooseFoundMember(LL2Data& data, std::span<const LL2MatchItem> items) {
  for (const LL2MatchItem& item : items) {
    if ((item.flags & kMatchMember) == 0 || (item.flags & kMatchRepeated) != 0) continue;
    LL2Object* ranges = data.FindObject(kRange);
    if (ranges == nullptr) break;
    for (LL2Level& level : ranges->levels) {
      if (level.dwPos != item.position) continue;
      ChooseMember(level.range, item.member);
      for (const LL2RangeItem& run : level.range.items) {
        if (run.wObjType == item.object && run.wLevelNum == item.level) return run.psMatch;
      }
    }
  }
  return {};
}

bool HitBuilder::Match() {
  std::vector<LL2MatchItem>& found = memory_.found;
  found.resize(kMaxFound);
  MatchItems matches(found);
  for (const LL2Object& object : memory_.data.objects) {
    for (const LL2Level& level : object.levels) {
      if (with_start_ || level.dwPos > start_) text_.MatchLevel(object.type, level, matches);
    }
  }
  if (text_.Choose(matches.All()) != text_.AllWords()) return false;

  // Of each level the item that counts goes first, all others behind the path.
  std::vector<LL2MatchItem>& items = memory_.items;
  items.clear();
  ForEachPathLevel(memory_.data, start_, [&](uint16_t object, const LL2Level& level) {
    LL2MatchItem item = PathItem(object, level);
    LL2MatchItem* best = nullptr;
    for (LL2MatchItem& match : matches.All()) {
      if (match.position == kNoPosition || !IsOf(match, object, level)) continue;
      // The first match wins, except that a repeated one gives way to the first that is not
      // repeated.
      if (best == nullptr ||
          ((best->flags & kMatchRepeated) != 0 && (match.flags & kMatchRepeated) == 0)) {
        best = &match;
      }
    }
    if (best != nullptr) {
      item = *best;
      // Keeps the match from being used for another level at the same position and from being
      // appended again below.
      best->position = kNoPosition;  // taken
    }
    items.push_back(item);
  });
  for (const LL2MatchItem& match : matches.All()) {
    if (match.position != kNoPosition && match.position > start_) items.push_back(match);
  }
  return true;
}

}  // namespace datafiles
