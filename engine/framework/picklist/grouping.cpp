/*
 * Shortens a pick list by merging entries that are written alike and by moving others below a
 * common head. GroupPicklist chooses the form from the settings; grouping by premises merges
 * first, then gathers what lies in a building, then the persons at one address. Entries change
 * hands as unique pointers, so an adopted one leaves an empty slot in the list, and the slots are
 * erased only when a pass is over. Code that walks a list during a pass must therefore expect null
 * entries.
 */
#include "engine/framework/picklist/grouping.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/records/range.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace datafiles;

// --- Equal texts

constexpr DDFElementCode kTitle{kName, 1, 2};
constexpr DDFElementCode kPeriod{kName, 1, 3};  // "199806-201203"
// Six digits of year and month, a separator at index 6, and the second month from index 7, which
// makes 13 characters.
constexpr size_t kMonthLength = 6, kPeriodEnd = 7, kPeriodLength = kPeriodEnd + kMonthLength;

bool IsWomansTitle(std::string_view title) {
  return kernel::EqualNoCase(title, "Mrs") || kernel::EqualNoCase(title, "Ms") ||
         kernel::EqualNoCase(title, "Miss");
}

// Equal for addresses that are written alike.
std::string KeyOfTexts(const UFMatch& held) {
  std::string key = held.sExtraText;
  for (uint16_t type :
       {kPremise, kRange, kOrganisation, kStreet, kPostcode, kPoBox, kPlace, kCountry, kName}) {
    const LL2Object* object = held.ptData->FindObject(type);
    if (object == nullptr) continue;
    for (const LL2Level& level : object->levels) AppendToKey(type, level, key);
  }
  return key;
}

// Widens the kept period to cover both: "199806-201203" and "199501-201406" give "199501-201406".
// Year first and a fixed width let the months be compared as text. If either period is missing or
// too short, nothing changes.
void JoinPeriods(UFMatch& kept, const LL2Data& other) {
  LL2Tag* period = LL2FindTag(*kept.ptData, kPeriod);
  const std::string_view more = ElementName(other, kPeriod);
  if (period == nullptr || period->sTagData.size() < kPeriodLength || more.size() < kPeriodLength) {
    return;
  }
  std::string& joined = period->sTagData;
  const std::string_view start = more.substr(0, kMonthLength);
  const std::string_view end = more.substr(kPeriodEnd, kMonthLength);
  if (joined.compare(0, kMonthLength, start) > 0) joined.replace(0, kMonthLength, start);
  if (joined.compare(kPeriodEnd, kMonthLength, end) < 0) {
    joined.replace(kPeriodEnd, kMonthLength, end);
    // The title goes with the later end, so that of two spellings the more recent one is shown.
    if (LL2Tag* title = LL2FindTag(*kept.ptData, kTitle))
      title->sTagData = ElementName(other, kTitle);
  }
  ForgetText(kept);
}

// --- Persons

// Where an address stands in the base data: a position and, in a range, a member.
using Home = std::pair<uint32_t, uint32_t>;

// Leaves out the name, so that the residents of a house and the house itself come to the same
// level and thus to the same Home.
const LL2Level* DeepestBelowNames(const LL2Data& address) {
  static constexpr DDFElementCode kNotOfTheAddress[] = {
      {kName}, {kPlaceholder}, {kTelephoneKey}, {kKey}};
  return LevelBelow(address, 0, kNotOfTheAddress).level;
}

Home HomeOf(const LL2Data& address) {
  const LL2Level* level = DeepestBelowNames(address);
  // Addresses without such a level all share this one value.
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
  // The copied positions are those of the person's entry; the address is known by its own deepest
  // level, or by 0 if it has none.
  address->pdwDataObject = {level != nullptr ? level->dwPos : 0};
  address->dwFlags &= ~(entry::kPerson | entry::kAliasMatch | entry::kRange | entry::kCantSelect);
  address->duplicate.reset();
  ForgetText(*address);
  return address;
}

// One person alone is shown as such. The head of several takes the place of the first.
void GatherPersons(UFPicklist& list, Household& household) {
  UFMatch* head = household.address;
  // An address that is in the list takes in even a single person; without one, a head is made only
  // for two or more.
  if (household.persons.empty() || (head == nullptr && household.persons.size() == 1)) return;
  std::unique_ptr<UFMatch> made;
  if (head == nullptr) {
    // Has to come before the loop, which moves the first person out of the slot.
    made = AddressWithoutPerson(**household.persons.front());
    made->ptHead = &list;
    head = made.get();
  }
  for (std::unique_ptr<UFMatch>* person : household.persons) {
    // The head takes the best score of its persons, so that it ranks as high as they would have;
    // theirs is no longer needed and is cleared.
    head->wScore = std::max(head->wScore, (*person)->wScore);
    Adopt(*head, std::move(*person)).wScore = 0;
  }
  head->dwFlags = (head->dwFlags | entry::kPerson | entry::kAddressLeaf) & ~entry::kBottom;
  // The loop has left this slot empty; those of the other persons stay null until GroupNames
  // erases them.
  if (made != nullptr) *household.persons.front() = std::move(made);
}

// The flags alone do not say so: an engine gives them to whatever has names somewhere below it.
bool IsAddressByItself(const UFMatch& held) {
  if (!IsAddressEntry(held) || !held.Is(entry::kAddressLeaf | entry::kBaseAddress)) return false;
  const LL2Data& address = *held.ptData;
  return !HasName(held) && OpenRun(address) == nullptr &&
         (LeafFlags(address) != 0 || FirstRun(address) != nullptr);
}

// --- Premises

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
    // A code that the owner already has is kept, so the first one found wins.
    if (code.empty()) code = placeholder->ancillary;
    // The entry for the street as such is taken out of the list, while that of a building stays,
    // to become a head later.
    return of_street;
  });
}

// Turns the entries of buildings from `first` on into heads. One that finds nothing of its own in
// the list stays without children, which a step then fetches.
void GatherBelowBuildings(UFPicklist& list, size_t first, bool adopts) {
  const LL2Data* from = NearestStepFromAddress(list);
  for (size_t i = first; i < list.entries.size(); ++i) {
    UFMatch* head = list.entries[i].get();
    // The slot is null if an earlier head has adopted the entry.
    if (head == nullptr || OwnPlaceholder(*head) == nullptr) continue;
    const uint32_t building = SecondGreatestPosition(*head->ptData);
    // A street that is an address itself would head the very list that a step into it shows.
    if (from != nullptr && HoldsPosition(*from, building)) continue;
    // The head now stands for the building and can be stepped into, so the address that it was
    // itself lives on in this copy. The copy has to be made before the flags and the position
    // change.
    std::unique_ptr<UFMatch> itself = CopyEntry(*head);
    itself->dwFlags |= entry::kBottom;
    head->dwFlags &= ~entry::kBottom;
    head->pdwDataObject.front() = building;

    // Starts at `first` and not behind the head, since entries of the building may also stand
    // before it.
    for (size_t j = first; adopts && j < list.entries.size(); ++j) {
      std::unique_ptr<UFMatch>& other = list.entries[j];
      const bool inside = other != nullptr && other.get() != head && IsAddressEntry(*other) &&
                          ChosenRun(*other->ptData) == nullptr &&
                          HoldsPosition(*other->ptData, building);
      if (!inside) continue;
      // Done at the first find only: the building's own address becomes child 0, before those
      // inside. If nothing is found the copy is dropped.
      if (itself != nullptr) Adopt(*head, std::move(itself));
      Adopt(*head, std::move(other));
    }
    // Starts at 1 to pass over child 0, which still has its own placeholder and would otherwise be
    // made the head of its siblings again.
    GatherBelowBuildings(head->children, 1, adopts);
    head->children.dwMatches = head->children.dwExactMatches();
  }
  // Not before the loops are done, as erasing would shift the indices that they count by.
  std::erase(list.entries, nullptr);
}

// Below an address that already has a premise a hierarchy is built only if the list holds PO boxes
// or names; at the top, or below an informational entry, no such condition applies.
bool QualifiesForHierarchy(const ListContext& context, const UFPicklist& list) {
  if ((context.search_flags & search_flag::kFlattened) != 0 || context.verification) return false;
  if (context.code == "USA" && PostcodeLevelMark(list)) return false;
  if (list.ptStepFrom == nullptr || list.ptStepFrom->Is(entry::kInformational)) return true;
  const LL2Data* from = list.ptStepFrom->ptData.get();
  return from != nullptr &&
         (from->FindObject(kPremise) == nullptr || ListHoldsObjects(list, MaskOf({kPoBox, kName})));
}

void GroupByPremises(const ListContext& context, UFPicklist& list) {
  if (context.code == "AUS") HandCodesToStepFrom(list);
  // Before the heads are made, so that a building does not get the same address twice as a child.
  MergeEqualAddresses(list);
  const LL2Data* from = NearestStepFromAddress(list);
  if (from == nullptr || !HasPremiseLevel(*from)) {
    GatherBelowBuildings(list, 0, (context.search_flags & search_flag::kFlattened) == 0);
  }
  GroupNames(context, list);
}

}  // namespace

// The object, level and tag numbers stand between the texts, so that "1" and "23" in two tags do
// not give the same key as "12" and "3".
void AppendToKey(uint16_t object, const LL2Level& level, std::string& key) {
  key += {'\n', static_cast<char>(object), static_cast<char>(level.number)};
  for (const LL2Tag& tag : level.tags) {
    const DDFElementCode element{object, level.number, tag.number};
    // Left out so that entries differing only in their period merge; JoinPeriods then unites the
    // periods.
    if (element == kPeriod) continue;
    key += {'\0', static_cast<char>(tag.number)};
    if (element == kTitle && IsWomansTitle(tag.sTagData)) {
      // One spelling for the three titles: "Miss" and "Mrs" before the same name give equal keys.
      key += "MS";
    } else {
      for (char c : tag.sTagData) key += kernel::ToUpper(c);
    }
  }
  for (const LL2RangeItem& run : level.range.items) key += DescribeRun(level.range, run);
}

void MergeEqualAddresses(UFPicklist& list) {
  const size_t held = list.entries.size();
  std::unordered_map<std::string, UFMatch*> firsts;
  TakeEntries(list, [&](UFMatch& later) {
    if (!IsAddressEntry(later)) return false;
    const auto [first, is_new] = firsts.try_emplace(KeyOfTexts(later), &later);
    if (is_new) return false;
    // The first entry stays where it is and takes over the positions of the later one, which would
    // otherwise go with it.
    first->second->AddPositions(later.pdwDataObject);
    JoinPeriods(*first->second, *later.ptData);
    return true;
  });
  RecountMatches(list, held);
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
  // The passes recount on their own as they go. Going back to the number found at the start keeps
  // a removed entry from being counted twice.
  list.dwMatches = found;
  RecountMatches(list, held);
}

void AddAddressSteppedInto(UFPicklist& list) {
  const UFMatch* from = list.ptStepFrom;
  if (from == nullptr || list.ptCrude != nullptr || !IsAddressByItself(*from)) return;
  const Home home = HomeOf(*from->ptData);
  const bool listed = std::ranges::any_of(list.entries, [&](const auto& held) {
    return IsAddressEntry(*held) && !HasName(*held) && HomeOf(*held->ptData) == home;
  });
  if (listed) return;
  UFMatch& itself = list.Add(AddressWithoutPerson(*from));
  // Replaces the position worked out from the deepest level with the full set of the entry stepped
  // from.
  itself.pdwDataObject = from->pdwDataObject;
  itself.dwFlags = (itself.dwFlags | entry::kBottom) & ~entry::kExpandedRange;
  itself.wScore = 0;
}

// Sorts the entries into households by Home, then lets each household gather its persons. Entries
// without a premise take no part.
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
      // Only empties the slot; erasing here would move the slots that the households point to.
      one.reset();
    }
  }
  // Those who live at the address stepped into are what the step is to show.
  if (const LL2Data* from = NearestStepFromAddress(list)) households.erase(HomeOf(*from));
  for (auto& [home, household] : households) GatherPersons(list, household);
  std::erase(list.entries, nullptr);

  // Comes after the gathering, because adding an entry can move the vector's slots.
  AddAddressSteppedInto(list);
  RecountMatches(list, held);
}

}  // namespace framework
