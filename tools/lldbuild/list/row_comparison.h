// What the rows of a list tell of each other: a town, county or postcode that one of them lacks.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "tools/lldbuild/list/list_country.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

struct AddressRow {
  uint32_t line = 0;  // of the list
  ListedAddress address;
  std::vector<std::string> changes;  // that are sure, unlike the guesses of the address
};

struct SharedCounty {
  std::string town, county;
  std::vector<uint32_t> lines;  // of the rows that lacked it
};

// The letters or the digit by which a country's postcodes begin in one part of it.
std::string_view AreaOf(std::string_view postcode);
// The "AB1" of "AB1 2CD", and the whole of "3999"
std::string_view DistrictOf(std::string_view postcode);
// Of two houses with the same postcode, where each has its own, one has a wrong number.
void DoubtOtherNumbers(std::span<AddressRow> rows, const ListCountry& country);
// A row without a town has that of the others with its postcode, if these agree.
void ShareTowns(std::span<AddressRow> rows, const ListCountry& country);
// With the county in some rows only, a town would be two, each with a part of its streets. Its
// namesakes elsewhere, which their postcodes tell, get none.
std::vector<SharedCounty> ShareCounties(std::span<AddressRow> rows, const ListCountry& country);
// A house without a postcode has that of its other rows, or else that of its neighbours.
void SharePostcodes(std::span<AddressRow> rows, const ListCountry& country);

}  // namespace lldbuild
