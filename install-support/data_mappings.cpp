// The exports that write DataMappings. The mappings that are there stay lines of text: the only
// change ever made to one is a number behind its id.
#include <algorithm>

#include "engine/transport/housekeeping/allowed_uses.h"
#include "install-support/installed_entries.h"
#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/program/start.h"

using namespace install_support;

namespace {

// What a new mapping is cut to.
constexpr size_t kLongestId = 19;
constexpr size_t kLongestMappingName = 79;

constexpr char kMappingTexts[] = "KIRES_STR_WDI";
constexpr uint16_t kDefaultIdText = 2100;
constexpr uint16_t kDefaultNameText = 2101;

Lines _ReadMappings(KXIni& configuration) {
  Lines mappings = kernel::DataMappingLines(configuration);
  std::erase(mappings, "");
  return mappings;
}

// Without mappings the key keeps what it has.
KXStatus _WriteMappings(KXIni& configuration, const Lines& mappings) {
  if (mappings.empty()) return 0;
  return kernel::IniSetLines(configuration, KXDefaultSection(), kernel::kDataMappingsKey, mappings);
}

// The first line with exactly this id, or null.
std::string* _MappingExists(std::string_view id, Lines& mappings) {
  const auto found = std::ranges::find(mappings, id, kernel::FirstField);
  return found != mappings.end() ? &*found : nullptr;
}

// Frees an id: the mapping that has it becomes GBR_0001, or the next that is free.
void _BackupMapping(const std::string& id, Lines& mappings) {
  std::string* older = _MappingExists(id, mappings);
  if (older == nullptr) return;
  std::string numbered;
  int number = 0;
  do {
    numbered = kernel::Format("%s_%4.4d", id.c_str(), ++number);
  } while (_MappingExists(numbered, mappings) != nullptr);
  older->replace(0, older->find(','), numbered);
}

// The text given, or else the library's own with the code in place of its "%s". That text comes
// from a file, so it is never used as a format.
KXStatus GivenOrDefault(std::string given, uint16_t text_id, const std::string& code,
                        size_t longest, std::string* text) {
  if (given.empty()) {
    char pattern[KXISI_VALUE_SIZE];
    RETURN_IF_ERROR(KXIsi_ResGetString(kMappingTexts, text_id, pattern, sizeof pattern));
    given = pattern;
    if (const size_t at = given.find("%s"); at != std::string::npos) given.replace(at, 2, code);
  }
  *text = kernel::Trim(std::string_view(given).substr(0, longest));
  return Require(text->find(',') == std::string::npos, "A mapping's id and name hold no comma");
}

KXStatus ReadVintage(const std::string& path, std::string* vintage) {
  char date[KXISI_DATE_SIZE];
  RETURN_IF_ERROR(KXIsi_DataVintage(date, path.c_str(), nullptr));
  *vintage = date;
  return 0;
}

// The base set, then in the order of their names those additional sets of its release in the folder
// that leave it searchable.
KXStatus FindSets(const std::string& code, const std::string& folder, Lines* sets) {
  std::string path, release;
  RETURN_IF_ERROR(KXFileMakeName(&path, folder.c_str(), code.c_str(), "!.dts"));
  RETURN_IF_ERROR(ReadVintage(path, &release));
  sets->push_back(code);

  Lines names;
  RETURN_IF_ERROR(KXFileMakeName(&path, folder.c_str(), "*", "!.ads"));
  RETURN_IF_ERROR(kernel::ListDirectory(path.c_str(), kListFiles, &names));
  for (const std::string& name : names) {
    const std::string set = kernel::Upper(name.substr(0, name.find('.')));
    if (!housekeeping::MayJoinUnasked(code, set)) continue;

    std::string vintage;
    RETURN_IF_ERROR(KXFileMakeName(&path, folder.c_str(), name.c_str(), nullptr));
    RETURN_IF_ERROR(ReadVintage(path, &vintage));
    if (vintage == release) sets->push_back(set);
  }
  return 0;
}

// The folder that the key records for a base set, or nothing.
std::string RecordedFolder(KXIni& configuration, const char* key, const std::string& code) {
  for (const tagDATASPEC_t& entry : _ReadDataKeys(configuration, key, LineForm::kData)) {
    if (kernel::EqualNoCase(entry.sTrueISO, code)) return entry.sDataDir;
  }
  return {};
}

// While data wait, an older release is in use. A mapping cannot be searched with a set that this
// release lacks, so such sets are left out.
void LeaveOutSetsThatWait(KXIni& configuration, const std::string& folder, Lines* sets) {
  const std::string& code = sets->front();
  const std::string in_use = RecordedFolder(configuration, kernel::kInstalledDataKey, code);
  const bool waits =
      !in_use.empty() &&
      kernel::EqualNoCase(WithoutClosingSeparators(folder),
                          RecordedFolder(configuration, kernel::kNewInstalledDataKey, code));
  if (!waits) return;
  const auto left_out = std::remove_if(sets->begin() + 1, sets->end(), [&](const auto& set) {
    return !KXFileExists(in_use.c_str(), set.c_str(), "!.ads");
  });
  sets->erase(left_out, sets->end());
}

kernel::DataMappingLine _InstCountryToStruct(const std::string& country_line) {
  const std::string_view code = kernel::FirstField(country_line);
  const std::string name = _ParseDataInfo(country_line, LineForm::kCountry).sDesc;
  return {std::string(code.substr(0, kLongestId)),
          name.substr(0, kLongestMappingName),
          {std::string(_GetMappingInfoFromISO(code).sSets)}};
}

}  // namespace

int32_t KXIsi_UpdateDataMappings(const char* path, const char* code, const char* data_folder,
                                 const char* id, const char* name) {
  return Traced("KXIsi_UpdateDataMappings", [&] {
    const std::string file = TextArgument("_vsIni", path);
    const std::string base_set = TextArgument("_vsISO", code);
    const std::string folder = TextArgument("_vsDir", data_folder);
    const std::string given_id = TextArgument("_vsID", id);
    const std::string given_name = TextArgument("_vsName", name);
    RETURN_IF_ERROR(Require(!base_set.empty(), "No code"));

    kernel::DataMappingLine added;
    RETURN_IF_ERROR(GivenOrDefault(given_id, kDefaultIdText, base_set, kLongestId, &added.id));
    RETURN_IF_ERROR(
        GivenOrDefault(given_name, kDefaultNameText, base_set, kLongestMappingName, &added.name));
    return ChangeFile(file, OpenSettings, [&](KXIni& configuration) {
      RETURN_IF_ERROR(FindSets(base_set, folder, &added.sets));
      LeaveOutSetsThatWait(configuration, folder, &added.sets);
      Lines mappings = _ReadMappings(configuration);
      // An installation that was broken off and is run again has left its mapping here.
      std::erase(mappings, added.Text());
      _BackupMapping(added.id, mappings);
      mappings.insert(mappings.begin(), added.Text());
      return _WriteMappings(configuration, mappings);
    });
  });
}

int32_t KXIsi_InstCtryToDataMap(const char* path) {
  return Traced("KXIsi_InstCtryToDataMap", [&] {
    const std::string file = TextArgument("_vsIni", path);
    return ChangeFile(file, OpenSettings, [](KXIni& configuration) {
      Lines mappings;
      for (const std::string& line :
           kernel::IniLines(configuration, KXDefaultSection(), kInstalledCountriesKey)) {
        if (line.empty()) continue;
        const kernel::DataMappingLine added = _InstCountryToStruct(line);
        _BackupMapping(added.id, mappings);
        mappings.push_back(added.Text());
      }
      return _WriteMappings(configuration, mappings);
    });
  });
}
