#include "kernel/ini/ini.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <mutex>
#include <optional>
#include <utility>

#include "kernel/error.h"
#include "kernel/files/current_folder.h"
#include "kernel/files/file.h"
#include "kernel/files/settings_block.h"
#include "kernel/ini/ini_text.h"
#include "kernel/ini/section_keys.h"
#include "kernel/list.h"
#include "kernel/logs/log.h"
#include "kernel/memory.h"
#include "kernel/program/start.h"
#include "kernel/text/plain_text.h"
#include "kernel/text/text.h"

using kernel::IniText;
using kernel::OrEmpty;

namespace {

constexpr size_t kLongestPrefix = 40;
constexpr size_t kLongestKey = 79;  // with its prefix

bool Exact(const KXIni& ini) { return (ini.mode & kIniExactSections) != 0; }

// The section that a call means; it becomes the current one when it exists.
uint32_t EnterSection(const IniText& text, KXIni& ini, const char* section) {
  if (*OrEmpty(section) == 0) return text.FindSection(ini.section, Exact(ini));
  uint32_t found = text.FindSection(section, Exact(ini));
  if (found != IniText::kNone) ini.section = section;
  return found;
}

using KeyBuffer = std::array<char, kLongestKey + 1>;

std::string_view WithPrefix(const KXIni& ini, std::string_view key, KeyBuffer* buffer) {
  if (ini.prefix.empty()) return key;
  char* end = kernel::CopyText(buffer->data(), ini.prefix, buffer->size());
  end = kernel::CopyText(end, key, buffer->size() - static_cast<size_t>(end - buffer->data()));
  return {buffer->data(), end};
}

std::vector<std::string> ValueLines(const IniText& text, uint32_t section, std::string_view key) {
  std::vector<std::string> lines;
  for (const uint32_t line : text.ValueLines(section, key)) {
    lines.emplace_back(text.Value(section, line));
  }
  return lines;
}

struct ValuePlace {
  uint32_t section, line;
};

// By the rule of the header. The place is remembered for the lines that follow.
std::optional<ValuePlace> KXIniLookup(const IniText& text, KXIni& ini, const char* section,
                                      std::string_view key) {
  KeyBuffer buffer;
  std::string_view keys[2];
  keys[0] = WithPrefix(ini, key, &buffer);
  if (ini.mode & kIniPlainKeysToo) keys[1] = key;

  for (bool own : {true, false}) {
    if (!own && ini.mode & kIniNoDefault) break;
    const uint32_t place =
        own ? EnterSection(text, ini, section) : text.FindSection(KXDefaultSection(), Exact(ini));
    for (std::string_view name : keys) {
      if (place == IniText::kNone || name.empty()) continue;
      const uint32_t line = text.FindKey(place, name);
      if (line == IniText::kNone) continue;
      ini.value_section = text.SectionName(place);
      ini.value_key = name;
      return ValuePlace{place, line};
    }
  }
  ini.value_key.clear();
  return std::nullopt;
}

// Calls use(value) while the text stands still; false when the key is absent.
template <typename Use>
bool ReadValue(KXIni& ini, const char* section, const char* key, Use use) {
  if (!ini.text) return false;
  std::shared_lock guard(ini.text->lock);
  std::optional<ValuePlace> place = KXIniLookup(*ini.text, ini, section, OrEmpty(key));
  if (place) use(ini.text->Value(place->section, place->line));
  return place.has_value();
}

template <typename Edit>
KXStatus Change(KXIni& ini, Edit edit) {
  if (!ini.text) return kFileNotFound;
  return kernel::AtDoor([&] {
    std::unique_lock guard(ini.text->lock);
    ini.text->fingerprint = 0;
    return edit(*ini.text);
  });
}

// Whatever is written stays on its line.
std::string OneLine(std::string_view text) {
  std::string line(text);
  std::replace_if(
      line.begin(), line.end(), [](char c) { return c == '\r' || c == '\n' || c == '\0'; }, ' ');
  return line;
}

// Whether the line that says so would be read as this key.
bool CanBeKey(std::string_view key, std::string_view value) {
  const std::string line = std::string(key) + "=" + std::string(value);
  return !key.empty() && !kernel::IsIniHeader(line) && kernel::KeyInIniLine(line) == key;
}

}  // namespace

// Loading and saving.

KXStatus KXIniOpen(KXIni& ini, const char* name) {
  if (*OrEmpty(name) == 0) {
    ini = kernel::IniFromText("");
    return 0;
  }
  std::string full_name = kernel::IniFileName(name);
  KXIniClose(ini);
  KXFileHandle handle;
  KXStatus status =
      KXFileOpen(nullptr, nullptr, full_name.c_str(), nullptr, kFileShareAll, &handle);
  if (status != 0) return status;
  kernel::File file(handle);
  status = KXIniRead(ini, handle);
  return status == kReadFailed ? KXReportError(status, full_name.c_str()) : status;
}

KXStatus KXIniRead(KXIni& ini, KXFileHandle file) {
  KXIniClose(ini);
  return kernel::AtDoor([&] {
    std::string text;
    KXStatus status = kernel::ReadWholeFile(file, &text);
    if (status == 0) ini = kernel::IniFromText(kernel::SettingsText(std::move(text)));
    return status;
  });
}

KXStatus KXFileLoadIni(KXFileHandle file, KXIni& ini) {
  KXIniClose(ini);
  return kernel::AtDoor([&] {
    std::string text;
    KXStatus status = KXReadSettingsBlock(file, &text);
    if (status == 0) ini = kernel::IniFromText(text);
    return status;
  });
}

void KXIniClose(KXIni& ini) { ini = KXIni(); }

KXStatus KXIniSave(KXIni& ini, const char* name) {
  if (!ini.text) return kFileNotFound;
  return kernel::AtDoor(
      [&] { return kernel::ReplaceFile(kernel::IniFileName(name), kernel::IniFileText(ini)); });
}

KXStatus KXIniCopyText(KXIni& ini) {
  if (!ini.text) return kFileNotFound;
  return kernel::AtDoor([&] {
    std::unique_lock guard(ini.text->lock);
    auto copy = std::make_shared<IniText>(*ini.text);
    guard.unlock();
    ini.text = std::move(copy);
    return 0;
  });
}

// Reading.

int KXIniGetStr(KXIni& ini, const char* section, const char* key, const char* fallback, char* out,
                size_t size) {
  auto copy = [&](std::string_view value) { kernel::CopyText(out, value, size); };
  if (ReadValue(ini, section, key, copy)) return 1;
  copy(OrEmpty(fallback));
  return 0;
}

int32_t KXIniGetLong(KXIni& ini, const char* section, const char* key, int32_t fallback) {
  int32_t number = fallback;
  ReadValue(ini, section, key, [&](std::string_view value) { number = kernel::ToLong(value); });
  return number;
}

bool KXIniGetBool(KXIni& ini, const char* section, const char* key, bool fallback) {
  bool truth = fallback;
  ReadValue(ini, section, key, [&](std::string_view value) { truth = kernel::IsTrue(value); });
  return truth;
}

bool KXIniGetBoolChecked(KXIni& ini, const char* section, const char* key, bool fallback) {
  bool found = false;
  std::string value = kernel::IniValue(ini, section, key, {}, &found);
  if (!found) return fallback;
  if (kernel::IsTrue(value)) return true;
  for (const char* start : {"0", "F", "N", "Off"}) {
    if (kernel::StartsWithNoCase(value, start)) return false;
  }
  KXLogMessage(kernel::Format("! Setting %s is neither Yes nor No: '%s'", OrEmpty(key),
                              kernel::Printable(value).c_str())
                   .c_str());
  return fallback;
}

uint32_t KXIniSetMode(KXIni& ini, uint32_t bits) { return std::exchange(ini.mode, bits); }

void KXIniSetKeyPrefix(KXIni& ini, const char* prefix) {
  ini.prefix = std::string_view(OrEmpty(prefix)).substr(0, kLongestPrefix);
}

// Writing.

KXStatus KXIniSetStr(KXIni& ini, const char* section, const char* key, const char* value) {
  const auto lines =
      value != nullptr ? std::vector<std::string>{value} : std::vector<std::string>();
  return kernel::IniSetLines(ini, section, key, lines);
}

KXStatus KXIniSetLong(KXIni& ini, const char* section, const char* key, int32_t value) {
  return KXIniSetStr(ini, section, key, std::to_string(value).c_str());
}

KXStatus KXIniSetBool(KXIni& ini, const char* section, const char* key, bool value) {
  return KXIniSetStr(ini, section, key, value ? "Yes" : "No");
}

KXStatus KXIniAddNext(KXIni& ini, const char* added) {
  return Change(ini, [&](IniText& text) -> KXStatus {
    const uint32_t section = text.FindSection(ini.value_section, Exact(ini));
    std::vector<std::string> lines;
    if (section != IniText::kNone) lines = ValueLines(text, section, ini.value_key);
    if (lines.empty()) return kFileNotFound;
    lines.push_back(OneLine(OrEmpty(added)));
    text.SetValues(section, {{ini.value_key, lines}});
    return 0;
  });
}

// Sections.

KXStatus KXIniAddSection(KXIni& ini, const char* name, const char* lines) {
  return Change(ini, [&](IniText& text) -> KXStatus {
    if (lines == nullptr) return 0;  // comes into being with its first key
    std::string added = lines;
    std::erase(added, '\r');
    text.AddSection(OneLine(OrEmpty(name)));
    text.Append(added);
    return 0;
  });
}

void KXIniDeleteSection(KXIni& ini, const char* name) {
  const std::string_view deleted = OrEmpty(name);
  Change(ini, [&](IniText& text) -> KXStatus {
    text.DeleteSections([&](std::string_view section) {
      return Exact(ini) ? section == deleted
                        : kernel::EqualNoCase(kernel::Trim(section), kernel::Trim(deleted));
    });
    return 0;
  });
}

char* KXIniGetSectionText(KXIni& ini, const char* name) {
  if (!ini.text) return nullptr;
  std::shared_lock guard(ini.text->lock);
  const uint32_t section = EnterSection(*ini.text, ini, name);
  if (section == IniText::kNone) return nullptr;
  const std::string text = ini.text->SectionText(section);
  auto* copy = static_cast<char*>(KXMemAlloc(0, text.size() + 1));
  if (copy != nullptr) kernel::CopyText(copy, text, text.size() + 1);
  return copy;
}

bool KXIniHasSection(KXIni& ini, const char* name) {
  if (!ini.text) return false;
  std::shared_lock guard(ini.text->lock);
  return EnterSection(*ini.text, ini, name) != IniText::kNone;
}

void KXIniCurrentSection(KXIni& ini, const char* section) { ini.section = OrEmpty(section); }

namespace kernel {

std::string IniFileName(const char* name) {
  std::string_view text = OrEmpty(name);
  std::string full_name;
  if (text.find_first_of("/\\:") == std::string_view::npos && !text.starts_with('!') &&
      !text.starts_with('$')) {
    const std::string folders[] = {"", KXHomeDir(), KXProgramDir()};
    if (FindSettings(folders, name, &full_name)) return full_name;
    // A file that others have put where this one could be made is left alone.
    const bool is_free = !KXFileExists(nullptr, name, "ini");
    if (!is_free && KXFileMakeName(&full_name, KXProgramDir(), name, "ini") == 0) return full_name;
  }
  // A name that cannot be is given back, for the open to refuse it.
  return KXFileMakeName(&full_name, nullptr, name, "ini") == 0 ? full_name : std::string(text);
}

KXIni IniFromText(std::string_view text) {
  KXIni ini;
  ini.text = std::make_shared<IniText>(text);
  return ini;
}

KXIni IniCopy(const KXIni& ini) {
  if (!ini.text) return IniFromText("");
  KXIni copy;
  copy.text = ini.text;
  // An empty copy would be saved as one.
  if (KXIniCopyText(copy) != 0) throw std::bad_alloc();
  return copy;
}

std::string IniToText(const KXIni& ini) {
  if (!ini.text) return {};
  std::shared_lock guard(ini.text->lock);
  return ini.text->Text();
}

std::string IniFileText(const KXIni& ini) {
  const std::string text = FileLines(IniToText(ini));
  // A comment that begins like a byte-order mark would be taken for one, and all bytes for UTF-8.
  const bool has_mark = WithoutByteOrderMark(text).size() < text.size();
  return has_mark ? "\r\n" + text : text;
}

uint64_t IniFingerprint(const KXIni& ini) {
  if (!ini.text) return 0;
  std::shared_lock guard(ini.text->lock);
  if (const uint64_t known = ini.text->fingerprint; known != 0) return known;
  const std::string text = ini.text->Text();
  const uint64_t fingerprint = uint64_t{text.size()} << 32 | Crc32(text.data(), text.size());
  ini.text->fingerprint = fingerprint;
  return fingerprint;
}

std::string IniValue(KXIni& ini, const char* section, const char* key, std::string_view fallback,
                     bool* found) {
  std::string value(fallback);
  bool present = ReadValue(ini, section, key, [&](std::string_view text) { value = text; });
  if (found != nullptr) *found = present;
  return value;
}

std::vector<std::string> IniLines(KXIni& ini, const char* section, const char* key) {
  if (!ini.text) return {};
  std::shared_lock guard(ini.text->lock);
  const IniText& text = *ini.text;
  const std::optional<ValuePlace> place = KXIniLookup(text, ini, section, OrEmpty(key));
  if (!place) return {};
  return ValueLines(text, place->section, ini.value_key);
}

std::vector<std::string> IniSections(const KXIni& ini) {
  std::vector<std::string> names;
  if (!ini.text) return names;
  std::shared_lock guard(ini.text->lock);
  const IniText& text = *ini.text;
  for (uint32_t i = 0; i < text.SectionCount(); ++i) {
    std::string_view name = text.SectionName(i);
    if (!Exact(ini)) name = Trim(name);
    if (!name.empty() && text.FindSection(name, Exact(ini)) == i) names.emplace_back(name);
  }
  return names;
}

std::vector<std::string> IniKeys(const KXIni& ini, const char* section) {
  if (!ini.text) return {};
  std::shared_lock guard(ini.text->lock);
  const char* name = *OrEmpty(section) != 0 ? section : ini.section.c_str();
  const uint32_t place = ini.text->FindSection(name, Exact(ini));
  return place != IniText::kNone ? ini.text->Keys(place) : std::vector<std::string>();
}

KXStatus IniSetLines(KXIni& ini, const char* section, const char* key,
                     const std::vector<std::string>& lines) {
  return IniSetValues(ini, section, {{OrEmpty(key), lines}});
}

KXStatus IniSetValues(KXIni& ini, const char* section, const IniValues& values) {
  IniValues written;
  bool has_lines = false;
  for (const auto& [key, lines] : values) {
    KeyBuffer buffer;
    const std::string name = OneLine(WithPrefix(ini, key, &buffer));
    auto& [written_key, value] = written.emplace_back(Trim(name), std::vector<std::string>());
    for (const std::string& line : lines) value.push_back(OneLine(line));
    if (!CanBeKey(written_key, value.empty() ? std::string_view() : value[0])) {
      return KXReportError(kNotPossible, name.c_str());
    }
    has_lines = has_lines || !lines.empty();
  }
  if (written.empty()) return 0;
  return Change(ini, [&](IniText& text) -> KXStatus {
    const std::string named = OneLine(OrEmpty(section));
    uint32_t place = EnterSection(text, ini, named.c_str());
    if (place == IniText::kNone) {
      if (!has_lines) return 0;
      ini.section = !named.empty() ? named : OneLine(ini.section);
      if (Trim(ini.section).empty()) ini.section = KXDefaultSection();
      place = text.FindSection(ini.section, Exact(ini));
      if (place == IniText::kNone) place = text.AddSection(ini.section);
    }
    text.SetValues(place, written);
    if (!written.back().second.empty()) {
      ini.value_section = text.SectionName(place);
      ini.value_key = written.back().first;
    }
    return 0;
  });
}

KXStatus IniDeleteKeys(KXIni& ini, const char* section, const std::vector<std::string>& keys) {
  IniValues values;
  for (const std::string& key : keys) values.emplace_back(key, std::vector<std::string>());
  return IniSetValues(ini, section, values);
}

void IniDeleteSections(KXIni& ini, const NameSet& names) {
  Change(ini, [&](IniText& text) -> KXStatus {
    text.DeleteSections([&](std::string_view name) { return names.contains(Trim(name)); });
    return 0;
  });
}

KXIni IniFoundSections(const KXIni& ini) {
  KXIni found = IniCopy(ini);
  Change(found, [](IniText& text) -> KXStatus {
    text.LeaveFoundSections();
    return 0;
  });
  return found;
}

void IniRenameSection(KXIni& ini, const std::string& from, const std::string& to) {
  Change(ini, [&](IniText& text) -> KXStatus {
    const uint32_t section = text.FindSection(from, Exact(ini));
    if (section != IniText::kNone) text.RenameSection(section, OneLine(to));
    return 0;
  });
}

}  // namespace kernel
