// Small questions about the address of a pick-list entry. What every module asks of a record stands
// in element_data.h and range.h.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"

inline const LL2Object* UFFindObject(const LL2Data& address, uint16_t type) {
  return address.FindObject(type);
}

namespace framework {

// A set of object types: bit n is type n.
using ObjectMask = uint32_t;
constexpr ObjectMask MaskOf(std::initializer_list<uint16_t> types) {
  ObjectMask mask = 0;
  for (uint16_t type : types) mask |= 1U << type;
  return mask;
}
// What tells one address of a street from the next.
inline constexpr ObjectMask kPremiseLevel =
    MaskOf({datafiles::kPremise, datafiles::kRange, datafiles::kOrganisation, datafiles::kPoBox});

bool HoldsObject(const LL2Data& address, ObjectMask types);
// The same, counting also the elements that its ranges stand for.
bool HoldsOrRangesOver(const LL2Data& address, ObjectMask types);
inline bool HasPremiseLevel(const LL2Data& address) { return HoldsObject(address, kPremiseLevel); }
inline bool HasStreet(const LL2Data& address) {
  return address.FindObject(datafiles::kStreet) != nullptr;
}
// Whether the search text matched one of the object's texts.
bool HasMatchedTag(const LL2Data& address, uint16_t type);

// The deepest level of those with a position below the limit (0: no limit) that are not excluded.
// Exclusions name an object and a level, or kAnyElement for all its levels. No level: null.
UFLevelEntry LevelBelow(const LL2Data& address, uint32_t limit = 0,
                        std::span<const DDFElementCode> exclusions = {});
// 0 for none.
uint32_t GreatestPosition(const LL2Data& address);
uint32_t SecondGreatestPosition(const LL2Data& address);
bool HoldsPosition(const LL2Data& address, uint32_t position);
// The entry flags that the deepest level gives: address leaf, and end of a base address.
uint32_t LeafFlags(const LL2Data& address);

// Whether the level is a typed number that the street lacks. The houses below have other numbers.
inline bool IsTypedHouse(uint16_t object, const LL2Level& level) {
  return object == datafiles::kPremise && level.number == 0 && level.dwPos == 0;
}
// The first run of the address's ranges, or the first in which a member is chosen; null for none.
const LL2RangeItem* FirstRun(const LL2Data& address);
const LL2RangeItem* ChosenRun(const LL2Data& address);
// The first run, unless a member is chosen or spelt out by a level of an additional set.
const LL2RangeItem* OpenRun(const LL2Data& address);
bool SpellsOutMember(const LL2Data& address);
// The chosen member as a text; empty for none.
std::string_view RangePremiseText(const LL2Data& address);
bool RangePremiseTextsAgree(const LL2Data& a, const LL2Data& b);
// Gives the first run of that object and level the text as its member, and the runs parallel to it
// theirs. False when there is no such run.
bool SetRangePremiseText(LL2Data& address, uint16_t object, uint16_t level, std::string_view text);
// The same for one run of a range. A number is filled up with zeros to the run's width.
void SetRangePremiseText(LL2Range& range, LL2RangeItem& run, std::string_view text);
void ForgetChosenMembers(LL2Data& address);

// Whether the address ends in a placeholder whose code begins with "P": in Australia a building
// that only stands for the addresses in it.
bool IsPrimaryPoint(const LL2Data& address);

// Whether the name of this number, from 0, is an alternative one: a kNextGroup stands before it.
bool IsAlternativeName(std::string_view text, uint16_t number);
// The first name that the text has, with blanks between its sub-items.
std::string DisplayCopy(std::string_view text);

void RemoveObject(LL2Data& address, uint16_t type);

// Whether the first three letters of a data map's name are those of the United States.
inline bool IsUnitedStates(std::string_view code) {
  return code == "USA" || code == "USN" || code == "USE";
}

// The order by which matches are scored. "9" is the house 9 rather than a unit 9; all other
// elements of an object are equals, among which the list's own order decides.
std::vector<DDFElementCode> ScoringOrder(std::span<const uint16_t> sort_order,
                                         std::span<const DDFElementCode> item_order);

}  // namespace framework
