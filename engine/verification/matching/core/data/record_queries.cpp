/*
 * Finds levels in a record by their position, cuts levels out of it, and looks one step down in
 * the tree. Inside a record a greater position means a deeper level, so the deepest one is a
 * maximum and pruning is a comparison of numbers. 0 stands for no position throughout. The cutting
 * functions change the record they are given.
 */
#include "engine/verification/matching/core/data/record_queries.h"

#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/datafiles/search_instance.h"

namespace {

constexpr uint16_t kAddressEndFlags =
    datafiles::kLevelDeliveryPoint | datafiles::kLevelAdditionalEnd;

template <typename Test>
void RemoveLevelsIf(LL2Data& data, Test test) {
  for (LL2Object& object : data.objects) object.levels.RemoveIf(test);
  // Objects without levels have to go as well: SLGScorePruneFlaggedItems takes an empty object
  // list to mean that nothing is left.
  data.objects.RemoveIf([](const LL2Object& object) { return object.levels.empty(); });
}

}  // namespace

const LL2Level* SLGFindLevelByPosition(const LL2Data& data, uint32_t position, uint16_t* object) {
  for (const LL2Object& owner : data.objects) {
    for (const LL2Level& level : owner.levels) {
      if (level.dwPos != position) continue;
      if (object != nullptr) *object = owner.type;
      return &level;
    }
  }
  return nullptr;
}

const LL2Level* SLGFindLastLevel(const LL2Data& data, uint16_t* object) {
  return SLGFindLevelByPosition(data, SLGGetLastPosition(data), object);
}

uint32_t SLGGetLevelPosition(const LL2Data& data, uint16_t object, uint16_t level) {
  const LL2Level* found = data.FindLevel(object, level);
  return found != nullptr ? found->dwPos : 0;
}

uint32_t PositionOfBuilding(const LL2Data& data, uint16_t first_flat_level) {
  uint32_t building = 0;
  // Goes from the level above the first flat level up to level 0 and stops at the first that has a
  // position. For 3 it tries 2, 1 and 0; the max makes 0 behave like 1, so that level 0 is still
  // tried.
  for (uint16_t level = std::max<uint16_t>(first_flat_level, 1); building == 0 && level-- > 0;) {
    building = SLGGetLevelPosition(data, datafiles::kPremise, level);
  }
  return building;
}

uint32_t PositionOfHouse(const LL2Data& data) {
  // The order is one of preference: a firm in a numbered house gives the position of the house,
  // and its own only when there is no premise or range.
  for (const uint16_t object : {datafiles::kPremise, datafiles::kRange, datafiles::kOrganisation}) {
    const LL2Object* house = data.FindObject(object);
    if (house != nullptr && !house->levels.empty()) return house->levels.back().dwPos;
  }
  return 0;
}

uint32_t PositionOfRoad(const LL2Data& data) {
  const uint32_t house = PositionOfHouse(data);
  uint32_t road = 0;
  for (const uint16_t object : {datafiles::kPlace, datafiles::kStreet, datafiles::kPostcode}) {
    const LL2Object* found = data.FindObject(object);
    if (found == nullptr) continue;
    for (const LL2Level& level : found->levels) {
      // Only levels above the house count. With the street at 2 and the house at 5, a postcode at
      // 3 gives 3, but one at 6 lies below the house and leaves 2. Without a house the limit is 0
      // and so is the result.
      if (level.dwPos < house) road = std::max(road, level.dwPos);
    }
  }
  return road;
}

bool matching::LevelHolds(uint16_t object, const LL2Level& level, const DDFElementCode& element) {
  if (object == element.object && level.number == element.level) return true;
  return std::ranges::any_of(level.range.items, [&](const LL2RangeItem& run) {
    return run.wObjType == element.object && run.wLevelNum == element.level;
  });
}

uint32_t SLGGetLastPosition(const LL2Data& data) {
  uint32_t last = 0;
  datafiles::ForEachLevel(
      data, [&](uint16_t, const LL2Level& level) { last = std::max(last, level.dwPos); });
  return last;
}

bool SLGPositionHasFlags(const LL2Data& data, uint32_t position, uint16_t flags) {
  const LL2Level* level = SLGFindLevelByPosition(data, position);
  return level != nullptr && (level->wAdsFlags & flags) != 0;
}

bool SLGIsPositionSpecial(const LL2Data& data, uint32_t position) {
  uint16_t object = 0;
  const LL2Level* level = SLGFindLevelByPosition(data, position, &object);
  if (level == nullptr) return false;
  // A placeholder ends an address whatever its flags are.
  return (level->wAdsFlags & kAddressEndFlags) != 0 || object == datafiles::kPlaceholder;
}

bool SLGIsPositionRangeMember(const LL2Data& data, uint32_t position, bool* is_range,
                              bool* has_member) {
  *is_range = *has_member = false;
  if (!SLGIsPositionSpecial(data, position)) return false;

  // The check above has shown that a level with this position exists, so the pointer cannot be
  // null here.
  const LL2Range& range = SLGFindLevelByPosition(data, position)->range;
  *is_range = !range.empty();
  *has_member = *is_range && !range.items.front().psMatch.empty();
  return true;
}

uint32_t SLGRangeMemberIndex(const LL2Range& range, bool skip_blank) {
  // Runs backwards, so that the last run with a text decides. An empty range skips the loop.
  for (size_t i = range.items.size(); i-- > 0;) {
    const LL2RangeItem& run = range.items[i];
    if (run.psMatch.empty() || (skip_blank && run.psMatch == " ")) continue;
    return datafiles::MemberOfText(range, run, run.psMatch);
  }
  return datafiles::kNoMember;
}

void SLGRecordRemoveObjects(LL2Data& data, uint32_t objects) {
  for (LL2Object& object : data.objects) {
    object.levels.RemoveIf([&](const LL2Level& level) {
      const bool is_range = !level.range.empty();
      // A level with a range is judged by the object type of its first run, not by the object that
      // owns it. Bit n stands for type n, and the shift is done before the & 1.
      return (objects >> (is_range ? level.range.items.front().wObjType : object.type) & 1) != 0;
    });
  }
  data.objects.RemoveIf([](const LL2Object& object) { return object.levels.empty(); });
}

void SLGScorePruneItemsAfter(LL2Data& data, uint32_t position) {
  RemoveLevelsIf(data, [&](const LL2Level& level) { return level.dwPos > position; });
}

uint32_t SLGScorePruneFlaggedItems(LL2Data& data, const LL2Data& base) {
  RemoveLevelsIf(data, [](const LL2Level& level) {
    return (level.wAdsFlags & datafiles::kLevelSuppressed) != 0;
  });
  // The data set is cleared even if no level carried the flag.
  data.data_set.clear();
  return SLGGetLastPosition(data.objects.empty() ? base : data);
}

KXStatus matching::EndOfWalk(KXStatus status) {
  return status == datafiles::kNoSuchPosition ? 0 : status;
}

KXStatus SLGDataProbeFirstChild(const LL2Search& tree, uint32_t position,
                                matching::FirstChild* child) {
  using matching::FirstChild;
  const datafiles::JoinedTree& nodes = tree.Tree();
  // The mark is the callers' own and no part of a position in the tree, so it has to go before the
  // tree is asked.
  position &= ~datafiles::kPositionMark;
  *child = FirstChild::kOther;
  if (nodes.PartOf(position) == nullptr) return 0;

  uint32_t below = 0;
  // Any status but 0 gives kNone. The end of a walk then becomes 0 in the return value, while a
  // real error is passed on, so callers must look at the status before they use the child.
  const KXStatus status = nodes.FirstChild(position, &below);
  if (status != 0) {
    *child = FirstChild::kNone;
  } else if (nodes.Object(below) == datafiles::kPlaceholder) {
    *child = FirstChild::kPlaceholder;
  }
  return matching::EndOfWalk(status);
}
