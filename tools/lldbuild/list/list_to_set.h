// Makes the input of a data set out of a list of addresses, as lists are: rows written in capitals,
// with short forms, twice, or without a postcode. Texts that mean the same are written the same
// way, as most rows have them.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_country.h"

namespace lldbuild {

struct ListReport {
  std::string error;                 // empty when the set was written
  std::vector<std::string> remarks;  // on each row that was changed or left out
  std::string summary;
};

// The lines that a data set has for the addresses of a list, whose name the remarks give. Throws
// InputError for a text that is no list.
std::string AddressesOfList(std::string_view list, const std::string& name,
                            const CountryWords& words, ListReport& report);

// What the settings in the folder say of a country, of which list_country.h has a list. Throws
// InputError for those that no engine could read.
CountryWords WordsIn(const std::filesystem::path& folder, const ListCountry& country);

// A file that is there already is replaced only when it was made of a list too.
ListReport WriteSetOfList(const std::filesystem::path& list, const std::filesystem::path& set,
                          const CountryWords& words);
// With the settings in the folder "settings" beside the set.
ListReport WriteSetOfList(const std::filesystem::path& list, const std::filesystem::path& set,
                          const ListCountry& country);

}  // namespace lldbuild
