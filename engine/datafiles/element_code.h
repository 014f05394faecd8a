// The objects that an address in the data files is made of. What a data set's elements are called
// and hold is the settings' business, not asked here.
#pragma once

#include "kernel/element_code.h"
#include "kernel/types.h"

namespace datafiles {

// Object types of an address.
inline constexpr uint16_t kPremise = 0;
inline constexpr uint16_t kRange = 1;  // a run of premises or other elements in one level
inline constexpr uint16_t kOrganisation = 2;
inline constexpr uint16_t kStreet = 3;
inline constexpr uint16_t kPostcode = 4;
inline constexpr uint16_t kPoBox = 5;
inline constexpr uint16_t kPlace = 6;
inline constexpr uint16_t kCountry = 7;
inline constexpr uint16_t kPlaceholder = 9;  // delivery id or "the building itself": has no texts
inline constexpr uint16_t kName = 11;
inline constexpr uint16_t kCodeText = 13;  // computed from ancillary bytes, never stored
inline constexpr uint16_t kFinding = 16;   // written by the engines
inline constexpr uint16_t kTelephoneKey = 17;
inline constexpr uint16_t kKey = 18;
inline constexpr uint16_t kUnplaced = 19;  // text for which the engines found no element
inline constexpr uint16_t kObjectTypes = 20;

// Whether two codes name the same element, any agreeing with everything. Items are not compared.
inline bool SameElement(const DDFElementCode& a, const DDFElementCode& b) {
  auto same = [](uint16_t x, uint16_t y) { return x == y || x == kAnyElement || y == kAnyElement; };
  return same(a.object, b.object) && same(a.level, b.level) && same(a.tag, b.tag);
}

}  // namespace datafiles
