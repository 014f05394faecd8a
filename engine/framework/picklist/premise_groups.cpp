// Grouping by premises: a building that is an address itself heads the addresses inside it.
#include <algorithm>

#include "engine/framework/picklist/entry_merge.h"
#include "engine/framework/picklist/group_forms.h"
#include "engine/framework/picklist/grouping.h"
#include "kernel/error.h"

namespace framework {
namespace {

using namespace datafiles;

// The placeholder by which the entry stands for a building, or a street, as such; else null.
const LL2Level* OwnPlaceholder(const UFMatch& held) {
  const LL2Object* object = IsAddressEntry(held) ? held.ptData->FindObject(kPlaceholder) : nullptr;
  const bool own = object != nullptr && object->levels.front().dwPos == held.KeyPosition();
  return own ? &object->levels.front() : nullptr;
}

// Australia has codes for whole streets and buildings. They belong to the entry stepped into.
void HandCodesToStepFrom(UFPicklist& list) {
  if (list.ptStepFrom == nullptr || list.ptStepFrom->ptData == nullptr) return;
  LL2Data& from = *list.ptStepFrom->ptData;
  TakeEntries(list, [&](const UFMatch& held) {
    const LL2Level* placeholder = OwnPlaceholder(held);
    if (placeholder == nullptr) return false;
    const bool of_street = HasStreet(*held.ptData) && !HasPremiseLevel(*held.ptData);
    LL2Object* owner = from.FindObject(of_street ? kStreet : kPremise);
    if (owner == nullptr) return false;
    std::vector<uint8_t>& code = owner->levels.front().ancillary;
    if (code.empty()) code = placeholder->ancillary;
    return of_street;
  });
}

// Turns the entries of buildings from `first` on into heads. One that finds nothing of its own in
// the list stays without children, which a step then fetches.
void GatherBelowBuildings(UFPicklist& list, size_t first, bool adopts) {
  const LL2Data* from = NearestStepFromAddress(list);
  for (size_t i = first; i < list.entries.size(); ++i) {
    UFMatch* head = list.entries[i].get();
    if (head == nullptr || OwnPlaceholder(*head) == nullptr) continue;
    const uint32_t building = SecondGreatestPosition(*head->ptData);
    // A street that is an address itself would head the very list that a step into it shows.
    if (from != nullptr && HoldsPosition(*from, building)) continue;
    std::unique_ptr<UFMatch> itself = CopyEntry(*head);
    itself->dwFlags |= entry::kBottom;
    head->dwFlags &= ~entry::kBottom;
    head->pdwDataObject.front() = building;

    for (size_t j = first; adopts && j < list.entries.size(); ++j) {
      std::unique_ptr<UFMatch>& other = list.entries[j];
      const bool inside = other != nullptr && other.get() != head && IsAddressEntry(*other) &&
                          ChosenRun(*other->ptData) == nullptr &&
                          HoldsPosition(*other->ptData, building);
      if (!inside) continue;
      if (itself != nullptr) Adopt(*head, std::move(itself));
      Adopt(*head, std::move(other));
    }
    GatherBelowBuildings(head->children, 1, adopts);
    head->children.dwMatches = head->children.dwExactMatches();
  }
  std::erase(list.entries, nullptr);
}

bool QualifiesForHierarchy(const ListContext& context, const UFPicklist& list) {
  if ((context.search_flags & search_flag::kFlattened) != 0 || context.verification) return false;
  if (context.code == "USA" && PostcodeLevelMark(list)) return false;
  if (list.ptStepFrom == nullptr || list.ptStepFrom->Is(entry::kInformational)) return true;
  const LL2Data* from = list.ptStepFrom->ptData.get();
  return from != nullptr &&
         (from->FindObject(kPremise) == nullptr || ListHoldsObjects(list, MaskOf({kPoBox, kName})));
}

}  // namespace

void GroupByPremises(const ListContext& context, UFPicklist& list) {
  if (context.code == "AUS") HandCodesToStepFrom(list);
  MergeEqualAddresses(list);
  const LL2Data* from = NearestStepFromAddress(list);
  if (from == nullptr || !HasPremiseLevel(*from)) {
    GatherBelowBuildings(list, 0, (context.search_flags & search_flag::kFlattened) == 0);
  }
  GroupNames(context, list);
}

void GroupPicklist(const ListContext& context, UFPicklist& list) {
  KXAllocating what("allocating match array");
  const size_t held = list.entries.size();
  const uint32_t found = list.dwMatches;
  if (context.settings->config == settings::PickListRecord::kPremiseGrouping) {
    GroupByPremises(context, list);
  } else if (context.settings->config == settings::PickListRecord::kHierarchical &&
             QualifiesForHierarchy(context, list)) {
    CreateHierarchicalPicklist(context, list);
  }
  list.dwMatches = found;
  RecountMatches(list, held);
}

}  // namespace framework
