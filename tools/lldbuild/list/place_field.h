// A field that says where an address lies: its town, region and postcode, in any order and with any
// signs between them.
#pragma once

#include <string>

#include "tools/lldbuild/list/country_words.h"

namespace lldbuild {

struct PlaceField {
  std::string postcode, region;  // "3999" and "VIC"; empty for what it lacks
  std::string town;              // what is left: "Sampleton", "Halle (Saale)", "Nether End, Ashby"
};

// Of "Sampleton (VIC) 3999", "01067 - Musterstadt" and "Sampletown, Co. Cork". The region must have
// signs around it: "Sampleton VIC" is left as it is.
PlaceField ReadPlaceField(std::string text, const CountryWords& words);
// The postcode that ends or begins a line is taken off it.
std::string TakePostcode(std::string& text, const ListCountry& country);

}  // namespace lldbuild
