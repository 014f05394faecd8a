// The file country.ini in the program's directory, which says how addresses name their countries.
// Its own comments describe its keys. The process reads it once for all who hold it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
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
struct HashOfKey {
  using is_transparent = void;
  size_t operator()(std::string_view key) const { return std::hash<std::string_view>()(key); }
};
// Every word of a typed line is looked up.
using CountriesByName = std::unordered_map<std::string, Country, HashOfKey, std::equal_to<>>;

// What holds while a user works with the data of one country.
struct HomeCountry {
  CountriesByName foreign_cities;
  // Places at home that sound like countries.
  std::unordered_set<std::string, HashOfKey, std::equal_to<>> conflicts;
  // The country's own codes. Elsewhere CA and DE are states.
  std::unordered_set<std::string, HashOfKey, std::equal_to<>> codes;
};

struct EuroPostcode {
  Country country;
  std::string prefix;
  settings::PostcodeFormat format;
};

struct CountryData {
  std::map<std::string, Country, std::less<>> codes;
  CountriesByName names;
  std::unordered_set<std::string, HashOfKey, std::equal_to<>> others;  // by name, without a code
  std::map<std::string, HomeCountry, std::less<>> homes;               // by code
  std::vector<EuroPostcode> euro_postcodes;
  size_t longest_euro_prefix = 0;
};

// Null when the file does not know the country.
const HomeCountry* HomeOf(const CountryData& countries, DataSetKind kind);

[[nodiscard]] KXStatus ReadCountryData(KXIni file, CountryData& data);
[[nodiscard]] KXStatus AcquireCountryData(std::shared_ptr<const CountryData>& data);

}  // namespace tokeniser
