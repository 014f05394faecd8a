// Lists of addresses as anybody's spreadsheet may have saved them.
#include <span>

#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/list/listed_address.h"

namespace {

lldbuild::SettingsText StreetTypes() {
  lldbuild::SettingsText settings;
  settings.Set("Dictionary", "Qualifier", "street,st,str\n+road,rd\n+rue");
  settings.Set("Common", "SpecialAbbrevs", "[STREETS]\n+E,Strasse,Str.");
  return settings;
}

void ReadAddresses(std::span<const lldbuild::ListRow> rows, const lldbuild::ListCountry& country) {
  const lldbuild::StreetNames streets(country, StreetTypes());
  const lldbuild::Provinces provinces("ON,Ontario\n+QC,Quebec");
  const lldbuild::ListColumns columns(rows[0], country);
  for (const lldbuild::ListRow& row : rows.subspan(1)) columns.Read(row, streets, provinces);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Types stand behind a street's name, at either end, or within its word.
  for (const char* data_set : {"LPG", "CAN", "DEU", "IRL", "NZL"}) {
    try {
      const auto rows = lldbuild::ReadListRows({reinterpret_cast<const char*>(data), size});
      if (!rows.empty()) ReadAddresses(rows, *lldbuild::ListCountryOf(data_set));
    } catch (const lldbuild::InputError&) {
      // The list has no columns that say what they are.
    }
  }
  return 0;
}
