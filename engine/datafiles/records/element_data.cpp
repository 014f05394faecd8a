#include "engine/datafiles/records/element_data.h"

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace {

using datafiles::FirstName;
using datafiles::kRange;
using kernel::ElementsAgree;

bool HasOfficialName(const LL2Level& level) {
  return std::ranges::any_of(level.tags,
                             [](const LL2Tag& tag) { return !FirstName(tag.sTagData).empty(); });
}

// Whether the range stands for the element, which a run without texts does by its number alone.
bool StandsFor(const LL2RangeItem& item, const DDFElementCode& code) {
  if (item.ptTag.empty()) {
    return ElementsAgree(code, {item.wObjType, item.wLevelNum, item.wTagNumber});
  }
  return std::ranges::any_of(item.ptTag, [&](const LL2Tag& tag) {
    auto number = static_cast<uint16_t>(item.wTagNumber + tag.number);
    return ElementsAgree(code, {item.wObjType, item.wLevelNum, number});
  });
}

bool StandsFor(const LL2Range& range, const DDFElementCode& code) {
  return std::ranges::any_of(range.items,
                             [&](const LL2RangeItem& item) { return StandsFor(item, code); });
}

bool HasRangeFor(const LL2Data& data, const DDFElementCode& code) {
  const LL2Object* ranges = data.FindObject(kRange);
  return ranges != nullptr && std::ranges::any_of(ranges->levels, [&](const LL2Level& level) {
           return StandsFor(level.range, code);
         });
}

void RemoveLevel(LL2Data& data, LL2Object& object, LL2Level& level) {
  object.levels.Remove(&level);
  if (object.levels.empty()) data.objects.Remove(&object);
}

}  // namespace

void LL2RangeItem::Clear() {
  dwStep = 1;
  byIxType = 0;
  bIsNumeric = true;
  dwNum = bySize = 0;
  wObjType = wLevelNum = wTagNumber = 0;
  ptTag.Clear();
  wStartNumerator = wStartDenominator = wEndNumerator = wEndDenominator = 0;
  psMatch.clear();
  psStartSuffix.clear();
  psEndSuffix.clear();
}

void LL2Range::Clear() {
  dwType = dwCount = 0;
  bIsChildI = false;
  items.Clear();
}

const LL2Tag* LL2Level::FindTag(uint16_t tag) const {
  for (const LL2Tag& candidate : tags) {
    if (candidate.number == tag) return &candidate;
  }
  return nullptr;
}

void LL2Level::Clear() {
  static_cast<datafiles::LevelData&>(*this) = {};
  number = 0;
  ancillary.clear();
  tags.Clear();
  range.Clear();
}

const LL2Level* LL2Object::FindLevel(uint16_t level) const {
  for (const LL2Level& candidate : levels) {
    if (candidate.number == level) return &candidate;
  }
  return nullptr;
}

void LL2Object::Clear() {
  type = 0;
  levels.Clear();
}

const LL2Object* LL2Data::FindObject(uint16_t type) const {
  for (const LL2Object& candidate : objects) {
    if (candidate.type == type) return &candidate;
  }
  return nullptr;
}
const LL2Level* LL2Data::FindLevel(uint16_t type, uint16_t level) const {
  const LL2Object* object = FindObject(type);
  return object != nullptr ? object->FindLevel(level) : nullptr;
}

void LL2Data::Clear() {
  objects.Clear();
  data_set.clear();
  position_base = position_limit = 0;
}

datafiles::ElementSlot UFFindOrAddElementSlot(LL2Data& data, const DDFElementCode& code) {
  datafiles::ElementSlot slot = {};
  slot.object = data.FindObject(code.object);
  if (slot.object == nullptr) {
    KXAllocating what("Couldn't create new object");
    slot.object = &data.objects.Add();
    slot.object->type = code.object;
  }
  slot.level = slot.object->FindLevel(code.level);
  if (slot.level == nullptr) {
    KXAllocating what("Couldn't create new level");
    slot.level = &slot.object->levels.Add();
    slot.level->number = code.level;
  }
  if (code.object != datafiles::kPlaceholder && slot.level->FindTag(code.tag) == nullptr) {
    KXAllocating what("Couldn't create new tag");
    slot.new_tag = &slot.level->tags.Add();
    slot.new_tag->number = code.tag;
  }
  return slot;
}

LL2Level& UFAddElement(LL2Data& data, const DDFElementCode& code, std::string_view text,
                       uint16_t wMatchNum, datafiles::LevelData level,
                       std::span<const uint8_t> ancillary) {
  KXAllocating what("Couldn't create new tag");
  std::string copy(text);  // before a new slot moves the record's own texts
  datafiles::ElementSlot slot = UFFindOrAddElementSlot(data, code);
  if (slot.new_tag != nullptr) {
    slot.new_tag->sTagData = std::move(copy);
    slot.new_tag->wMatchNum = wMatchNum;
  }
  UFSetLevelData(*slot.level, level, ancillary);
  return *slot.level;
}

void UFSetLevelData(LL2Level& level, const datafiles::LevelData& data,
                    std::span<const uint8_t> ancillary) {
  uint32_t position = data.dwPos != 0 ? data.dwPos : level.dwPos;
  static_cast<datafiles::LevelData&>(level) = data;
  level.dwPos = position;
  if (level.ancillary.empty() && !ancillary.empty()) {
    KXAllocating what("Couldn't create ancillary data");
    level.ancillary.assign(ancillary.begin(), ancillary.end());
  }
}

LL2Level& LL2AddAddressElement(LL2Data& data, uint32_t position, const DDFElementCode& code,
                               std::string_view text) {
  KXAllocating what("Couldn't add address element to data structure");
  std::string copy(text);
  datafiles::ElementSlot slot = UFFindOrAddElementSlot(data, code);
  LL2Tag* tag = slot.new_tag != nullptr ? slot.new_tag : slot.level->FindTag(code.tag);
  if (tag != nullptr) tag->sTagData = std::move(copy);
  if (position != 0) slot.level->dwPos = position;
  return *slot.level;
}

LL2Level& UFAppendLevelCopy(LL2Data& data, const LL2Level& source, uint16_t object,
                            bool copy_ancillary) {
  KXAllocating what("allocating level");
  LL2Level copy = source;
  if (!copy_ancillary) copy.ancillary.clear();
  if (object == kRange) copy.tags.Clear();
  LL2Object* target = data.FindObject(object);
  if (target == nullptr) {
    KXAllocating new_object("allocating object");
    target = &data.objects.Add();
    target->type = object;
  }
  return target->levels.Add() = std::move(copy);
}

const LL2Tag* LL2FindTag(const LL2Data& data, const DDFElementCode& code) {
  const auto is_meant = [](uint16_t wanted, uint16_t own) {
    return wanted == own || wanted == kAnyElement;
  };
  for (const LL2Object& object : data.objects) {
    if (!is_meant(code.object, object.type)) continue;
    for (const LL2Level& level : object.levels) {
      if (!is_meant(code.level, level.number)) continue;
      for (const LL2Tag& tag : level.tags) {
        if (is_meant(code.tag, tag.number)) return &tag;
      }
    }
  }
  return nullptr;
}

bool LL2HasTag(const LL2Data& data, const DDFElementCode& code) {
  const LL2Tag* tag = LL2FindTag(data, code);
  return (tag != nullptr && !tag->sTagData.empty()) || HasRangeFor(data, code);
}

bool LL2HasRangeFor(const LL2Data& data, uint16_t level, uint16_t tag) {
  return HasRangeFor(data, {datafiles::kPremise, level, tag});
}

const LL2Range* LL2GetRangeOfData(const LL2Data& data) {
  const LL2Object* ranges = data.FindObject(kRange);
  if (ranges == nullptr) return nullptr;
  for (const LL2Level& level : ranges->levels) {
    if (!level.range.empty()) return &level.range;
  }
  return nullptr;
}

bool LL2TestElementCondition(const LL2Data& data, std::string_view condition,
                             std::string_view data_set) {
  auto next_part = [&condition] {
    size_t comma = std::min(condition.find(','), condition.size());
    std::string_view part = kernel::Trim(condition.substr(0, comma));
    condition.remove_prefix(std::min(comma + 1, condition.size()));
    return part;
  };
  if (kernel::Trim(condition).empty()) return true;
  if (!kernel::EqualNoCase(next_part(), data_set)) return false;

  DDFElementCode code;
  DDFParseElement(next_part(), code);
  const LL2Tag* tag = code.object != kAnyElement ? LL2FindTag(data, code) : nullptr;
  if (tag == nullptr) {
    std::string_view first = next_part();
    return first.empty() || first.starts_with('$');
  }
  std::string_view name = FirstName(tag->sTagData);
  while (!condition.empty()) {
    std::string_view value = next_part();
    if (value.starts_with('$')) value.remove_prefix(1);
    if (value == "*" || kernel::EqualNoCase(value, name)) return true;
  }
  return false;
}

void UFCollectLevelsByPosition(std::vector<UFLevelEntry>& entries, const LL2Data& data,
                               bool include_all) {
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) {
      bool found = false;
      size_t place = UFFindLevelPosition(entries, level.dwPos, &found);
      if (found) continue;
      if (!include_all && !level.tags.empty() && !HasOfficialName(level)) continue;
      entries.insert(entries.begin() + static_cast<ptrdiff_t>(place), {object.type, &level});
    }
  }
}

size_t UFFindLevelPosition(std::span<const UFLevelEntry> entries, uint32_t position, bool* found) {
  auto place = std::ranges::lower_bound(
      entries, position, {}, [](const UFLevelEntry& entry) { return entry.level->dwPos; });
  *found = place != entries.end() && place->level->dwPos == position;
  return static_cast<size_t>(place - entries.begin());
}

void datafiles::SortByDepth(LL2Data& data) {
  auto depth = [](const LL2Object& object) {
    return object.levels.empty() ? 0 : object.levels.front().dwPos;
  };
  for (LL2Object& object : data.objects) {
    object.levels.Sort([](const LL2Level& a, const LL2Level& b) { return a.dwPos > b.dwPos; });
  }
  data.objects.Sort([&](const LL2Object& a, const LL2Object& b) { return depth(a) > depth(b); });
}

void LL2RemoveElement(LL2Data& data, const DDFElementCode& code) {
  for (LL2Object& object : data.objects) {
    for (LL2Level& level : object.levels) {
      if (object.type == kRange && StandsFor(level.range, code)) {
        RemoveLevel(data, object, level);
        return;
      }
      for (LL2Tag& tag : level.tags) {
        if (!ElementsAgree(code, {object.type, level.number, tag.number})) continue;
        level.tags.Remove(&tag);
        if (level.tags.empty()) RemoveLevel(data, object, level);
        return;
      }
    }
  }
}

void LLDRemoveLevelAtPos(LL2Data& data, uint32_t position) {
  for (LL2Object& object : data.objects) {
    for (LL2Level& level : object.levels) {
      if (level.dwPos != position) continue;
      RemoveLevel(data, object, level);
      return;
    }
  }
}
