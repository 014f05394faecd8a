/*
 * Shortens, unites and condenses address records in place, and copies out the levels that a
 * further step has to carry along. Cutting and joining ranges share one step that turns a level
 * standing for a range member into the choice of that range: cutting takes it before the level is
 * dropped, joining after the runs are together. Merging fills gaps only, so matches and choices
 * that the receiving record has already win over those of the other.
 */
#include "engine/datafiles/records/merge.h"

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "kernel/error.h"

namespace {

using datafiles::kRange;

// Order counts, match numbers do not: levels that differ just in what a search matched are the
// same, and TakeChoices can then fill the number in.
bool SameTexts(const LL2Level& a, const LL2Level& b) {
  return std::ranges::equal(a.tags, b.tags, [](const LL2Tag& x, const LL2Tag& y) {
    return x.number == y.number && x.sTagData == y.sTagData;
  });
}

// A node of the tree is known by its position; what the engines added to a record has none.
LL2Level* FindSameLevel(LL2Object& object, const LL2Level& level) {
  for (LL2Level& candidate : object.levels) {
    if (candidate.number != level.number || candidate.dwPos != level.dwPos) continue;
    if (level.dwPos != 0 || SameTexts(candidate, level)) return &candidate;
  }
  return nullptr;
}

void TakeChoices(LL2Level& level, const LL2Level& other) {
  for (const LL2Tag& tag : other.tags) {
    // Tags that the level lacks are not added. A match number of 0 is a real choice and stays;
    // 0xFFFF against 1 on the other side becomes 1.
    LL2Tag* own = level.FindTag(tag.number);
    if (own != nullptr && own->wMatchNum == datafiles::kUnmatched) own->wMatchNum = tag.wMatchNum;
  }
  size_t count = std::min(level.range.items.size(), other.range.items.size());
  for (size_t i = 0; i < count; ++i) {
    std::string& own = level.range.items[i].psMatch;
    if (own.empty()) own = other.range.items[i].psMatch;
  }
}

// A level that stands for a member of a range makes it the range's choice.
void ChooseMergedMember(LL2Data& data, const LL2Level& merged) {
  LL2Object* ranges = data.FindObject(kRange);
  if (ranges == nullptr || (merged.wAdsFlags & datafiles::kLevelMerged) == 0 ||
      merged.dwMergedRangeOffset == datafiles::kNoMember) {
    return;
  }
  for (LL2Level& level : ranges->levels) {
    if (level.dwPos == merged.dwMergedDplPos) {
      datafiles::ChooseMember(level.range, merged.dwMergedRangeOffset);
    }
  }
}

// Whether no other node of the record lies between two of its positions.
bool AreNeighbours(const LL2Data& data, uint32_t above, uint32_t below) {
  // Strictly smaller, so a range is never its own neighbour. Ranges at 5 and 6 qualify; 5 and 7 do
  // not while a level has position 6.
  bool neighbours = above < below;
  datafiles::ForEachLevel(data, [&](uint16_t, const LL2Level& level) {
    if (level.dwPos > above && level.dwPos < below) neighbours = false;
  });
  return neighbours;
}

bool RunInParallel(const LL2Range& a, const LL2Range& b) {
  auto stands_for_other_object = [&](const LL2RangeItem& item) {
    return std::ranges::none_of(
        b.items, [&](const LL2RangeItem& other) { return other.wObjType == item.wObjType; });
  };
  // all_of holds for a list without items, so emptied ranges have to be ruled out first. Houses
  // and postcodes of 10 members each run in parallel; two runs of houses do not.
  return !a.empty() && !b.empty() && a.dwCount == b.dwCount &&
         std::ranges::all_of(a.items, stands_for_other_object);
}

}  // namespace

void datafiles::CutData(LL2Data& data, uint32_t position) {
  datafiles::ForEachLevel(data, [&](uint16_t, const LL2Level& level) {
    if (level.dwPos > position) ChooseMergedMember(data, level);
  });
  // Backwards, so that removing an object leaves the indexes still to be visited unchanged. Levels
  // without a position have 0 and survive a cut at any position.
  for (size_t i = data.objects.size(); i-- > 0;) {
    LL2Object& object = data.objects[i];
    object.levels.RemoveIf([&](const LL2Level& level) { return level.dwPos > position; });
    if (object.levels.empty()) data.objects.Remove(&object);
  }
}

void datafiles::MergeData(LL2Data& data, const LL2Data& other) {
  if (data.data_set.empty()) {
    data.data_set = other.data_set;
    data.position_base = other.position_base;
  }
  if (data.position_limit == 0) data.position_limit = other.position_limit;

  KXAllocating what("allocating level");
  for (const LL2Object& object : other.objects) {
    LL2Object* own = data.FindObject(object.type);
    for (const LL2Level& level : object.levels) {
      LL2Level* same = own != nullptr ? FindSameLevel(*own, level) : nullptr;
      // Merging a record with itself ends here for each level, so nothing is added to the lists
      // being walked.
      if (same != nullptr) {
        TakeChoices(*same, level);
        continue;
      }
      // Every candidate of a search is merged with its street, so the level is copied into memory
      // that the record has kept; UFAppendLevelCopy would make a new one.
      if (own == nullptr) own = &data.objects.Add();
      own->type = object.type;
      LL2Level& added = own->levels.Add() = level;
      if (object.type == kRange) added.tags.Clear();
    }
  }
  datafiles::SortByDepth(data);
}

LL2Data datafiles::CarriedLevels(const LL2Data& data) {
  LL2Data carried;
  for (const LL2Object& object : data.objects) {
    if (object.type == kPlaceholder) continue;
    for (const LL2Level& level : object.levels) {
      if (level.dwPos != 0 && (level.wAdsFlags & kLevelAdditional) == 0) continue;
      UFAppendLevelCopy(carried, level, object.type);
      // The code and bounds of the data set come along only with a level that has a position in
      // it.
      if (level.dwPos == 0) continue;
      carried.data_set = data.data_set;
      carried.position_base = data.position_base;
      carried.position_limit = data.position_limit;
    }
  }
  return carried;
}

void LL2MergeRangeLevels(LL2Data& data) {
  LL2Object* ranges = data.FindObject(kRange);
  if (ranges == nullptr) return;
  for (LL2Level& below : ranges->levels) {
    for (LL2Level& above : ranges->levels) {
      if (!AreNeighbours(data, above.dwPos, below.dwPos) ||
          !RunInParallel(above.range, below.range)) {
        continue;
      }
      // The two levels differ, as AreNeighbours holds, so the list being walked is not the one
      // that grows. Equal member counts keep the dwCount of the lower range valid for the items it
      // takes over.
      for (LL2RangeItem& item : above.range.items) below.range.items.Add() = std::move(item);
      above.range.Clear();
    }
  }
  datafiles::ForEachLevel(
      data, [&](uint16_t, const LL2Level& level) { ChooseMergedMember(data, level); });
}
