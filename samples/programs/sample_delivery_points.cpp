// Delivery-point validation for the sample installation. It has the entries of the post office's
// library and nothing else of it: it confirms what the invented table sample_points.txt holds, and
// says in its version that it is a sample. The caller never opens or closes it during a look-up.
//
// A line of the table is a ZIP Code, a +4 code, the house or box number, the unit number or "-",
// and then any of the words "vacant" and "agency". Lines that begin with "#" are remarks.
#include <cstring>
#include <fstream>
#include <map>
#include <memory>
#include <sstream>
#include <string>
#include <tuple>

#define EXPORTED extern "C" __attribute__((visibility("default")))

namespace {

// Places in the records that engine/format/addenza/resources/delivery_point_library.cpp describes.
constexpr size_t kTablesDirectory = 96;
constexpr size_t kZip = 5, kAddOn = 11, kPrimaryNumber = 20, kSecondaryNumber = 31;
constexpr size_t kAgency = 58, kVacant = 59, kConfirmation = 60, kFootnotes = 61, kStreetBox = 69;

struct Point {
  bool vacant = false, agency = false;
};
using Building = std::tuple<std::string, std::string, std::string>;  // ZIP Code, +4 code, number
using Units = std::map<std::string, Point>;                          // the building itself is "-"
// Never destroyed: threads may go on searching while their program ends.
std::map<Building, Units>& buildings = *std::make_unique<std::map<Building, Units>>().release();

bool ReadTable(const std::string& directory) {
  std::ifstream table(directory + "sample_points.txt");
  for (std::string line; std::getline(table, line);) {
    std::istringstream words(line);
    std::string zip, add_on, number, unit;
    if (line.starts_with('#') || !(words >> zip >> add_on >> number >> unit)) continue;
    Point& point = buildings[{zip, add_on, number}][unit];
    for (std::string word; words >> word;) {
      point.vacant = point.vacant || word == "vacant";
      point.agency = point.agency || word == "agency";
    }
  }
  return table.eof();
}

void Answer(char* record, char confirmation, const char* footnotes, const Point& point = {}) {
  record[kConfirmation] = confirmation;
  std::strcpy(record + kFootnotes, footnotes);
  record[kAgency] = point.agency ? 'Y' : 'N';
  record[kVacant] = point.vacant ? 'Y' : 'N';
  record[kStreetBox] = 'N';
}

}  // namespace

EXPORTED int z4DpvOpencfg(const char* configuration) try {
  const char* directory = nullptr;
  std::memcpy(&directory, configuration + kTablesDirectory, sizeof directory);
  buildings.clear();
  return ReadTable(directory) ? 0 : 1;
} catch (const std::bad_alloc&) {
  return 1;
}

EXPORTED int z4CloseDpv() {
  buildings.clear();
  return 0;
}

EXPORTED int dpvLookup(char* record) {
  const auto building = buildings.find({record + kZip, record + kAddOn, record + kPrimaryNumber});
  const bool has_unit = record[kSecondaryNumber] != '\0';
  if (building == buildings.end()) {
    Answer(record, 'N', "AAM3");  // no such number
    return 0;
  }
  const Units& units = building->second;
  if (const auto unit = units.find(has_unit ? record + kSecondaryNumber : "-");
      unit != units.end()) {
    Answer(record, 'Y', "AABB", unit->second);
  } else if (has_unit) {
    Answer(record, 'S', "AACC");  // the unit is not known
  } else {
    Answer(record, 'D', "AAN1");  // a unit is wanted
  }
  return 0;
}

EXPORTED void z4ver(char* text) { std::strcpy(text, "Zel sample, not of any post office"); }
EXPORTED const char* z4DpvGetDate() { return "20260315"; }

// The table is always in memory and there is no log.
EXPORTED int z4DpvLoadToMemory(int) { return 0; }
EXPORTED int SetLogDir_cdecl(const char*) { return 1; }
// These must exist, and nothing calls them.
EXPORTED int z4ReloadDpv() { return 1; }
EXPORTED int z4DpvAdrInq() { return 1; }
