#include "kernel/ini/section_keys.h"

#include <utility>

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace kernel {

SectionKeys::SectionKeys(const KXIni& configuration, std::string section, const std::string& prefix,
                         uint32_t mode)
    : section_(std::move(section)) {
  view_.text = configuration.text;
  KXIniSetKeyPrefix(view_, prefix.c_str());
  KXIniSetMode(view_, mode);
}

SectionKeys::Lines SectionKeys::All(const std::string& key) {
  return IniLines(view_, section_.c_str(), key.c_str());
}

SectionKeys::Lines SectionKeys::List(const std::string& key) {
  Lines lines = All(key);
  if (lines.size() == 1 && lines.front().empty()) lines.clear();
  return lines;
}

std::string SectionKeys::Text(const std::string& key, std::string_view fallback) {
  return IniValue(view_, section_.c_str(), key.c_str(), fallback);
}

int32_t SectionKeys::Number(const std::string& key, int32_t fallback) {
  const std::string written = Text(key);
  return written.empty() ? fallback : ToLong(written);
}

KXStatus SectionKeys::Set(const std::string& key, const Lines& lines) {
  if (All(key) == lines) return 0;
  return IniSetLines(view_, section_.c_str(), key.c_str(), lines);
}

KXStatus SectionKeys::Delete(const Lines& keys) {
  return IniDeleteKeys(view_, section_.c_str(), keys);
}

}  // namespace kernel
