// The keys of layouts, and the list of hot keys.
//
// A layout is the keys with its data mapping's id in front, in the section of its name:
//
//   [Orders]
//   GBRConfigured=200
//   GBRAddressLineCount=5
//
// Its hot key is a line of HotKey in KXDefault, "ALT+P [Orders,GBR]". The line without brackets
// there is the program's own.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "apps/zelsetup/model/key_sequence.h"
#include "kernel/ini/section_keys.h"
#include "kernel/ini/server_keys.h"

namespace zelsetup {

using Lines = std::vector<std::string>;

inline constexpr char kDefaultSection[] = "KXDefault";
inline constexpr char kPreviewSection[] = "KXFormatPreview";
// The mappings that a section is for, when it is not for all.
inline constexpr char kCountriesKey[] = "CountryBase";
using kernel::kHotKeyList;

inline bool IsDefaultLayoutName(std::string_view name) { return name.starts_with('<'); }
// "< Default >" stands for KXDefault, any other name for itself.
std::string SectionOf(std::string_view layout_name);

class SectionKeys : public kernel::SectionKeys {
 public:
  SectionKeys(const KXIni& configuration, std::string_view section_or_layout,
              const std::string& prefix = {}, uint32_t mode = kIniNoDefault)
      : kernel::SectionKeys(configuration, SectionOf(section_or_layout), prefix, mode) {}
};

// A line of HotKey. The program's own has neither section nor mapping.
struct HotKeyEntry {
  HotKey hot_key;
  std::string section, mapping;
};
std::vector<HotKeyEntry> ReadHotKeys(const KXIni& configuration);
// Such a hot key waits for the return of its data mapping until something else is given it.
bool IsOfRemovedMapping(const HotKeyEntry& entry, const KXIni& configuration);
// All the keys of a layout go to its new section as they are written, also those that the editor
// has no name for.
[[nodiscard]] KXStatus MoveHotKeys(const KXIni& configuration, const std::string& from,
                                   const std::string& to, const std::string& mapping);

// With an empty section and mapping these two are about the program's own hot key.
HotKey ReadHotKey(const KXIni& configuration, std::string_view section, std::string_view mapping);
// Key 0 removes the entry.
[[nodiscard]] KXStatus WriteHotKey(const KXIni& configuration, std::string_view section,
                                   std::string_view mapping, HotKey hot_key);

}  // namespace zelsetup
