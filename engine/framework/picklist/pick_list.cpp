#include "engine/framework/picklist/pick_list.h"

#include <algorithm>
#include <cassert>

#include "kernel/error.h"

UFPicklist::UFPicklist() = default;
UFPicklist::~UFPicklist() { Release(); }

UFMatch& UFPicklist::Add(std::unique_ptr<UFMatch> entry) {
  KXAllocating what("Couldn't create data array");
  if (entry == nullptr) entry = std::make_unique<UFMatch>();
  entry->ptHead = this;
  if (entry->children.ptParent != nullptr) entry->children.ptParent = this;
  return *entries.emplace_back(std::move(entry));
}

void UFPicklist::Release() {
  // One after the other: a chain has a list for each key that was pressed.
  while (ptRefine != nullptr) ptRefine = std::move(ptRefine->ptRefine);
  entries.clear();
  ptMatchedElem.clear();
  sRangeMatch.clear();
  dwMatches = 0;
  extent_ = framework::Extent::kUnknown;
  is_frameworks = bShowAll = false;
}

void UFPicklist::Filled(framework::Extent extent) {
  using framework::Extent;
  [[maybe_unused]] const uint32_t held = framework::HeldAddresses(*this);
  assert(extent != Extent::kUnknown);
  assert(extent != Extent::kCounted || (held == 0 && dwMatches > 0));
  assert(extent != Extent::kWhole || held >= dwMatches);
  extent_ = extent;
}

void UFMatchFacts::AddPositions(std::span<const uint32_t> positions) {
  KXAllocating what("UFW: Unable to allocate position in match");
  for (uint32_t position : positions) {
    if (std::ranges::count(pdwDataObject, position) == 0) pdwDataObject.push_back(position);
  }
}

namespace framework {

const UFPicklist& CrudestList(const UFPicklist& list) {
  const UFPicklist* crudest = &list;
  while (crudest->ptCrude != nullptr) crudest = crudest->ptCrude;
  return *crudest;
}

UFPicklist& ListToRefineFrom(UFPicklist& list) {
  UFPicklist* from = &list;
  while (UFPicklist* cruder = RefinedFrom(*from)) from = cruder;
  return *from;
}

const UFMatch* NearestStepFrom(const UFPicklist& list) {
  const UFMatch* from = list.ptStepFrom;
  while (from != nullptr &&
         from->Is(entry::kDummyPoBox | entry::kInformational | entry::kNoStreet)) {
    from = from->ptHead != nullptr ? from->ptHead->ptStepFrom : nullptr;
  }
  return from;
}

const LL2Data* NearestStepFromAddress(const UFPicklist& list) {
  const UFMatch* from = NearestStepFrom(list);
  return from != nullptr ? from->ptData.get() : nullptr;
}

bool IsPartOfBaseSearch(const UFPicklist& list, const UFPicklist& base) {
  const UFPicklist* crudest = &CrudestList(list);
  while (crudest != &base) {
    const bool shows_all =
        crudest->ptStepFrom != nullptr && crudest->ptStepFrom->Is(entry::kInformational);
    if (!shows_all || crudest->ptParent == nullptr) return false;
    crudest = &CrudestList(*crudest->ptParent);
  }
  return true;
}

uint32_t HeldAddresses(const UFPicklist& list) {
  return static_cast<uint32_t>(std::ranges::count_if(list.entries, [](const auto& held) {
    return !held->Is(entry::kDummyPoBox | entry::kInformational | entry::kErrorMessage);
  }));
}

bool ListHoldsObjects(const UFPicklist& list, ObjectMask types) {
  return std::ranges::any_of(list.entries, [&](const auto& held) {
    return held->ptData != nullptr && HoldsOrRangesOver(*held->ptData, types);
  });
}

bool PostcodeLevelMark(const UFPicklist& list) {
  for (const auto& held : list.entries) {
    const LL2Level* level =
        held->ptData != nullptr ? held->ptData->FindLevel(datafiles::kPostcode, 1) : nullptr;
    if (level != nullptr) return (level->wAdsFlags & datafiles::kLevelDeliveryPoint) != 0;
  }
  return false;
}

void AddMatchedElement(UFPicklist& list, const DDFElementCode& element) {
  KXAllocating what("reallocating matched element array");
  if (!DDFElementInList(list.ptMatchedElem, element)) list.ptMatchedElem.push_back(element);
}

UFMatch& Adopt(UFMatch& head, std::unique_ptr<UFMatch> child) {
  head.heads_group = true;
  ForgetText(*child);
  UFMatch& adopted = head.children.Add(std::move(child));
  ++head.children.dwMatches;
  head.children.Filled(Extent::kWhole);
  return adopted;
}

void RecountMatches(UFPicklist& list, size_t held_before) {
  const size_t not_held = list.dwMatches > held_before ? list.dwMatches - held_before : 0;
  const size_t special = list.dwMatches < held_before ? held_before - list.dwMatches : 0;
  const size_t held = list.entries.size();
  list.dwMatches = static_cast<uint32_t>(held - std::min(held, special) + not_held);
}

std::unique_ptr<UFMatch> CopyEntry(const UFMatch& source, Children children) {
  KXAllocating what("allocating data pointers");
  auto copy = std::make_unique<UFMatch>();
  static_cast<UFMatchFacts&>(*copy) = source;
  if (source.ptData != nullptr) copy->ptData = std::make_unique<LL2Data>(*source.ptData);
  if (source.duplicate != nullptr) copy->duplicate = CopyEntry(*source.duplicate);
  if (children == Children::kCopy && source.children.dwMatches > 0) {
    CopyPicklist(copy->children, source.children);
    copy->heads_group = source.heads_group;
  }
  return copy;
}

void CopyPicklist(UFPicklist& target, const UFPicklist& source) {
  KXAllocating what("allocating child matches");
  target.Release();
  target.dwMatches = source.dwMatches;
  target.bShowAll = source.bShowAll;
  target.ptMatchedElem = source.ptMatchedElem;
  for (const auto& held : source.entries) target.Add(CopyEntry(*held, Children::kCopy));
  if (source.extent() != Extent::kUnknown) target.Filled(source.extent());
}

void KeepMergedDuplicate(UFMatch& keeper, const UFMatch& source) {
  KXAllocating what("UFW: Unable to allocate match");
  std::unique_ptr<UFMatch> kept = CopyEntry(source);
  kept->duplicate.reset();
  if (kept->ptData != nullptr) {
    RemoveObject(*kept->ptData, datafiles::kPlaceholder);
    ForgetChosenMembers(*kept->ptData);
  }
  kept->dwFlags &= ~entry::kResolvedRange;
  ForgetText(*kept);
  keeper.duplicate = std::move(kept);
}

std::string_view TypedTextOf(const UFMatch& held, bool flattened) {
  const bool takes_list_text = held.Is(entry::kDummy) && !flattened && held.ptHead != nullptr;
  return takes_list_text && !held.ptHead->sSearch.empty() ? held.ptHead->sSearch : held.sExtraText;
}

void ForgetOpenRange(UFMatch& accepted) {
  if (OpenRun(*accepted.ptData) == nullptr) return;
  RemoveObject(*accepted.ptData, datafiles::kRange);
  accepted.pdwDataObject = {GreatestPosition(*accepted.ptData)};
}

void ClearScores(UFPicklist& list) {
  for (const auto& held : list.entries) held->wScore = 0;
}

}  // namespace framework
