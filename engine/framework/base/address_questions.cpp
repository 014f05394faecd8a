#include "engine/framework/base/address_questions.h"

#include <algorithm>

#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/records/range.h"
#include "engine/framework/base/flags.h"

namespace framework {
namespace {

using namespace datafiles;

bool IsIn(ObjectMask types, uint16_t type) {
  return type < kObjectTypes && (types >> type & 1) != 0;
}

// The first run of the address's ranges that passes the test.
template <typename Test>
const LL2RangeItem* FindRun(const LL2Data& address, Test test) {
  const LL2Object* ranges = address.FindObject(kRange);
  if (ranges == nullptr) return nullptr;
  for (const LL2Level& level : ranges->levels) {
    for (const LL2RangeItem& run : level.range.items) {
      if (test(run)) return &run;
    }
  }
  return nullptr;
}

bool IsSeparator(char c) { return c == kNextGroup || c == kNextName; }

}  // namespace

bool HoldsObject(const LL2Data& address, ObjectMask types) {
  return std::ranges::any_of(address.objects,
                             [&](const LL2Object& object) { return IsIn(types, object.type); });
}

bool HoldsOrRangesOver(const LL2Data& address, ObjectMask types) {
  return HoldsObject(address, types) ||
         FindRun(address, [&](auto& run) { return IsIn(types, run.wObjType); }) != nullptr;
}

bool HasMatchedTag(const LL2Data& address, uint16_t type) {
  const LL2Object* object = address.FindObject(type);
  return object != nullptr && std::ranges::any_of(object->levels, [](const LL2Level& level) {
           return std::ranges::any_of(
               level.tags, [](const LL2Tag& tag) { return tag.wMatchNum != kUnmatched; });
         });
}

UFLevelEntry LevelBelow(const LL2Data& address, uint32_t limit,
                        std::span<const DDFElementCode> exclusions) {
  UFLevelEntry deepest = {};
  uint32_t greatest = 0;
  for (const LL2Object& object : address.objects) {
    for (const LL2Level& level : object.levels) {
      if (level.dwPos <= greatest || (limit != 0 && level.dwPos >= limit)) continue;
      if (!exclusions.empty() && DDFElementInList(exclusions, {object.type, level.number}))
        continue;
      greatest = level.dwPos;
      deepest = {object.type, &level};
    }
  }
  return deepest;
}

uint32_t GreatestPosition(const LL2Data& address) {
  const LL2Level* level = LevelBelow(address).level;
  return level != nullptr ? level->dwPos : 0;
}

uint32_t SecondGreatestPosition(const LL2Data& address) {
  const LL2Level* level = LevelBelow(address, GreatestPosition(address)).level;
  return level != nullptr ? level->dwPos : 0;
}

bool HoldsPosition(const LL2Data& address, uint32_t position) {
  return std::ranges::any_of(address.objects, [&](const LL2Object& object) {
    return std::ranges::find(object.levels, position, &LL2Level::dwPos) != object.levels.end();
  });
}

uint32_t LeafFlags(const LL2Data& address) {
  const LL2Level* level = LevelBelow(address).level;
  if (level == nullptr) return 0;
  return ((level->wAdsFlags & kLevelDeliveryPoint) != 0 ? entry::kAddressLeaf : 0) |
         ((level->wAdsFlags & kLevelBaseEnd) != 0 ? entry::kBaseAddress : 0);
}

const LL2RangeItem* FirstRun(const LL2Data& address) {
  return FindRun(address, [](const LL2RangeItem&) { return true; });
}

const LL2RangeItem* ChosenRun(const LL2Data& address) {
  return FindRun(address, [](const LL2RangeItem& run) { return !run.psMatch.empty(); });
}

bool SpellsOutMember(const LL2Data& address) {
  return std::ranges::any_of(address.objects, [](const LL2Object& object) {
    return std::ranges::any_of(object.levels, StandsForMember);
  });
}

const LL2RangeItem* OpenRun(const LL2Data& address) {
  const LL2RangeItem* run = FirstRun(address);
  return run != nullptr && ChosenRun(address) == nullptr && !SpellsOutMember(address) ? run
                                                                                      : nullptr;
}

std::string_view RangePremiseText(const LL2Data& address) {
  const LL2RangeItem* run = ChosenRun(address);
  return run != nullptr ? std::string_view(run->psMatch) : std::string_view();
}

bool RangePremiseTextsAgree(const LL2Data& a, const LL2Data& b) {
  return RangePremiseText(a) == RangePremiseText(b);
}

void SetRangePremiseText(LL2Range& range, LL2RangeItem& run, std::string_view text) {
  constexpr uint32_t kWidest = 16;
  std::string member(text);
  const size_t width = run.bIsNumeric && !text.empty() ? std::min(run.bySize, kWidest) : 0;
  if (member.size() < width) member.insert(0, width - member.size(), '0');

  for (LL2RangeItem& parallel : range.items) parallel.psMatch.clear();
  const uint32_t number = MemberOfText(range, run, member);
  run.psMatch = std::move(member);
  if (number != kNoMember) ChooseMember(range, number);
}

bool SetRangePremiseText(LL2Data& address, uint16_t object, uint16_t level, std::string_view text) {
  LL2Object* ranges = address.FindObject(kRange);
  if (ranges == nullptr) return false;
  for (LL2Level& holder : ranges->levels) {
    for (LL2RangeItem& run : holder.range.items) {
      if (run.wObjType != object || run.wLevelNum != level) continue;
      SetRangePremiseText(holder.range, run, text);
      return true;
    }
  }
  return false;
}

void ForgetChosenMembers(LL2Data& address) {
  LL2Object* ranges = address.FindObject(kRange);
  if (ranges == nullptr) return;
  for (LL2Level& level : ranges->levels) {
    for (LL2RangeItem& run : level.range.items) run.psMatch.clear();
  }
}

bool IsPrimaryPoint(const LL2Data& address) {
  if (address.FindObject(kPlaceholder) == nullptr) return false;
  std::string code;
  return CodeText(address, CodeScheme::kIdentifier, kWholeCode, 0, &code) == 0 &&
         code.starts_with('P');
}

bool IsAlternativeName(std::string_view text, uint16_t number) {
  for (char c : text) {
    if (number == 0) break;
    if (c == kNextGroup) return true;
    if (IsSeparator(c)) --number;
  }
  return false;
}

std::string DisplayCopy(std::string_view text) {
  if (!text.empty() && IsSeparator(text.front())) text.remove_prefix(1);
  std::string name(FirstName(text));
  std::ranges::replace(name, kNextItem, ' ');
  name.erase(0, name.find_first_not_of(' '));
  return name;
}

void RemoveObject(LL2Data& address, uint16_t type) {
  address.objects.RemoveIf([&](const LL2Object& object) { return object.type == type; });
}

std::vector<DDFElementCode> ScoringOrder(std::span<const uint16_t> sort_order,
                                         std::span<const DDFElementCode> item_order) {
  // Later places count for nothing, and a client may send any number.
  constexpr size_t kMostPlaces = 64;
  std::vector<DDFElementCode> order;
  for (uint16_t object : sort_order.first(std::min<size_t>(sort_order.size(), kObjectTypes))) {
    if (object == kPremise) order.push_back({kPremise, 0, 0});  // the number of the house
    order.push_back({object});
  }
  for (const DDFElementCode& item : item_order) {
    if (order.size() < kMostPlaces) order.push_back({item.object, item.level, item.tag});
  }
  return order;
}

}  // namespace framework
