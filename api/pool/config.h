// An open configuration file together with the section in which its settings are looked up.
#pragma once

#include <string>
#include <string_view>

#include "kernel/ini/ini.h"

// A copy shares the text and may be read by another thread.
class CConfig {
 public:
  // Any failure is -1031 and leaves the holder closed; the names are kept all the same. The file's
  // is kept in full, because connections read it again long after a host has changed its directory.
  [[nodiscard]] KXStatus Open(std::string_view file_name, std::string_view section_name);
  // On the file and section with which the kernel was started.
  [[nodiscard]] KXStatus OpenProgramSettings();
  void Close() { ini = {}; }
  bool IsOpen() const { return ini.text != nullptr; }

  // From the section, else from [KXDefault].
  std::string Text(const char* key, std::string_view fallback = {}, bool* found = nullptr);
  int32_t Number(const char* key, int32_t fallback);
  bool Switch(const char* key, bool fallback);

  KXIni ini;
  std::string file, section;
};
