#include "engine/framework/picklist/premise_ranges.h"

#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace datafiles;

constexpr uint32_t kMostMembers = 9999;
constexpr uint32_t kMemberFlags =
    entry::kAddressLeaf | entry::kExpandedRange | entry::kBottom | entry::kBaseAddress;

// The deepest level that has a range; joined ones leave empty levels behind.
LL2Level* RangeLevelOf(LL2Data& address) {
  LL2Object* ranges = address.FindObject(kRange);
  if (ranges == nullptr) return nullptr;
  LL2Level* level =
      std::ranges::find_if(ranges->levels, [](const LL2Level& own) { return !own.range.empty(); });
  return level != ranges->levels.end() ? level : nullptr;
}

// The entry, the one that was stepped into to reach it, and so on while they are addresses.
template <typename Visit>
void VisitStepChain(const UFMatch& first, Visit visit) {
  for (const UFMatch* step = &first; step != nullptr && !step->Is(entry::kSpecial);
       step = step->ptHead != nullptr ? step->ptHead->ptStepFrom : nullptr) {
    if (step->ptData != nullptr) visit(*step->ptData);
  }
}

// A run in which the address has made no choice yet takes that of the given one.
void TakeChoice(LL2Data& address, const LL2RangeItem& chosen) {
  ForEachLevel(address, [&](uint16_t, LL2Level& level) {
    for (LL2RangeItem& run : level.range.items) {
      const bool is_same = run.wObjType == chosen.wObjType && run.wLevelNum == chosen.wLevelNum;
      if (is_same && run.psMatch.empty()) SetRangePremiseText(level.range, run, chosen.psMatch);
    }
  });
}

// Appends the other address's postcode to the target's, unless that has it already.
void MoveMultipleAddressData(LL2Data& target, const LL2Data& other) {
  KXAllocating what("kxufprem::MoveMultipleAddressData");
  constexpr DDFElementCode kWhole{kPostcode, 0, 0};
  LL2Tag* joined = LL2FindTag(target, kWhole);
  const std::string postcode(ElementName(other, kWhole));
  if (joined == nullptr || postcode.empty()) return;
  const std::string_view known = FirstName(joined->sTagData);
  if (known.find(postcode) != std::string_view::npos) return;
  joined->sTagData.insert(known.size(), kernel::Format("%c%s %s", kNextItem,
                                                       target.data_set.c_str(), postcode.c_str()));
}

}  // namespace

uint32_t MemberItself(const LL2Data& address, uint32_t range_position) {
  const UFLevelEntry own = LevelBelow(address);
  if (own.level == nullptr || address.FindObject(kName) != nullptr) return kNoMember;
  if (own.level->dwPos == range_position) return ChosenMember(own.level->range);
  const bool spelt_out = StandsForMember(*own.level) && own.level->dwMergedDplPos == range_position;
  return spelt_out ? own.level->dwMergedRangeOffset : kNoMember;
}

void ExpandRangeEntry(UFMatch& range_entry) {
  KXAllocating what("Range expansion");
  UFPicklist& members = range_entry.children;
  const LL2Level* level =
      range_entry.ptData != nullptr ? RangeLevelOf(*range_entry.ptData) : nullptr;
  if (level == nullptr || level->range.dwCount == 0 || level->range.dwCount > kMostMembers) return;

  std::vector<bool> held(level->range.dwCount);
  for (const auto& child : members.entries) {
    if (child->Is(entry::kExpandedRange)) return;
    const uint32_t member = child->ptData ? MemberItself(*child->ptData, level->dwPos) : kNoMember;
    if (member < held.size()) held[member] = true;
  }

  for (uint32_t member = 0; member < held.size(); ++member) {
    if (held[member]) continue;
    auto made = std::make_unique<UFMatch>();
    made->dwFlags = kMemberFlags;
    made->pdwDataObject = {range_entry.KeyPosition()};
    // The level keeps the codes of all members: the choice says which of them is meant.
    made->ptData = std::make_unique<LL2Data>(*range_entry.ptData);
    LL2Range& range = RangeLevelOf(*made->ptData)->range;
    for (LL2RangeItem& run : range.items) run.psMatch.clear();
    ChooseMember(range, member);
    members.Add(std::move(made));
    ++members.dwMatches;
  }
  members.Filled(Extent::kWhole);
}

void DuplicateForRepeatedPositions(UFPicklist& list, std::span<const uint32_t> positions) {
  for (size_t i = 1; i < positions.size(); ++i) {
    if (positions[i] != positions[i - 1]) continue;
    const auto original = std::ranges::find(list.entries, positions[i], &UFMatch::KeyPosition);
    if (original == list.entries.end()) continue;
    list.Add(CopyEntry(**original));
    ++list.dwMatches;
  }
}

void CarryMatchNumbers(const UFMatch& from, LL2Data& address) {
  VisitStepChain(from, [&](const LL2Data& step) {
    ForEachLevel(step, [&](uint16_t object, const LL2Level& level) {
      for (const LL2Tag& tag : level.tags) {
        LL2Tag* own = LL2FindTag(address, {object, level.number, tag.number});
        if (own != nullptr && tag.wMatchNum != kUnmatched) own->wMatchNum = tag.wMatchNum;
      }
    });
  });
}

std::string CarryDownStepChain(const UFMatch& from, LL2Data& address) {
  std::string member;
  VisitStepChain(from, [&](const LL2Data& step) {
    const LL2RangeItem* chosen = ChosenRun(step);
    if (chosen == nullptr) return;
    if (member.empty()) member = chosen->psMatch;
    if (&step != &address) TakeChoice(address, *chosen);
  });
  CarryMatchNumbers(from, address);
  return member;
}

KXStatus AddressOfEntry(const UFMatch& from, const FetchAddress& fetch, LL2Data* address) {
  KXAllocating what("Allocating local data");
  if (from.pdwDataObject.size() <= 1 || from.Is(entry::kAlteredData)) {
    *address = *from.ptData;
    return 0;
  }
  LL2Data first, other;
  RETURN_IF_ERROR(fetch(from.KeyPosition(), &first));
  for (uint32_t position : std::span(from.pdwDataObject).subspan(1)) {
    RETURN_IF_ERROR(fetch(position, &other));
    MoveMultipleAddressData(first, other);
  }
  // The entry's own levels go first: a person listed twice has the title of the later period there.
  *address = CarriedLevels(*from.ptData);
  MergeData(*address, first);
  return 0;
}

}  // namespace framework
