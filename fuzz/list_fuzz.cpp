// Lists of addresses as anybody's spreadsheet may have saved them. Whatever they hold, the data set
// that is made of them can be compiled.
#include <cstdio>
#include <cstdlib>
#include <map>
#include <sstream>

#include "tools/lldbuild/indexes/typedown_index.h"
#include "tools/lldbuild/input/data_set.h"
#include "tools/lldbuild/list/list_to_set.h"

namespace {

using lldbuild::InputFile;
using lldbuild::ListCountry;

// The size of the input picks a country, the bytes are read as a list of its addresses, and the
// addresses are compiled into a data set with its typedown index. An InputError while the list is
// read is an ordinary refusal, but the same error while compiling aborts. The words of a country
// are read once and kept for later inputs.
const lldbuild::CountryWords& WordsOf(const ListCountry& country) {
  // The keys are only views, so the names of the data sets must outlive this map.
  static std::map<std::string_view, lldbuild::CountryWords> known;
  const auto words = known.find(country.data_set);
  if (words != known.end()) return words->second;
  return known.try_emplace(country.data_set, WordsIn(SAMPLE_SETTINGS, country)).first->second;
}

void Compile(const ListCountry& country, const std::string& addresses) {
  std::stringstream stream;
  stream << "@set " << country.data_set << " date=15/03/2026\n@order\n"
         << country.order << "\n@settings\n[KXDefault]\nSection=\n@data\n"
         << addresses;
  InputFile input(stream, "list");
  lldbuild::DataSet set;
  try {
    lldbuild::ReadDataSet(input, "no folder", set);
    // Building the index stands inside the try as well, so an InputError from it counts like one
    // from reading.
    lldbuild::TypedownIndex typedown(set.store, set.typedown);
  } catch (const lldbuild::InputError& error) {
    std::fprintf(stderr, "%s\n%s", error.what(), addresses.c_str());
    std::abort();
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr const char* kDataSets[] = {"LPG", "AUS", "CAN", "NZL", "IRL", "DEU", "NLD"};
  // A size of 9 gives index 2, CAN. The result is dereferenced at once, so each name in the list
  // must be one that ListCountryOf knows.
  const ListCountry& country = *lldbuild::ListCountryOf(kDataSets[size % std::size(kDataSets)]);
  lldbuild::ListReport report;
  std::string addresses;
  try {
    const std::string_view list(reinterpret_cast<const char*>(data), size);
    addresses = AddressesOfList(list, "list", WordsOf(country), report);
  } catch (const lldbuild::InputError&) {
    return 0;  // it has no columns that say what they are
  }
  if (!addresses.empty()) Compile(country, addresses);
  return 0;
}
