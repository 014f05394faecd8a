// The exports that tell an installer whether a country is installed and where. They change nothing.
#include <optional>

#include "install-support/installed_entries.h"
#include "install-support/multiline.h"
#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/program/start.h"
#include "kernel/text/scanning.h"

using namespace install_support;

namespace {

bool _ExistsDir(const std::string& folder) {
  const KXErrorSuppression only_asking;
  return !folder.empty() && KXDirCheck(folder.c_str(), false) == 0;
}

// ".\Data" does not count: it names the current folder on purpose.
bool IsRelativeFolder(std::string_view folder) {
  const char second = kernel::CharAt(folder, 1);
  return !kernel::IsSeparator(kernel::CharAt(folder, 0)) && second != ':' &&
         !kernel::IsSeparator(second);
}

// "GBR.200": the folder of one release among others.
bool IsReleaseFolder(std::string_view name) {
  const size_t dot = kernel::SkipWhile(
      name, 0, [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); });
  const bool has_code = dot >= 1 && dot <= kCodeLength && kernel::CharAt(name, dot) == '.';
  return has_code && name.size() > dot + 1 &&
         kernel::SkipWhile(name, dot + 1, kernel::IsDigit) == name.size();
}

std::string BaseFolderOf(std::string_view folder) {
  const size_t separator = folder.find_last_of("/\\");
  const bool is_release =
      separator != std::string_view::npos && IsReleaseFolder(folder.substr(separator + 1));
  return std::string(is_release ? ParentFolder(folder) : folder);
}

// One search through the entries of a configuration.
class DataSearch {
 public:
  DataSearch(const KXIni& configuration, std::string_view folder)
      : configuration_(configuration), folder_(WithoutClosingSeparators(folder)) {}

  // The first entry whose files are there, else the last one. Without a code every entry counts.
  tagDATASPEC_t Find(const std::optional<std::string>& code) {
    tagDATASPEC_t fallback;
    for (LineForm form : {LineForm::kCountry, LineForm::kData}) {
      for (const InstalledKeys& keys : gatIniKeys) {
        const char* key = form == LineForm::kCountry ? keys.countries : keys.data;
        for (tagDATASPEC_t& entry : _ReadDataKeys(configuration_, key, form)) {
          if (code && !kernel::EqualNoCase(entry.sTrueISO, *code)) continue;
          const bool has_folder = _GetDirInfo(entry);
          if (_DataFilesInDir(entry.sDataDir, entry.sFile) && has_folder) return entry;
          fallback = entry;
        }
      }
    }
    return fallback;
  }

  int32_t Flags() const { return flags_; }

 private:
  std::string Setting(const char* key) {
    return kernel::IniValue(configuration_, KXDefaultSection(), key);
  }

  // Completes the entry's two folders; false when its data folder is only a proposal.
  bool _GetDirInfo(tagDATASPEC_t& entry) {
    const std::string written = entry.sDataDir;
    if (IsRelativeFolder(written)) flags_ |= KXISI_RELATIVE_FOLDER;
    const std::string server = Setting("ServerAddress");
    if (!server.empty() && !kernel::StartsWithNoCase(server, "KXLOCAL")) {
      flags_ |= KXISI_USES_SERVER;
    }

    // Once one folder was relative, the later ones are sought below the program's folder too.
    const bool may_be_relative = (flags_ & KXISI_RELATIVE_FOLDER) != 0;
    bool is_found = _ExistsDir(written);
    if (!is_found && may_be_relative && _ExistsDir(Setting("ProgDir"))) {
      entry.sDataDir = kernel::JoinPath(Setting("ProgDir"), written);
      is_found = _ExistsDir(entry.sDataDir);
    }
    if (!is_found) entry.sDataDir = ProposedFolder();

    const bool lies_elsewhere = is_found && entry.sDataDir != written;
    entry.sBaseDir = BaseFolderOf(
        lies_elsewhere ? written.substr(kernel::SkipWhile(written, 0, kernel::IsSeparator))
                       : entry.sDataDir);
    return is_found;
  }

  // The capture program has a folder of its own, and its data lies beside that.
  std::string ProposedFolder() const {
    const bool is_programs_folder = KXFileExists(folder_.c_str(), "vurived.ini", nullptr);
    return kernel::JoinPath(is_programs_folder ? ParentFolder(folder_) : folder_, "Data");
  }

  bool _DataFilesInDir(const std::string& folder, const std::string& name) {
    if (!_ExistsDir(folder)) return false;
    if (KXFileExists(folder.c_str(), name.c_str(), "!.dts")) return true;
    if (!KXFileExists(folder.c_str(), name.c_str(), "!.rds")) return false;
    flags_ |= KXISI_FIRST_DATA_VERSION;
    return true;
  }

  KXIni configuration_;
  const std::string folder_;
  int32_t flags_ = 0;
};

// 0 when a line begins with the code, else how the last one differs; `otherwise` without lines.
int CompareCountryLines(const Lines& lines, const char* key, std::string_view code, int otherwise) {
  int difference = otherwise;
  for (size_t i = 0; i < lines.size(); ++i) {
    difference = kernel::CompareNoCase(std::string_view(lines[i]).substr(0, code.size()), code);
    if (difference == 0) break;
    const bool has_next = i + 1 < lines.size();
    Log("In %d [%d] %s [%s]", has_next, difference, key, has_next ? lines[i + 1].c_str() : "");
  }
  return difference;
}

}  // namespace

int32_t KXIsi_CheckIniForData(const char* folder, const char* code, int32_t search,
                              char* found_code, char* data_folder, char* base_folder,
                              int32_t* flags) {
  return kernel::AtDoor([&] {
    return KXApiReturnLong(kernel::AtDoor([&] {
      const std::string configuration_folder = TextArgument("_vsIniPath", folder);
      std::optional<std::string> country = TextArgument("_vsISO", code).substr(0, kCodeLength);
      if (KXApiArgIntIn("_viSrchADS", search) == 0) country.reset();

      std::string path;
      KXIni configuration;
      RETURN_IF_ERROR(ConfigurationIn(configuration_folder, &path));
      RETURN_IF_ERROR(OpenConfiguration(path, configuration));

      DataSearch data_search(configuration, configuration_folder);
      const tagDATASPEC_t entry = data_search.Find(country);
      KXApiArgStrOut("_rsFoundISO", found_code, entry.sISO.c_str(), KXISI_CODE_SIZE);
      KXApiArgStrOut("_rsDataDir", data_folder, entry.sDataDir.c_str(), KXISI_FOLDER_SIZE);
      KXApiArgStrOut("_rsBaseDir", base_folder, entry.sBaseDir.c_str(), KXISI_FOLDER_SIZE);
      KXApiArgIntOut("_riFlags", flags, data_search.Flags());
      return 0;
    }));
  });
}

int32_t KXIsi_IsISOPresent(const char* code, const char* folder) {
  return Traced("KXIsi_IsISOPresent", [&] {
    Log("> KXIsi_IsISOPresent (%s, %s)", kernel::OrEmpty(code), kernel::OrEmpty(folder));
    RETURN_IF_ERROR(Require(IsGiven(code) && IsGiven(folder), "No code or no folder"));
    std::string path;
    KXIni configuration;
    RETURN_IF_ERROR(ConfigurationIn(folder, &path));
    RETURN_IF_ERROR(OpenSettings(path, configuration));

    constexpr int kNoLines = 1;
    Lines lines = kernel::IniLines(configuration, KXDefaultSection(), kNewInstalledCountriesKey);
    int difference = CompareCountryLines(lines, kNewInstalledCountriesKey, code, kNoLines);
    if (difference != 0) {
      lines = kernel::IniLines(configuration, KXDefaultSection(), kInstalledCountriesKey);
      Log("First line read is %s", lines.empty() ? "" : lines[0].c_str());
      difference = CompareCountryLines(lines, kInstalledCountriesKey, code, difference);
    }
    Log("< KXIsi_IsISOPresent = %d", difference);
    return difference;
  });
}
