// What a step shows: the entries that the server has below a position, the members of a range, or
// the entries that grouping has put below their head.
#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/framework/picklist/grouping.h"
#include "engine/framework/picklist/premise_ranges.h"
#include "engine/framework/road/road.h"

namespace framework {
namespace {

constexpr uint16_t kPlusFourLevel = 1;

// A range of which no member is chosen.
bool IsPlainRange(const UFMatch& match) {
  return match.Is(entry::kRange) && !match.Is(entry::kExpandedRange | entry::kResolvedRange);
}

void ChoosePlusFour(UFPicklist& list, std::string_view text) {
  for (const auto& held : list.entries) {
    ChoosePlusFour(held->children, text);
    const LL2Range* range = held->ptData != nullptr ? LL2GetRangeOfData(*held->ptData) : nullptr;
    const bool has_it =
        range != nullptr &&
        datafiles::InRange(*range, text, {datafiles::kPostcode, kPlusFourLevel}) &&
        SetRangePremiseText(*held->ptData, datafiles::kPostcode, kPlusFourLevel, text);
    if (has_it) held->dwFlags = (held->dwFlags | entry::kBottom) & ~entry::kCantSelect;
  }
}

void GroupFetchedEntries(UFInstance& instance) {
  UFPicklist& list = *instance.current;
  GroupPicklist(ListContextOf(instance), list);
  if (list.extent() == Extent::kWhole) list.dwMatches = HeldAddresses(list);

  const UFMatch* above = list.ptStepFrom;
  const bool is_below_residents = above != nullptr && above->Is(entry::kPerson) &&
                                  above->ptHead != instance.crude && !IsPlainRange(*above);
  if (is_below_residents) GroupNamesOfList(instance);
}

bool LiesBelowMember(const UFMatch& match, uint32_t member) {
  if (match.ptData == nullptr) return false;
  for (const LL2Object& object : match.ptData->objects) {
    for (const LL2Level& level : object.levels) {
      if (StandsForMember(level) && level.dwMergedRangeOffset == member) return true;
    }
  }
  return false;
}

// What additional sets have at the members of the range, or at the one that is chosen.
KXStatus FetchBelowRange(UFInstance& instance, UFMatch& range, uint32_t member) {
  UFPicklist& list = range.children;
  ReleaseChildren(range);
  if (range.nothing_below) return 0;
  RETURN_IF_ERROR(
      ufin_GetDataFromServer(instance, wire::DataMode::kStepIn, range.pdwDataObject, true));
  if (list.extent() == Extent::kCounted) return 0;
  // With nothing below a range of +4 codes the server answers with the range itself.
  std::erase_if(list.entries, [&](const auto& held) {
    if (held->KeyPosition() == range.KeyPosition()) return true;
    return member != datafiles::kNoMember && !LiesBelowMember(*held, member);
  });
  list.dwMatches = HeldAddresses(list);
  return 0;
}

KXStatus OpenRange(UFInstance& instance, UFMatch& range) {
  const Selection& data = *instance.data;
  const bool expands = data.bExpandRanges && !range.Is(entry::kExpandedRange);
  const bool fetches =
      data.has_additional_sets && (expands || range.children.extent() == Extent::kUnknown);
  const LL2Range* run = range.ptData != nullptr ? LL2GetRangeOfData(*range.ptData) : nullptr;
  const uint32_t member = run != nullptr ? datafiles::ChosenMember(*run) : datafiles::kNoMember;

  if (fetches) RETURN_IF_ERROR(FetchBelowRange(instance, range, member));
  if (expands && member == datafiles::kNoMember) ExpandRangeEntry(range);
  if (expands || fetches) GroupPicklist(ListContextOf(instance), range.children);

  // An engine may not know that its member is final. With nothing below, it is its own list.
  UFPicklist& list = range.children;
  if (member != datafiles::kNoMember && list.dwMatches == 0) {
    AddAddressSteppedInto(list);
    list.dwMatches = HeldAddresses(list);
  }
  if (list.extent() != Extent::kCounted) list.Filled(Extent::kWhole);
  return 0;
}

KXStatus FillChildList(UFInstance& instance, UFMatch& chosen) {
  if (chosen.Is(entry::kRange)) {
    RETURN_IF_ERROR(OpenRange(instance, chosen));
  } else if (chosen.children.entries.empty()) {
    // What has no street lies in several places, and each address shows its own.
    const LL2Data* shared = chosen.Is(entry::kNoStreet) ? nullptr : chosen.ptData.get();
    return FetchList(instance, {.positions = chosen.pdwDataObject, .address = shared});
  }

  const bool may_have_residents =
      chosen.Is(entry::kPerson | entry::kAddressLeaf) && !IsPlainRange(chosen);
  if (may_have_residents && instance.data->code != "AUS") GroupNamesOfList(instance);
  return FinishList(instance, chosen.ptData.get());
}

}  // namespace

KXStatus FetchList(UFInstance& instance, const StepTarget& target) {
  using namespace datafiles;
  UFPicklist& list = *instance.current;
  const auto mode = target.is_final ? wire::DataMode::kExpand : wire::DataMode::kStepIn;
  RETURN_IF_ERROR(ufin_GetDataFromServer(instance, mode, target.positions, false));
  list.is_frameworks = true;

  if (ListHoldsObjects(list, MaskOf({kPremise, kOrganisation, kPoBox, kName}))) {
    if (instance.search.Has(search_flag::kFlattened)) {
      GroupNamesOfList(instance);
    } else {
      GroupFetchedEntries(instance);
    }
  }
  if (!target.plus_four.empty()) ChoosePlusFour(list, target.plus_four);
  return FinishList(instance, target.address);
}

KXStatus OpenChildList(UFInstance& instance, UFPicklist& list, UFMatch& chosen) {
  UFPicklist& below = chosen.children;
  below.ptStepFrom = &chosen;
  below.ptParent = &list;
  const bool was_empty = below.entries.empty();
  const VisitingList visit(instance, below);
  const KXStatus status = FillChildList(instance, chosen);
  if (status != 0 && was_empty) below.Release();
  return status;
}

}  // namespace framework
