#include "apps/zelsetup/model/section_keys.h"

#include <algorithm>

#include "kernel/ini/server_keys.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

HotKeyEntry ParseEntry(std::string_view line) {
  const auto [key, section, mapping] = kernel::HotKeyLine::Parse(line);
  const HotKey hot_key = CfgTextToKey(key);
  return {hot_key.key != 0 ? hot_key : HotKey(), std::string(section), std::string(mapping)};
}

// Whether a line of the list of hot keys is that of the layout, or without one the program's.
bool IsEntryOf(std::string_view line, std::string_view section, std::string_view mapping) {
  if (section.empty()) return line.find('[') == line.npos;
  const HotKeyEntry entry = ParseEntry(line);
  return kernel::EqualNoCase(entry.section, section) && kernel::EqualNoCase(entry.mapping, mapping);
}

}  // namespace

std::string SectionOf(std::string_view layout_name) {
  return std::string(IsDefaultLayoutName(layout_name) ? kDefaultSection : layout_name);
}

std::vector<HotKeyEntry> ReadHotKeys(const KXIni& configuration) {
  std::vector<HotKeyEntry> entries;
  for (const std::string& line : SectionKeys(configuration, kDefaultSection).List(kHotKeyList)) {
    entries.push_back(ParseEntry(line));
  }
  return entries;
}

bool IsOfRemovedMapping(const HotKeyEntry& entry, const KXIni& configuration) {
  KXIni view = configuration;
  return !entry.mapping.empty() &&
         std::ranges::none_of(kernel::DataMappingLines(view), [&](const std::string& line) {
           return kernel::EqualNoCase(kernel::FirstField(line), entry.mapping);
         });
}

KXStatus MoveHotKeys(const KXIni& configuration, const std::string& from, const std::string& to,
                     const std::string& mapping) {
  SectionKeys keys(configuration, kDefaultSection);
  Lines lines = keys.All(kHotKeyList);
  std::erase_if(lines, [&](const std::string& line) { return IsEntryOf(line, to, mapping); });
  for (std::string& line : lines) {
    if (!IsEntryOf(line, from, mapping)) continue;
    line = line.substr(0, line.find('[')) + "[" + to + "," + mapping + "]";
  }
  return keys.Set(kHotKeyList, lines);
}

HotKey ReadHotKey(const KXIni& configuration, std::string_view section, std::string_view mapping) {
  for (const std::string& line : SectionKeys(configuration, kDefaultSection).List(kHotKeyList)) {
    if (IsEntryOf(line, SectionOf(section), mapping)) return ParseEntry(line).hot_key;
  }
  return {};
}

KXStatus WriteHotKey(const KXIni& configuration, std::string_view section, std::string_view mapping,
                     HotKey hot_key) {
  SectionKeys keys(configuration, kDefaultSection);
  const std::string name = SectionOf(section);
  const Lines before = keys.List(kHotKeyList);
  Lines lines = before;
  std::erase_if(lines, [&](const std::string& line) {
    const HotKeyEntry other = ParseEntry(line);
    const bool gives_way =
        hot_key.key != 0 && other.hot_key == hot_key && IsOfRemovedMapping(other, configuration);
    return gives_way || IsEntryOf(line, name, mapping);
  });

  const std::string entry = CfgFormatHotKey(hot_key);
  if (hot_key.key != 0 && name.empty()) {
    lines.insert(lines.begin(), entry);
  } else if (hot_key.key != 0) {
    lines.push_back(entry + " [" + name + "," + std::string(mapping) + "]");
  }
  return lines == before ? 0 : keys.Set(kHotKeyList, lines);
}

}  // namespace zelsetup
