// The keys of one layout section. Each is looked for with the layout's prefix in front and then as
// it stands, and never in KXDefault unless that is the section.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/ini/ini.h"

namespace format {

class LayoutKeys {
 public:
  LayoutKeys(const KXIni& configuration, std::string section, const std::string& prefix)
      : view_(configuration) {
    view_.section = std::move(section);
    KXIniSetMode(view_, kIniNoDefault | kIniPlainKeysToo);
    KXIniSetKeyPrefix(view_, prefix.c_str());
  }
  // The same keys in another section.
  LayoutKeys In(const std::string& section) const {
    LayoutKeys keys = *this;
    keys.view_.section = section;
    return keys;
  }

  bool Has(const char* key) {
    bool found = false;
    kernel::IniValue(view_, nullptr, key, {}, &found);
    return found;
  }
  // The first line of the value, cut at the limit.
  std::string Text(const char* key, size_t limit = 127, std::string_view fallback = {}) {
    std::string text = kernel::IniValue(view_, nullptr, key, fallback);
    text.resize(std::min(text.size(), limit));
    return text;
  }
  std::vector<std::string> Lines(const char* key, size_t limit) {
    std::vector<std::string> lines = kernel::IniLines(view_, nullptr, key);
    for (std::string& line : lines) line.resize(std::min(line.size(), limit));
    return lines;
  }
  int32_t Number(const char* key) { return KXIniGetLong(view_, nullptr, key, 0); }
  bool Flag(const char* key) { return KXIniGetBool(view_, nullptr, key, false); }
  // Warns about values that are neither true nor false.
  bool CheckedFlag(const char* key, bool fallback) {
    return KXIniGetBoolChecked(view_, nullptr, key, fallback);
  }

  KXIni& View() { return view_; }

 private:
  KXIni view_;
};

}  // namespace format
