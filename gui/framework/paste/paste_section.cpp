#include "gui/framework/paste/paste_section.h"

#include "kernel/program/start.h"

namespace gui {

KXIni KernelSettings() {
  if (KXKernelIniOpen(KXKernelIniFile()) != 0) return kernel::IniFromText("");
  KXIni view;
  KXIniPushEnv(view);
  KXKernelIniClose();
  return view;
}

std::string PasteSection::Value(const std::string& key) {
  return kernel::IniValue(ini, name.c_str(), key.c_str());
}

bool PasteSection::IsOn(const std::string& key, bool fallback) {
  return KXIniGetBool(ini, name.c_str(), key.c_str(), fallback);
}

std::vector<std::string> PasteSection::List(const std::string& key) {
  std::vector<std::string> lines = kernel::IniLines(ini, name.c_str(), key.c_str());
  if (!lines.empty() && lines.front().empty()) lines.clear();
  return lines;
}

std::vector<std::string> PasteSection::Continuation(const std::string& key) {
  std::vector<std::string> lines = List(key);
  if (!lines.empty()) lines.erase(lines.begin());
  return lines;
}

std::vector<std::string> PasteSection::OwnList(const std::string& key) const {
  KXIni view = ini;
  KXIniSetMode(view, ini.mode | kIniNoDefault);
  const std::vector<std::string> own = kernel::IniLines(view, name.c_str(), key.c_str());
  if (!own.empty()) return own;

  KXIniSetMode(view, ini.mode);
  KXIniSetKeyPrefix(view, "");
  return kernel::IniLines(view, name.c_str(), key.c_str());
}

std::vector<std::string> PasteSection::ListForLine(const std::string& key, uint16_t line) {
  const std::vector<std::string> own = List(key + std::to_string(line));
  return own.empty() ? List(key) : own;
}

}  // namespace gui
