#include "apps/zelmigrate/conversion/layout.h"

#include "kernel/text/text.h"

namespace migration {

std::string Layout::Read(const std::string& key) {
  read_keys.insert(key);
  return kernel::IniValue(input, old_section.c_str(), key.c_str());
}

std::string Layout::ReadInherited(const char* key) {
  read_keys.insert(key);
  KXIni with_defaults = input;
  KXIniSetMode(with_defaults, 0);
  return kernel::IniValue(with_defaults, old_section.c_str(), key);
}

bool Layout::Has(const std::string& key) {
  read_keys.insert(key);
  return !kernel::IniLines(input, old_section.c_str(), key.c_str()).empty();
}

bool Layout::IsOn(const char* key) {
  read_keys.insert(key);
  return KXIniGetBool(input, old_section.c_str(), key, false);
}

int32_t Layout::Number(const char* key) {
  read_keys.insert(key);
  return KXIniGetLong(input, old_section.c_str(), key, 0);
}

std::string Layout::ReadElements(const std::string& key) {
  std::string value = Read(key);
  if (value.size() <= kLongestOldValue) return value;

  log.Error(kernel::Format("\"%s\" has %zu characters; what follows the first %zu is left out.",
                           key.c_str(), value.size(), kLongestOldValue));
  // Half a token could be taken for another one.
  const size_t blank = value.find_last_of(" \t", kLongestOldValue);
  value.resize(blank == std::string::npos ? 0 : blank);
  return value;
}

std::vector<std::string> Layout::DataSetLines() {
  if (!IsOn("DataSets")) return {};
  std::vector<std::string> lines = kernel::IniLines(input, old_section.c_str(), "DataSets");
  lines.erase(lines.begin());
  for (std::string& line : lines) line = kernel::Upper(kernel::Trim(line));
  return lines;
}

std::vector<std::string> Layout::UnreadKeys() const {
  std::vector<std::string> keys = kernel::IniKeys(input, old_section.c_str());
  std::erase_if(keys, [this](const std::string& key) { return read_keys.contains(key); });
  return keys;
}

void Layout::Write(const std::string& key, const std::string& value) {
  WriteSetting(prefix + key, {value});
}

void Layout::Remove(const std::string& key) {
  (void)KXIniSetStr(output, new_section.c_str(), (prefix + key).c_str(), nullptr);
}

void Layout::WriteFlag(const std::string& key, bool value) { Write(key, value ? "Yes" : "No"); }

void Layout::Copy(const std::string& old_key, const std::string& key, const char* fallback) {
  if (!Read(old_key).empty()) {
    WriteSetting(prefix + key, kernel::IniLines(input, old_section.c_str(), old_key.c_str()));
  } else if (fallback != nullptr) {
    Write(key, fallback);
  }
}

void Layout::WriteSetting(const std::string& key, const std::vector<std::string>& lines) {
  if (kernel::IniSetLines(output, new_section.c_str(), key.c_str(), lines) == 0) return;
  log.Error("Internal problem writing keyword to output INI: \"" + key + " = " + lines[0] + "\"\n");
}

}  // namespace migration
