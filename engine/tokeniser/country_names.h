// Looks in the last tokens for a country: its code on a country line, its letters before a
// postcode, or one of its names. The tokeniser does it to keep these words out of the search,
// country spotting to choose a data set.
#pragma once

#include <span>

#include "engine/tokeniser/country_file.h"
#include "engine/tokeniser/country_table.h"
#include "engine/tokeniser/tokeniser.h"

namespace tokeniser {

struct CountrySearch {
  const CountryData& countries;
  const EuroSettings& euro;
  const settings::TokeniserRecord& postcodes;
  const Trace& trace;
  DataSetKind data_set = DataSetKind::kUnknown;   // if known, only its own country counts
  const HomeCountry* home = nullptr;              // whose conflicts are heeded,
  std::span<const TOKCountryRow> installed = {};  // but not against these countries
  bool cut = false;                               // the words found leave the search,
  CountryName name = CountryName::kLeaves;        // with the names that do not stay
  bool cities = false;                            // a foreign city of the home country is enough
};

// Leaves what it finds in the block's country and country_code.
[[nodiscard]] KXStatus SpotCountry(const CountrySearch& search, TOKTokenBlock& block);

}  // namespace tokeniser
