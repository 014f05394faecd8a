// Lists of addresses as anybody's spreadsheet may have saved them.
#include <map>
#include <span>

#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/list/listed_address.h"

namespace {

lldbuild::SettingsText Settings() {
  lldbuild::SettingsText settings;
  settings.Set("Words", "Type", "Street,St,Str\n+Road,Rd");
  settings.Set("Words", "LeadingType", "Rue");
  settings.Set("Words", "TypeEnding", "Strasse,Str");
  settings.Set("Words", "Direction", "North,N");
  settings.Set("Words", "Unit", "Flat,Fl");
  settings.Set("Words", "Number", "No,Nr");
  settings.Set("Words", "Plot", "Lot");
  settings.Set("Words", "Route", "RR");
  settings.Set("VelmoraShared", "CareOf", "C/O");
  settings.Set("Common", "CANProvinceList", "ON,Ontario\n+QC,Quebec");
  return settings;
}

void ReadAddresses(std::span<const lldbuild::ListRow> rows, const lldbuild::ListCountry& country) {
  static std::map<std::string_view, lldbuild::CountryWords> known;
  const auto words = known.try_emplace(country.data_set, country, Settings()).first;
  const lldbuild::ListColumns columns(rows, country);
  for (const lldbuild::ListRow& row : rows.subspan(columns.FirstRow())) {
    lldbuild::ListedAddress address;
    columns.Read(row, words->second, address);
  }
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
