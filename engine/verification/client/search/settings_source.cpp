/*
 * Answers each key from the first section that has it, so a section added earlier wins over a
 * later one. The readers share Find for this, and give the caller's fallback when no section has
 * the key. Prefixes and modes are set on a copy of the whole source, which lets one caller derive
 * several views without disturbing its own.
 */
#include "engine/verification/client/search/settings_source.h"

#include "kernel/program/start.h"
#include "kernel/text/characters.h"

namespace search_client {
namespace {

bool HasKey(KXIni& section, const char* key) {
  bool found = false;
  kernel::IniValue(section, nullptr, key, {}, &found);
  return found;
}

}  // namespace

void SettingsSource::Add(KXIni configuration, const std::string& section) {
  if (configuration.text == nullptr) return;
  // Mode and prefix that the caller left on the configuration are cleared, so that every section
  // starts alike.
  KXIniSetMode(configuration, 0);
  KXIniSetKeyPrefix(configuration, nullptr);
  KXIniCurrentSection(configuration, section.empty() ? KXDefaultSection() : section.c_str());
  sections_.push_back(std::move(configuration));
}

SettingsSource SettingsSource::WithPrefix(const std::string& prefix, uint32_t mode) const {
  SettingsSource source = *this;
  for (KXIni& section : source.sections_) {
    KXIniSetMode(section, mode);
    KXIniSetKeyPrefix(section, prefix.c_str());
  }
  return source;
}

SettingsSource SettingsSource::Prefixed(const std::string& prefix) const {
  return WithPrefix(prefix, kIniPlainKeysToo);
}

SettingsSource SettingsSource::PrefixOnly(const std::string& prefix) const {
  return WithPrefix(prefix, 0);
}

KXIni* SettingsSource::Find(const char* key) {
  for (KXIni& section : sections_) {
    if (HasKey(section, key)) return &section;
  }
  return nullptr;
}

bool SettingsSource::Flag(const char* key, bool fallback) {
  KXIni* section = Find(key);
  return section != nullptr ? KXIniGetBool(*section, nullptr, key, fallback) : fallback;
}

int32_t SettingsSource::Number(const char* key, int32_t fallback) {
  KXIni* section = Find(key);
  return section != nullptr ? KXIniGetLong(*section, nullptr, key, fallback) : fallback;
}

std::string SettingsSource::Text(const char* key, std::string_view fallback) {
  KXIni* section = Find(key);
  return section != nullptr ? kernel::IniValue(*section, nullptr, key) : std::string(fallback);
}

char SettingsSource::Letter(const char* key, char fallback) {
  const std::string text = Text(key);
  // A key that is there with an empty text gives the fallback too, whereas Text would give the
  // empty string.
  return text.empty() ? fallback : kernel::ToUpper(text[0]);
}

std::vector<std::string> SettingsSource::Lines(const char* key) {
  KXIni* section = Find(key);
  if (section == nullptr) return {};
  std::vector<std::string> lines = kernel::IniLines(*section, nullptr, key);
  std::erase(lines, "");
  return lines;
}

KXIni SettingsSource::SectionWith(const char* key) const {
  for (KXIni section : sections_) {
    // The loop variable is a copy, so the mode does not reach sections_. With [KXDefault] left on,
    // an earlier section could claim a key that only its default has.
    KXIniSetMode(section, kIniNoDefault);
    if (HasKey(section, key)) return section;
  }
  return kernel::IniFromText("");
}

}  // namespace search_client
