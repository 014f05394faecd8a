/*
 * Turns the country file into lookup tables and shares one read-only copy of them through the
 * registry. AcquireCountryData asks the registry for the object; TOKLoadCountryFile builds it for
 * the first holder, and DropCountryData deletes it after the last. ReadCountryData does the
 * parsing: it collects the codes first, then reads the sections of each country, and lastly the
 * other names and the euro postcodes. Names and codes are stored under the key that NameKey makes,
 * so whoever searches the tables must fold the text in the same way.
 */
#include "engine/tokeniser/country_file.h"

#include <utility>

#include "engine/tokeniser/country_table.h"
#include "engine/tokeniser/messages.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/program/start.h"
#include "kernel/shared_registry.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

constexpr char kCountryDataKey[] = "(=^_^=)";
constexpr size_t kCodeLength = 3;

// Only the first three characters count. A code that the country table does not know is kept as
// text with kOther, so the country can still be named although it has no data set.
Country CountryOfCode(std::string_view code) {
  code = code.substr(0, kCodeLength);
  const DataSetKind kind = TOKLookupCountry(code).kind;
  return {kind == DataSetKind::kUnknown ? DataSetKind::kOther : kind, std::string(code)};
}

// The file may be UTF-8, as ours is, or Windows-1252.
std::vector<std::string> CountryLines(KXIni& file, const char* section, const std::string& key) {
  std::vector<std::string> lines = kernel::IniLines(file, section, key.c_str());
  std::erase(lines, "");
  for (std::string& line : lines) line = kernel::FromUtf8(line);
  return lines;
}

void ReadCountry(KXIni& file, const Country& country, CountryData& data) {
  // The entry is made even if the file has nothing else for this country. HomeOf relies on that
  // when it calls at() for any key in `codes`.
  HomeCountry& home = data.homes[NameKey(country.code)];
  for (const std::string& line : CountryLines(file, "Foreign Cities", country.code + "Cities")) {
    const auto parts = kernel::Split(line, ',');
    // A line without a comma is passed over, and of two lines for one city the first stays.
    if (parts.size() > 1) home.foreign_cities.emplace(NameKey(parts[0]), CountryOfCode(parts[1]));
  }
  for (const std::string& line : CountryLines(file, "Exceptions", country.code + "Conflict")) {
    for (std::string_view name : kernel::Split(line, ',')) home.conflicts.insert(NameKey(name));
  }
  home.codes.insert(NameKey(country.code));
  for (const std::string& code : CountryLines(file, "Own codes", country.code + "Code")) {
    home.codes.insert(NameKey(code));
  }
  for (const std::string& name :
       CountryLines(file, "Country descriptors", country.code + "Descriptor")) {
    data.names.emplace(NameKey(name), country);
  }
}

KXStatus ReadEuroPostcodes(KXIni& file, const Country& country, CountryData& data) {
  for (const std::string& line :
       CountryLines(file, "Euro postcodes", country.code + "EuroPostcode")) {
    const auto parts = kernel::Split(line, ',');
    // Unlike a bad line for a city, this one fails the whole load.
    if (parts.size() < 2) return KXReportError(kBadCountryFile, "TOK: Bad euro postcode specifier");
    EuroPostcode& euro = data.euro_postcodes.emplace_back();
    euro.country = country;
    euro.prefix = parts[0];
    // The spotter compares this with a word's length to skip long words without going through the
    // list.
    data.longest_euro_prefix = std::max(data.longest_euro_prefix, euro.prefix.size());
    euro.format.pattern = parts[1];
  }
  return 0;
}

KXStatus TOKLoadCountryFile(void** slot_object, uint32_t holders, SHRAcquire& /*request*/) {
  // With a holder present the slot already has the tables, and they are shared as they are.
  if (holders > 0) return 0;
  KXFileHandle handle = -1;
  if (KXFileOpen(nullptr, KXProgramDir(), "country", "!ini", kFileRead, &handle) != 0) {
    return KXReportError(kNoCountryFile, "TOK: Unable to open country file");
  }
  const kernel::File closer(handle);

  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("TOK: Unable to allocate country list");
    KXIni file;
    if (KXIniRead(file, handle) != 0) {
      return KXReportError(kConfigurationUnreadable, "TOK: Unable to read from country file");
    }
    auto data = std::make_unique<CountryData>();
    // The slot is filled only after everything was read. On an error the half-filled tables are
    // freed here and the slot stays as it was.
    RETURN_IF_ERROR(ReadCountryData(file, *data));
    *slot_object = data.release();
    return 0;
  });
}

void DropCountryData(void** slot_object, void* /*released*/, uint32_t remaining) {
  if (remaining > 0) return;
  // The slot is emptied before the delete, so it does not keep a pointer to freed tables.
  std::unique_ptr<CountryData>(static_cast<CountryData*>(std::exchange(*slot_object, nullptr)))
      .reset();
}

}  // namespace

// "St. Helena" becomes "STHELENA". Each letter or digit must give exactly one character, because
// CountrySpotter::ByName counts them in the text to find its place in the key. A text without any
// gives an empty key.
std::string NameKey(std::string_view name) {
  std::string key;
  for (char c : name) {
    if (kernel::IsAlnum(c)) key += kernel::FoldUpper(c);
  }
  return key;
}

// The country file knows the country itself, and of its codes not always the first.
const HomeCountry* HomeOf(const CountryData& countries, DataSetKind kind) {
  for (const auto& [code, country] : countries.codes) {
    const bool is_home = country.kind == kind || TOKIsAliasOf(country.kind, kind);
    // Many countries share kOther, so it cannot tell which one is home and finds none. The pointer
    // is valid as long as `countries` is.
    if (is_home && kind != DataSetKind::kOther) return &countries.homes.at(code);
  }
  return nullptr;
}

KXStatus ReadCountryData(KXIni file, CountryData& data) {
  KXIniSetMode(file, kIniNoDefault);
  for (const std::string& code : CountryLines(file, "Country descriptors", "CountryList")) {
    const Country country = CountryOfCode(code);
    data.codes.emplace(NameKey(country.code), country);
  }
  // The map has dropped repeated codes, so each country is read once, in the order of the keys and
  // not of the file. If two countries claim one name, the lower key keeps it.
  for (const auto& [key, country] : data.codes) ReadCountry(file, country, data);
  for (const std::string& line : CountryLines(file, "Other countries", "Names")) {
    for (std::string_view name : kernel::Split(line, ',')) data.others.insert(NameKey(name));
  }
  for (const std::string& code : CountryLines(file, "Euro postcodes", "EuroPostcodeList")) {
    RETURN_IF_ERROR(ReadEuroPostcodes(file, CountryOfCode(code), data));
  }
  return 0;
}

KXStatus AcquireCountryData(std::shared_ptr<const CountryData>& data) {
  SHRAcquire acquire{.slot = kSlotCountryTable,
                     .key = kCountryDataKey,
                     .constructor = TOKLoadCountryFile,
                     .destructor = DropCountryData};
  RETURN_IF_ERROR(SHRRequest(acquire));
  SHRRelease release{acquire.slot, acquire.key, acquire.object};
  // The deleter does not free the tables but gives this hold back to the registry. Copies of the
  // pointer share one hold, while each further call takes its own.
  data = std::shared_ptr<const CountryData>(
      static_cast<const CountryData*>(acquire.object),
      [release](const CountryData*) mutable { (void)SHRRequest(release); });
  return 0;
}

}  // namespace tokeniser
