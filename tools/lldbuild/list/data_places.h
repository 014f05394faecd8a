// Where the data of a country have the parts of an address: a German house has no name of its own,
// and a Dutch flat is an addition to its number.
#pragma once

namespace lldbuild {

class CountryWords;
struct ListedAddress;

// Puts them there. What a column held that is no part of an address is lost.
void FitToData(const CountryWords& words, ListedAddress& address);

}  // namespace lldbuild
