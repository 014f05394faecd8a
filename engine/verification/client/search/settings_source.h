// Where the search client finds the caller's keys: one or more sections, asked in turn.
#pragma once

#include <string>
#include <vector>

#include "kernel/ini/ini.h"

namespace search_client {

class SettingsSource {
 public:
  // A configuration without a text is passed over. Each section falls back on its [KXDefault].
  void Add(KXIni configuration, const std::string& section);

  // The same source, with keys that have the prefix in front going first, or counting alone.
  SettingsSource Prefixed(const std::string& prefix) const;
  SettingsSource PrefixOnly(const std::string& prefix) const;

  bool Has(const char* key) { return Find(key) != nullptr; }
  bool Flag(const char* key, bool fallback);
  int32_t Number(const char* key, int32_t fallback);
  std::string Text(const char* key, std::string_view fallback = {});
  char Letter(const char* key, char fallback = '\0');  // the first, in upper case
  std::vector<std::string> Lines(const char* key);

  // The first section that has the key itself, as its configuration's current one; or nothing.
  KXIni SectionWith(const char* key) const;

 private:
  SettingsSource WithPrefix(const std::string& prefix, uint32_t mode) const;
  KXIni* Find(const char* key);

  std::vector<KXIni> sections_;
};

}  // namespace search_client
