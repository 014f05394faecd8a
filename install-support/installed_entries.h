// What [KXDefault] of kxwserve.ini records as installed, in both of its forms:
//
//   InstalledData=GBR,C:\Data                            a data line
//   InstalledCountries=GBR,United Kingdom,C:\Data\GBR    a country line, from before data mappings
#pragma once

#include "install-support/frame.h"
#include "kernel/ini/server_keys.h"

namespace install_support {

inline constexpr char kInstalledCountriesKey[] = "InstalledCountries";
inline constexpr char kNewInstalledCountriesKey[] = "NewInstalledCountries";
inline constexpr char kAllInstalledCountriesKey[] = "AllInstalledCountries";

// Each country key with the data key that means the same, in the order in which they are searched.
struct InstalledKeys {
  const char* countries;
  const char* data;
};
inline constexpr InstalledKeys gatIniKeys[] = {
    {kInstalledCountriesKey, kernel::kInstalledDataKey},
    {kNewInstalledCountriesKey, kernel::kNewInstalledDataKey},
    {kAllInstalledCountriesKey, kernel::kAllInstalledDataKey},
    {"PreviousInstalledCountries", kernel::kPreviousInstalledDataKey},
};

enum class LineForm { kCountry, kData };

// One line of either form.
struct tagDATASPEC_t {
  std::string sISO;      // as written, at most three characters
  std::string sTrueISO;  // its country: GBR for GBN
  std::string sDesc;     // the country's name; only country lines have one
  std::string sDataDir;  // without a closing separator
  std::string sBaseDir;  // set when the folder is looked for
  std::string sFile;     // the name of the data files, without an extension
};

tagDATASPEC_t _ParseDataInfo(std::string_view line, LineForm form);
// The entries of one key, up to its first empty line.
std::vector<tagDATASPEC_t> _ReadDataKeys(KXIni& configuration, const char* key, LineForm form);

// Country lines have a code of their own for a country with one additional set.
struct tagMAPEQUIV_t {
  std::string_view sISO;
  std::string_view sCountry;
  std::string_view sSets;
};
// For an ordinary code all three are the code itself, and live as long as it does.
tagMAPEQUIV_t _GetMappingInfoFromISO(std::string_view code);

// A root keeps its separator.
std::string_view WithoutClosingSeparators(std::string_view folder);
// The text before the last separator, or that separator if it is the root; empty without one.
std::string_view ParentFolder(std::string_view path);

}  // namespace install_support
