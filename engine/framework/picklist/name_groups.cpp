// Data with names have an entry for each person. A list shows their address once, with them below.
#include <algorithm>
#include <map>

#include "engine/datafiles/records/range.h"
#include "engine/framework/picklist/group_forms.h"
#include "engine/framework/picklist/grouping.h"
#include "kernel/error.h"

namespace framework {
namespace {

using namespace datafiles;

// Where an address stands in the base data: a position and, in a range, a member.
using Home = std::pair<uint32_t, uint32_t>;

const LL2Level* DeepestBelowNames(const LL2Data& address) {
  static constexpr DDFElementCode kNotOfTheAddress[] = {
      {kName}, {kPlaceholder}, {kTelephoneKey}, {kKey}};
  return LevelBelow(address, 0, kNotOfTheAddress).level;
}

Home HomeOf(const LL2Data& address) {
  const LL2Level* level = DeepestBelowNames(address);
  if (level == nullptr) return {0, kNoMember};
  if ((level->wAdsFlags & kLevelMerged) != 0)
    return {level->dwMergedDplPos, level->dwMergedRangeOffset};
  return {level->dwPos, ChosenMember(level->range)};
}

bool HasName(const UFMatch& held) { return held.ptData->FindObject(kName) != nullptr; }

// An additional set spells a member of a range out once more, to hold its residents.
bool RepeatsMember(const UFMatch& held, const UFMatch& first) {
  const bool leads_on_alike = held.Is(entry::kBottom) == first.Is(entry::kBottom);
  return leads_on_alike && held.children.entries.empty() && SpellsOutMember(*held.ptData) &&
         ChosenRun(*first.ptData) != nullptr;
}

// The entries of a list at one address.
struct Household {
  UFMatch* address = nullptr;  // without a person
  std::vector<std::unique_ptr<UFMatch>*> persons;
};

std::unique_ptr<UFMatch> AddressWithoutPerson(const UFMatch& person) {
  std::unique_ptr<UFMatch> address = CopyEntry(person);
  RemoveObject(*address->ptData, kName);
  const LL2Level* level = DeepestBelowNames(*address->ptData);
  address->pdwDataObject = {level != nullptr ? level->dwPos : 0};
  address->dwFlags &= ~(entry::kPerson | entry::kAliasMatch | entry::kRange | entry::kCantSelect);
  address->duplicate.reset();
  ForgetText(*address);
  return address;
}

// One person alone is shown as such. The head of several takes the place of the first.
void GatherPersons(UFPicklist& list, Household& household) {
  UFMatch* head = household.address;
  if (household.persons.empty() || (head == nullptr && household.persons.size() == 1)) return;
  std::unique_ptr<UFMatch> made;
  if (head == nullptr) {
    made = AddressWithoutPerson(**household.persons.front());
    made->ptHead = &list;
    head = made.get();
  }
  for (std::unique_ptr<UFMatch>* person : household.persons) {
    head->wScore = std::max(head->wScore, (*person)->wScore);
    Adopt(*head, std::move(*person)).wScore = 0;
  }
  head->dwFlags = (head->dwFlags | entry::kPerson | entry::kAddressLeaf) & ~entry::kBottom;
  if (made != nullptr) *household.persons.front() = std::move(made);
}

// The flags alone do not say so: an engine gives them to whatever has names somewhere below it.
bool IsAddressByItself(const UFMatch& held) {
  if (!IsAddressEntry(held) || !held.Is(entry::kAddressLeaf | entry::kBaseAddress)) return false;
  const LL2Data& address = *held.ptData;
  return !HasName(held) && OpenRun(address) == nullptr &&
         (LeafFlags(address) != 0 || FirstRun(address) != nullptr);
}

}  // namespace

void AddAddressSteppedInto(UFPicklist& list) {
  const UFMatch* from = list.ptStepFrom;
  if (from == nullptr || list.ptCrude != nullptr || !IsAddressByItself(*from)) return;
  const Home home = HomeOf(*from->ptData);
  const bool listed = std::ranges::any_of(list.entries, [&](const auto& held) {
    return IsAddressEntry(*held) && !HasName(*held) && HomeOf(*held->ptData) == home;
  });
  if (listed) return;
  UFMatch& itself = list.Add(AddressWithoutPerson(*from));
  itself.pdwDataObject = from->pdwDataObject;
  itself.dwFlags = (itself.dwFlags | entry::kBottom) & ~entry::kExpandedRange;
  itself.wScore = 0;
}

void GroupNames(const ListContext& context, UFPicklist& list) {
  if (!context.groups_names || list.entries.empty()) return;
  KXAllocating what("Allocate extra match info array");
  const size_t held = list.entries.size();

  std::map<Home, Household> households;
  for (std::unique_ptr<UFMatch>& one : list.entries) {
    if (!IsAddressEntry(*one) || !HasPremiseLevel(*one->ptData)) continue;
    Household& household = households[HomeOf(*one->ptData)];
    if (HasName(*one)) {
      household.persons.push_back(&one);
    } else if (household.address == nullptr) {
      household.address = one.get();
    } else if (RepeatsMember(*one, *household.address)) {
      one.reset();
    }
  }
  // Those who live at the address stepped into are what the step is to show.
  if (const LL2Data* from = NearestStepFromAddress(list)) households.erase(HomeOf(*from));
  for (auto& [home, household] : households) GatherPersons(list, household);
  std::erase(list.entries, nullptr);

  AddAddressSteppedInto(list);
  RecountMatches(list, held);
}

}  // namespace framework
