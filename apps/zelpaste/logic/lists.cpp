#include "apps/zelpaste/logic/lists.h"

#include <algorithm>

#include "apps/zelpaste/logic/item_analysis.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/ini/layout_lines.h"
#include "kernel/ini/server_keys.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

constexpr char kPreviewSection[] = "KXFormatPreview";
// Pasting counts its lines in 16 bits.
constexpr int32_t kMostPasteLines = UINT16_MAX;

// From the program's own section, or else from [KXDefault].
std::vector<std::string> InstallationLines(const LSTState& state, const char* key) {
  KXIni server = state.server;
  KXIniSetMode(server, 0);
  return kernel::IniLines(server, KXKernelSection(), key);
}

std::string DescriptionFileOf(const std::vector<std::string>& installed, const std::string& code) {
  for (const std::string& line : installed) {
    const auto set = kernel::InstalledDataLine::Parse(line);
    if (!set || !kernel::EqualNoCase(set->code, code)) continue;
    std::string file;
    return KXFileMakeName(&file, set->folder.c_str(), code.c_str(), "!dts") == 0 ? file : "";
  }
  return {};
}

std::optional<LSTCountry> CountryOf(std::string_view line) {
  const auto mapping = kernel::DataMappingLine::Parse(line);
  const bool is_complete = mapping && !mapping->id.empty() && !mapping->name.empty() &&
                           !mapping->sets.empty() && !mapping->sets.front().empty();
  if (!is_complete) return std::nullopt;
  return LSTCountry{mapping->name, kernel::Upper(mapping->id), {}, mapping->sets.front()};
}

}  // namespace

void LoadDataSetSettings(LSTState& state) {
  KXIniClose(state.dataSetSettings);
  const std::string& name = state.country.descriptionFile;
  KXFileHandle handle = -1;
  if (name.empty() ||
      KXFileOpen(nullptr, nullptr, name.c_str(), nullptr, kFileRead, &handle) != 0) {
    KXLogWrite(("Error opening datastore file INI.\n" + name + "\n\n").c_str());
    return;
  }
  const kernel::File file(handle);
  if (KXFileLoadIni(handle, state.dataSetSettings) != 0) {
    KXLogWrite("Error reading datastore INI.\n\n");
  }
}

std::vector<LSTPasteLine> PasteLinesWhere(const LSTState& state, bool converted) {
  std::vector<LSTPasteLine> lines = state.ghListPastelines;
  std::erase_if(lines, [=](const LSTPasteLine& line) { return line.converted != converted; });
  return lines;
}

}  // namespace zelpaste

void LSTBuildCountryList(LSTState& state) {
  using namespace zelpaste;
  const KXAllocating what("Cannot create country list");
  const std::vector<std::string> installed = InstallationLines(state, kernel::kInstalledDataKey);
  std::vector<std::string> mappings = InstallationLines(state, kernel::kDataMappingsKey);
  KXIni server = state.server;
  if (mappings.empty()) mappings = kernel::DataMappingLines(server);
  if (mappings.empty()) {
    KXLogWrite(
        kernel::Format("Could not find key InstalledCountries in layout %s.\n\n", KXKernelSection())
            .c_str());
  }

  state.ghCountryList.clear();
  for (const std::string& line : mappings) {
    if (std::optional<LSTCountry> country = CountryOf(line)) {
      country->descriptionFile = DescriptionFileOf(installed, country->code);
      state.ghCountryList.push_back(*country);
    } else {
      KXLogWrite(("Bad INI format in key InstalledCountries:" + line + "\n\n").c_str());
    }
  }
  std::ranges::stable_sort(state.ghCountryList, {}, &LSTCountry::name);

  state.hasCountries = !state.ghCountryList.empty();
  if (!state.hasCountries) state.ghCountryList.emplace_back().name = "<no countries defined>";
}

void LSTBuildLayoutList(LSTState& state) {
  using namespace zelpaste;
  const KXAllocating what("Cannot create layout list");
  KXIni keys = CountryKeys(state);

  state.ghLayoutList.clear();
  for (const std::string& section : kernel::IniSections(state.server)) {
    const bool is_offered = state.hasCountries && !kernel::EqualNoCase(section, kPreviewSection) &&
                            KXIniGetLong(keys, section.c_str(), "Configured", 0) > 0 &&
                            kernel::HasLayout({state.server, section, state.country.id});
    if (is_offered) state.ghLayoutList.push_back(section);
  }

  state.hasLayouts = !state.ghLayoutList.empty();
  if (!state.hasLayouts) state.ghLayoutList = {"<no layout defined>"};
}

void LSTBuildPasteLineList(LSTState& state) {
  using namespace zelpaste;
  const KXAllocating what("Cannot create pasteline list");
  state.ghListPastelines.clear();
  if (!state.hasLayouts) return;

  KXIni keys = CountryKeys(state);
  const char* layout = state.layout.c_str();
  const uint32_t count =
      std::clamp(KXIniGetLong(keys, layout, kernel::kLineCountKey, 0), 0, kMostPasteLines);
  for (uint32_t number = 1; number <= count; ++number) {
    LSTPasteLine line = {
        .number = number,
        .converted = KXIniGetBool(keys, layout, PasteConvertKey(number).c_str(), false),
        .text = kernel::Format(count <= 9 ? "Paste line %u" : "Paste line %02u", number)};
    if (state.dataSetSettings.text) DescribePasteLine(state, line);
    state.ghListPastelines.push_back(std::move(line));
  }
}
