// Whatever a configuration file holds: what is read and edited in memory is what the saved text
// says when it is read again, and edits can be merged with those of others.
#include <cstdlib>

#include "kernel/ini/ini.h"
#include "kernel/ini/merging.h"

// The text is parted into what two programs began with, and what each has made of it.
static void MergeLayouts(const std::string& text) {
  const auto layout = [&](size_t part) {
    const std::string lines = text.substr(text.size() * part / 3, text.size() / 3);
    const std::string count = std::to_string(lines.size() % 9);
    return kernel::IniFromText("[A]\nAddressLineCount=" + count + "\nAddressLine1=" + lines);
  };
  KXIni current = layout(2);
  if (kernel::ApplyIniEdits(layout(0), layout(1), current) == 0) kernel::IniToText(current);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string text(reinterpret_cast<const char*>(data), size);
  MergeLayouts(text);
  const std::string edit = text.substr(0, text.find('\n'));
  KXIni ini = kernel::IniFromText(text);
  if (KXIniSetStr(ini, edit.c_str(), edit.c_str(), text.c_str()) == 0) {
    KXIniAddNext(ini, text.c_str());
    KXIniSetStr(ini, nullptr, "Key", edit.c_str());
  }
  if (const auto sections = kernel::IniSections(ini); sections.size() > 1) {
    const auto keys = kernel::IniKeys(ini, sections[0].c_str());
    if (!keys.empty()) KXIniSetStr(ini, sections[0].c_str(), keys[0].c_str(), nullptr);
    KXIniDeleteSection(ini, sections[1].c_str());
    KXIniAddSection(ini, sections[1].c_str(), text.c_str());
  }
  KXIni again = kernel::IniFromText(kernel::IniToText(ini));
  if (kernel::IniSections(ini) != kernel::IniSections(again)) abort();
  for (const std::string& section : kernel::IniSections(ini)) {
    if (kernel::IniKeys(ini, section.c_str()) != kernel::IniKeys(again, section.c_str())) abort();
    for (const std::string& key : kernel::IniKeys(ini, section.c_str())) {
      auto lines = kernel::IniLines(ini, section.c_str(), key.c_str());
      if (lines.empty() || lines != kernel::IniLines(again, section.c_str(), key.c_str())) abort();
    }
  }
  return 0;
}
