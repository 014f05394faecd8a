// What a text is that stands where an address has its town or village. Columns slip, and people
// write into them what they like, so whoever takes a text for a place asks here first.
#pragma once

#include <cstdint>
#include <string_view>

namespace lldbuild {

class CountryWords;
struct ListedAddress;

enum class PlaceKind : uint8_t {
  kPlace,    // a town or village, as nothing tells otherwise
  kRegion,   // "Northumberland", "Digby Co": no town is called so, unlike Durham
  kCountry,  // "England", "France"
  kPart,     // of a house: "Basement", "Unit B"
  kOther     // "Head Office", "Billing address"
};
PlaceKind KindOfPlace(std::string_view text, const CountryWords& words);
// Whether it is called as many towns are, though firms and people may be: "Kidderminster", "Rose
// Bay".
bool SoundsLikeTown(std::string_view name);
// Whether a name beside a street may be a place's, rather than that of a firm or person: it sounds
// so, or they have a column of their own.
bool MayBePlace(std::string_view name, const ListedAddress& address);
// Whether it is written as no place is: "SWS SeceuroGlide".
bool HasOddCapitals(std::string_view name);

}  // namespace lldbuild
