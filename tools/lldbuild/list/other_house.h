// Notes that tell of another house than their row has.
#pragma once

#include <string_view>

namespace lldbuild {

class CountryWords;

struct OwnHouse {
  std::string_view number = {}, street = {}, town = {}, postcode = {};
};
// Whether a note has the number of a house that may be meant instead: "now 17 Station Terrace" and
// "or 15", or "Mill Cottage or" before another one, but neither "was 3 Bull St" nor "key at no.
// 16".
// Beside 14 Mill Road, "now 14" has no other, but "not 14", "its 17", "now 14 High Street" and "not
// Rd" do.
bool TellsOtherHouse(std::string_view note, const CountryWords& words, const OwnHouse& own = {});
// "demolished 2020", "not built yet" and "gone to son in Ashby"
bool TellsNobodyIsThere(std::string_view note, const CountryWords& words);

}  // namespace lldbuild
