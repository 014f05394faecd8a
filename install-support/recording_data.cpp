// The exports that record installed data in kxwserve.ini.
#include <algorithm>
#include <set>

#include "engine/transport/housekeeping/allowed_uses.h"
#include "install-support/installed_entries.h"
#include "install-support/multiline.h"
#include "kernel/program/start.h"

using namespace install_support;

namespace {

// The lines of a key that say something.
Lines FilledLines(KXIni& configuration, const char* key) {
  Lines lines;
  for (const std::string& written : kernel::IniLines(configuration, KXDefaultSection(), key)) {
    const std::string_view line = kernel::Trim(written);
    if (!line.empty() && line != "+") lines.emplace_back(line);
  }
  return lines;
}

// A new line takes the place of its country's: one that lacks something would take data away.
KXStatus RequireWhole(const std::string& line, LineForm form) {
  const bool has_code = kernel::FirstField(line).size() == kCodeLength;
  return Require(has_code && !_ParseDataInfo(line, form).sDataDir.empty(),
                 form == LineForm::kData ? "A data line reads GBR,folder"
                                         : "A country line reads GBR,name,folder/GBR");
}

// An empty list leaves the key alone.
KXStatus WriteListToIniEnv(KXIni& configuration, const char* key, const Lines& lines) {
  return lines.empty() ? 0 : kernel::IniSetLines(configuration, KXDefaultSection(), key, lines);
}

// An installer may copy them later, so this is no failure.
void ReportMissingSets(KXIni& configuration, const std::string& data_line) {
  const tagDATASPEC_t data = _ParseDataInfo(data_line, LineForm::kData);
  std::set<std::string> needed;
  for (const std::string& text : kernel::DataMappingLines(configuration)) {
    const auto mapping = kernel::DataMappingLine::Parse(text);
    if (!mapping) continue;
    for (const std::string& set : mapping->sets) {
      const bool is_additional =
          set.size() > kCodeLength && kernel::StartsWithNoCase(set, data.sTrueISO);
      if (is_additional) needed.insert(kernel::Upper(set));
    }
  }
  for (const std::string& set : needed) housekeeping::ReportIfMissing(set, data.sDataDir);
}

KXStatus RecordData(KXIni& configuration, const char* key, const std::string& data_line) {
  const std::string_view code = kernel::FirstField(data_line);
  Lines lines = FilledLines(configuration, key);
  std::erase_if(lines, [&](const auto& line) { return LinesMatch(line, code, kCodeLength); });
  lines.insert(lines.begin(), data_line);
  RETURN_IF_ERROR(WriteListToIniEnv(configuration, key, lines));

  Lines all = FilledLines(configuration, kernel::kAllInstalledDataKey);
  all.insert(all.begin(), data_line);
  RETURN_IF_ERROR(WriteListToIniEnv(configuration, kernel::kAllInstalledDataKey, all));
  ReportMissingSets(configuration, data_line);
  return 0;
}

KXStatus RecordCountry(KXIni& configuration, const std::string& country_line) {
  const char* section = KXDefaultSection();
  // A server goes on using its data until it is told to change, so the new line waits. Unlike the
  // search for data, this takes "kxlocal:" in small letters for a server.
  const std::string server = kernel::IniValue(configuration, section, "ServerAddress");
  const bool waits = !server.empty() && !server.starts_with("KXLOCAL");
  std::string old_line;
  RETURN_IF_ERROR(UpdateMultilineEx(
      configuration, section, waits ? kNewInstalledCountriesKey : kInstalledCountriesKey,
      waits ? kInstalledCountriesKey : nullptr, country_line, kCodeLength, &old_line));

  for (const std::string& line : {old_line, country_line}) {
    RETURN_IF_ERROR(UpdateMultilineEx(configuration, section, kAllInstalledCountriesKey, nullptr,
                                      line, kWholeLine));
  }
  return 0;
}

// A country is in use from one folder only: that of its first line.
void _RemoveDuplicateCountries(std::vector<tagDATASPEC_t>& entries) {
  std::vector<tagDATASPEC_t> kept;
  for (tagDATASPEC_t& entry : entries) {
    const bool is_repeated = std::ranges::any_of(kept, [&](const tagDATASPEC_t& earlier) {
      return kernel::EqualNoCase(earlier.sTrueISO, entry.sTrueISO);
    });
    if (!is_repeated) kept.push_back(std::move(entry));
  }
  entries = std::move(kept);
}

KXStatus AddDataLines(KXIni& configuration, const InstalledKeys& keys) {
  auto entries = _ReadDataKeys(configuration, keys.countries, LineForm::kCountry);
  if (keys.countries == std::string_view(kInstalledCountriesKey)) {
    _RemoveDuplicateCountries(entries);
  }

  Lines lines;
  auto add_once = [&](const std::string& line) {
    auto is_same = [&](const std::string& other) { return kernel::EqualNoCase(line, other); };
    if (std::ranges::none_of(lines, is_same)) lines.push_back(line);
  };
  for (const std::string& line : FilledLines(configuration, keys.data)) add_once(line);
  for (const tagDATASPEC_t& entry : entries) {
    add_once(kernel::InstalledDataLine{entry.sTrueISO, entry.sDataDir}.Text());
  }
  return WriteListToIniEnv(configuration, keys.data, lines);
}

}  // namespace

int32_t KXIsi_UpdateKxwserveV5(const char* path, const char* data_line, int32_t id, int32_t aid,
                               int32_t nid) {
  return Traced("KXIsi_UpdateKxwserveV5", [&] {
    const std::string file = TextArgument("_vsPath", path);
    const std::string line = TextArgument("_vsData", data_line);
    // Installers pass these as 16-bit numbers, with anything above.
    const bool is_in_use = static_cast<uint16_t>(KXApiArgIntIn("_iID", id)) != 0;
    const bool joins_all = static_cast<uint16_t>(KXApiArgIntIn("_iAID", aid)) == 1;
    const bool waits = static_cast<uint16_t>(KXApiArgIntIn("_iNID", nid)) != 0;
    RETURN_IF_ERROR(Require(is_in_use != waits && joins_all, "The ids do not go together"));
    RETURN_IF_ERROR(RequireWhole(line, LineForm::kData));

    const char* key = waits ? kernel::kNewInstalledDataKey : kernel::kInstalledDataKey;
    return ChangeFile(file, OpenConfiguration,
                      [&](KXIni& configuration) { return RecordData(configuration, key, line); });
  });
}

int32_t KXIsi_UpdateKxwserve(const char* folder, const char* country_line) {
  return kernel::AtDoor([&] {
    KXApiTraceFunction("KXIsi_UpdateKxwserve");
    const KXStatus status = kernel::AtDoor([&] {
      const std::string configuration_folder = TextArgument("_vsPath", folder);
      const std::string line = TextArgument("_vsData", country_line);
      RETURN_IF_ERROR(RequireWhole(line, LineForm::kCountry));

      std::string path;
      RETURN_IF_ERROR(ConfigurationIn(configuration_folder, &path));
      return ChangeFile(path, OpenConfiguration,
                        [&](KXIni& configuration) { return RecordCountry(configuration, line); });
    });
    Log("< KXIsi_UpdateKxwserve = %d", status);
    KXApiReturnVoid();
    return status;
  });
}

int32_t KXIsi_InstalledCountriesToData(const char* path) {
  return Traced("KXIsi_InstalledCountriesToData", [&] {
    const std::string file = TextArgument("_vsIni", path);
    return ChangeFile(file, OpenSettings, [](KXIni& configuration) {
      for (const InstalledKeys& keys : gatIniKeys) {
        RETURN_IF_ERROR(AddDataLines(configuration, keys));
      }
      return 0;
    });
  });
}
