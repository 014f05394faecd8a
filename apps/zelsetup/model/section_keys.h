// The keys of one section under one prefix. Section, prefix and mode are state of a KXIni, which
// is easily left wrong for the next reader; each of these objects has a view of its own instead.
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
#include "kernel/ini/ini.h"

namespace zelsetup {

using Lines = std::vector<std::string>;

inline constexpr char kDefaultSection[] = "KXDefault";
inline constexpr char kPreviewSection[] = "KXFormatPreview";
// Of the default section: the program's own hot key, and behind it those of layouts.
inline constexpr char kHotKeyList[] = "HotKey";

inline bool IsDefaultLayoutName(std::string_view name) { return name.starts_with('<'); }
// "< Default >" stands for KXDefault, any other name for itself.
std::string SectionOf(std::string_view layout_name);

class SectionKeys {
 public:
  // Writes reach everybody who shares the text.
  SectionKeys(const KXIni& configuration, std::string_view section_or_layout,
              const std::string& prefix = {}, uint32_t mode = kIniNoDefault);

  // None when the key is absent.
  Lines All(const std::string& key);
  // The same, but a key without a value has no lines either.
  Lines List(const std::string& key);
  bool Has(const std::string& key) { return !All(key).empty(); }
  std::string Text(const std::string& key, std::string_view fallback = {});
  int32_t Number(const std::string& key, int32_t fallback);

  // No lines delete the key. A key that has these lines already is not touched.
  [[nodiscard]] KXStatus Set(const std::string& key, const Lines& lines);

 private:
  KXIni view_;
  std::string section_;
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
