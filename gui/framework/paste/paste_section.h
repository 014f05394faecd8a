// The Paste... keys of one section, read through a view of their own, so that prefix and mode of
// the kernel's configuration are never touched.
#pragma once

#include <string>
#include <vector>

#include "kernel/ini/ini.h"

namespace gui {

// The configuration that is the kernel's at this moment.
KXIni KernelSettings();

struct PasteSection {
  KXIni ini;
  std::string name;

  std::string Value(const std::string& key);
  bool IsOn(const std::string& key, bool fallback = false);
  // All lines of a value; none when it is missing or its first line is empty.
  std::vector<std::string> List(const std::string& key);
  // The lines behind the first.
  std::vector<std::string> Continuation(const std::string& key);
  // All lines of a value that belongs to one layout. [KXDefault] stands in only with its plain key:
  // one with a prefix there is the default layout's own.
  std::vector<std::string> OwnList(const std::string& key) const;
  // The list of "key3" for the line 3, or else that of "key".
  std::vector<std::string> ListForLine(const std::string& key, uint16_t line);
};

}  // namespace gui
