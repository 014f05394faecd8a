// Whatever a configuration file holds: what is read and edited in memory is what the saved file
// says when it is read again, whoever judges its lines sees all that is read from them, and edits
// can be merged with those of others.
#include <algorithm>
#include <cstdlib>

#include "kernel/ini/ini.h"
#include "kernel/ini/ini_lines.h"
#include "kernel/ini/merging.h"
#include "kernel/text/plain_text.h"
#include "kernel/text/text.h"

namespace {

void Require(bool holds) {
  if (!holds) abort();
}

// The text is parted into what two programs began with, and what each has made of it.
void MergeLayouts(const std::string& text) {
  const auto layout = [&](size_t part) {
    const std::string lines = text.substr(text.size() * part / 3, text.size() / 3);
    const std::string count = std::to_string(lines.size() % 9);
    return kernel::IniFromText("[A]\nAddressLineCount=" + count + "\nAddressLine1=" + lines);
  };
  KXIni current = layout(2);
  if (kernel::ApplyIniEdits(layout(0), layout(1), current) == 0) kernel::IniToText(current);
}

void EditSomehow(const std::string& text, KXIni& ini) {
  const std::string edit = text.substr(0, text.find('\n'));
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
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string text(reinterpret_cast<const char*>(data), size);
  MergeLayouts(text);
  KXIni ini = kernel::IniFromText(text);
  EditSomehow(text, ini);

  const std::string saved = kernel::IniToText(ini);
  Require(kernel::IniToText(kernel::IniFromText(saved)) == saved);
  KXIni again = kernel::IniFromText(kernel::SettingsText(kernel::IniFileText(ini)));
  Require(kernel::IniSections(ini) == kernel::IniSections(again));
  std::vector<kernel::IniLine> judged;
  for (const kernel::IniLine& line : kernel::IniTextLines(saved)) judged.push_back(line);
  for (const std::string& section : kernel::IniSections(ini)) {
    Require(kernel::IniKeys(ini, section.c_str()) == kernel::IniKeys(again, section.c_str()));
    for (const std::string& key : kernel::IniKeys(ini, section.c_str())) {
      const auto lines = kernel::IniLines(ini, section.c_str(), key.c_str());
      Require(!lines.empty() && lines == kernel::IniLines(again, section.c_str(), key.c_str()));
      Require(std::ranges::all_of(lines, [&](const std::string& value) {
        return std::ranges::any_of(judged, [&](const kernel::IniLine& line) {
          return kernel::EqualNoCase(line.section, section) && kernel::EqualNoCase(line.key, key) &&
                 kernel::ValueInIniLine(line.text) == value;
        });
      }));
    }
  }
  return 0;
}
