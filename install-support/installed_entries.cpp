#include "install-support/installed_entries.h"

#include "install-support/multiline.h"
#include "kernel/files/path.h"
#include "kernel/program/start.h"

namespace install_support {

namespace {

constexpr tagMAPEQUIV_t gaptSpecialISOMaps[] = {
    {"GBB", "GBR", "GBR+GBRBUS"}, {"GBE", "GBR", "GBR+GBRELC"}, {"GBG", "GBR", "GBR+GBRGAS"},
    {"GBN", "GBR", "GBR+GBRNAM"}, {"GBY", "GBR", "GBR+GBRNYB"}, {"USE", "USA", "USA+USAENH"},
    {"USN", "USA", "USA+USANAM"},
};

// What follows the first comma; empty without one.
std::string_view BehindFirstField(std::string_view line) {
  const size_t comma = line.find(',');
  return comma == std::string_view::npos ? std::string_view() : line.substr(comma + 1);
}

}  // namespace

tagMAPEQUIV_t _GetMappingInfoFromISO(std::string_view code) {
  for (const tagMAPEQUIV_t& special : gaptSpecialISOMaps) {
    if (kernel::EqualNoCase(special.sISO, code)) return special;
  }
  return {code, code, code};
}

std::string_view WithoutClosingSeparators(std::string_view folder) {
  const size_t root = kernel::HasDriveLetter(folder) ? 3 : 1;
  while (folder.size() > root && kernel::IsSeparator(folder.back())) folder.remove_suffix(1);
  return folder;
}

std::string_view ParentFolder(std::string_view path) {
  const size_t separator = path.find_last_of("/\\");
  if (separator == std::string_view::npos) return {};
  return WithoutClosingSeparators(path.substr(0, separator + 1));
}

tagDATASPEC_t _ParseDataInfo(std::string_view line, LineForm form) {
  tagDATASPEC_t entry;
  entry.sISO = kernel::FirstField(line).substr(0, kCodeLength);
  entry.sTrueISO = _GetMappingInfoFromISO(entry.sISO).sCountry;
  if (form == LineForm::kData) {
    if (const auto data = kernel::InstalledDataLine::Parse(line)) {
      entry.sDataDir = WithoutClosingSeparators(data->folder);
      entry.sFile = entry.sTrueISO;
    }
    return entry;
  }

  entry.sDesc = kernel::FirstField(BehindFirstField(line));
  const std::string_view path = kernel::Trim(BehindFirstField(BehindFirstField(line)));
  const size_t separator = path.find_last_of("/\\");
  if (separator == std::string_view::npos) {
    entry.sDataDir = path;
  } else {
    entry.sDataDir = ParentFolder(path);
    entry.sFile = path.substr(separator + 1);
  }
  return entry;
}

std::vector<tagDATASPEC_t> _ReadDataKeys(KXIni& configuration, const char* key, LineForm form) {
  std::vector<tagDATASPEC_t> entries;
  for (const std::string& line : kernel::IniLines(configuration, KXDefaultSection(), key)) {
    if (line.empty()) break;
    entries.push_back(_ParseDataInfo(line, form));
  }
  return entries;
}

}  // namespace install_support
