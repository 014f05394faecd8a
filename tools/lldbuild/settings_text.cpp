/*
 * Lays a text of changes over existing settings, key by key, so that keys which the changes do not
 * name keep their values.
 */
#include "tools/lldbuild/settings_text.h"

#include <vector>

#include "kernel/text.h"

namespace lldbuild {

namespace {

void MergeSection(KXIni& from, const std::string& header, const std::string& section,
                  KXIni& settings) {
  if (!KXIniHasSection(settings, section.c_str())) KXIniAddSection(settings, section.c_str(), "");
  for (const std::string& key : kernel::IniKeys(from, header.c_str())) {
    std::vector<std::string> lines = kernel::IniLines(from, header.c_str(), key.c_str());
    KXIniSetStr(settings, section.c_str(), key.c_str(), lines[0].c_str());
    // KXIniAddNext is told neither section nor key, so these calls must directly follow the
    // KXIniSetStr whose key they continue.
    for (size_t i = 1; i < lines.size(); ++i) KXIniAddNext(settings, lines[i].c_str());
  }
}

}  // namespace

void MergeSettings(std::string_view changes, KXIni& settings) {
  KXIni from = kernel::IniFromText(changes);
  for (const std::string& header : kernel::IniSections(from)) {
    // The whole header finds the keys in the changes, and its parts say where they go.
    for (std::string_view section : kernel::Split(header, ',')) {
      MergeSection(from, header, std::string(section), settings);
    }
  }
}

}  // namespace lldbuild
