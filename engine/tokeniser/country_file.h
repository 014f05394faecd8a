// The file country.ini in the program's directory, which says how addresses name their countries.
// Its own comments describe its keys. The process reads it once for all who hold it.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "engine/settings/records/tokeniser_record.h"
#include "engine/tokeniser/data_set_kind.h"
#include "kernel/ini/ini.h"

namespace tokeniser {

struct Country {
  DataSetKind kind = DataSetKind::kUnknown;  // kOther for one that has no data set
  std::string code;
};

// Names are compared by their letters and digits alone, without case or accents.
std::string NameKey(std::string_view name);
using CountriesByName = std::map<std::string, Country, std::less<>>;

// What holds while a user works with the data of one country.
struct HomeCountry {
  CountriesByName foreign_cities;
  std::set<std::string, std::less<>> conflicts;  // places at home that sound like countries
};

struct EuroPostcode {
  Country country;
  std::string prefix;
  settings::PostcodeFormat format;
};

struct CountryData {
  CountriesByName codes, names;
  std::map<std::string, HomeCountry, std::less<>> homes;  // by code
  std::vector<EuroPostcode> euro_postcodes;
  size_t longest_euro_prefix = 0;
};

// Null when the file does not know the country.
const HomeCountry* HomeOf(const CountryData& countries, DataSetKind kind);

[[nodiscard]] KXStatus ReadCountryData(KXIni file, CountryData& data);
[[nodiscard]] KXStatus AcquireCountryData(std::shared_ptr<const CountryData>& data);

}  // namespace tokeniser
