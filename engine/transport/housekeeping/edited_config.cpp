#include "engine/transport/housekeeping/edited_config.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "engine/transport/housekeeping/data_sets.h"
#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/transport.h"
#include "kernel/error.h"
#include "kernel/files/change_lock.h"
#include "kernel/ini/ini_lines.h"
#include "kernel/ini/merging.h"
#include "kernel/ini/section_values.h"
#include "kernel/ini/server_keys.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace housekeeping {

namespace {

// The settings that make the server write a file or load code, and those that say where such names
// lead; and the one that sends all clients to another server, whose layouts nobody would judge.
// Layers of settings put prefixes before them, so only the end of a key counts.
constexpr std::string_view kLocalSettings[] = {
    "DPVAPILoc", "DPVDataLoc",   "AuditLog",   "AuditMode",      "ComponentLog",
    "LogFile",   "EngineLogKey", "NetLogging", "ApiFile",        "ApiLog",
    "ProgDir",   "HomeDir",      "DataDir",    "Sync_ServerList"};

bool IsSetting(std::string_view key, std::string_view name) {
  return key.size() >= name.size() &&
         kernel::EqualNoCase(key.substr(key.size() - name.size()), name);
}

// A layout has its addresses pasted into a file by "PasteMode=File +name".
struct PasteFile {
  std::string section, key, name;
};

// Also those in lines that nobody reads, such as the second one of equal keys: they would count
// once the first is gone.
std::vector<PasteFile> PasteFiles(const KXIni& configuration) {
  const std::string text = kernel::IniToText(configuration);
  std::vector<PasteFile> files;
  for (const kernel::IniLine& line : kernel::IniTextLines(text)) {
    if (!IsSetting(line.key, "PasteMode")) continue;
    const std::string_view mode = kernel::Trim(kernel::ValueInIniLine(line.text));
    if (!kernel::StartsWithNoCase(mode, "F")) continue;
    std::string_view name = kernel::Trim(mode.substr(kernel::WordEnd(mode, 0)));
    if (name.starts_with('+')) name.remove_prefix(1);
    files.push_back({std::string(line.section), std::string(line.key), std::string(name)});
  }
  return files;
}

// Sections without a name, and those whose name comes again, are kept from the file at each save.
// None may come with the message too, also not as a line of another section, or the file would grow
// with each save.
KXStatus CheckSections(const KXIni& edited) {
  constexpr size_t kMostSections = 5000;
  const std::string text = kernel::IniToText(edited);
  std::set<std::string> names;
  for (const kernel::IniLine& line : kernel::IniTextLines(text)) {
    if (!kernel::IsIniHeader(line.text)) continue;
    if (line.section.empty() || !names.insert(kernel::Upper(line.section)).second) {
      return KXReportError(
          transport::kMalformedMessage,
          "Section '" + kernel::Printable(line.section) + "' comes twice or has no name");
    }
  }
  const bool is_sound = !names.empty() && names.size() <= kMostSections;
  return is_sound ? 0 : KXReportError(transport::kMalformedMessage, "Server configuration");
}

// Every client reads the whole file, and the server keeps it for each that has. What people have
// written there by hand may be longer, and then saves do not add to it.
KXStatus CheckLength(const std::string& edited, const std::string& current) {
  constexpr size_t kMostBytes = 2'000'000, kMostLines = 100'000;
  constexpr size_t kLock = 32;  // which an editor must be able to set and to release
  const auto lines = [](const std::string& text) {
    return static_cast<size_t>(std::ranges::count(text, '\n'));
  };
  const bool is_sound = edited.size() <= std::max(kMostBytes, current.size() + kLock) &&
                        lines(edited) <= std::max(kMostLines, lines(current));
  return is_sound ? 0 : KXReportError(kInvalidConfiguration, "kxwserve.ini would be too long");
}

// What two configurations say of a local setting. Also in lines that do not count: a later one of
// equal keys would, once the first is gone.
struct LocalSetting {
  std::string section, key;
  std::vector<std::string> before, now;
};
using LocalSettings = std::map<std::string, LocalSetting>;

void NoteLocalSettings(const KXIni& configuration, std::vector<std::string> LocalSetting::*lines,
                       LocalSettings& settings) {
  const std::string text = kernel::IniToText(kernel::IniFoundSections(configuration));
  for (const kernel::IniLine& line : kernel::IniTextLines(text)) {
    if (!IsLocalSetting(line.key)) continue;
    const std::string section(line.section), key(line.key);
    LocalSetting& setting = settings[kernel::Upper(section + "\n" + key)];
    setting.section = section;
    setting.key = key;
    (setting.*lines).emplace_back(kernel::ValueInIniLine(line.text));
  }
}

LocalSettings CompareLocalSettings(const KXIni& current, const KXIni& edited) {
  LocalSettings settings;
  NoteLocalSettings(current, &LocalSetting::before, settings);
  NoteLocalSettings(edited, &LocalSetting::now, settings);
  return settings;
}

// A program that knows nothing of local settings leaves them out, which is no edit. Only with a
// whole layout do they go.
KXStatus ForgetLocalSettings(KXIni edited, KXIni& known) {
  for (const auto& [name, setting] : CompareLocalSettings(known, edited)) {
    const char* section = setting.section.c_str();
    const bool has_section = kernel::EqualNoCase(setting.section, KXDefaultSection()) ||
                             KXIniHasSection(edited, section);
    if (!setting.now.empty() || !has_section) continue;
    RETURN_IF_ERROR(kernel::IniSetValues(known, section, {{setting.key, {}}}));
  }
  return 0;
}

// The text of the file, with all that has not travelled: the lines before the first section, what
// stands behind a section's name, and sections without a name or whose name stood in the file
// before. Nobody reads these, but they are somebody's work. One goes with the section that hides
// it.
std::string FileText(const KXIni& current, KXIni& edited) {
  const std::string before = kernel::IniToText(current), now = kernel::IniToText(edited);
  std::string text, hidden;
  std::map<std::string_view, std::string_view> headers;
  std::set<std::string> seen;
  std::string* kept = &text;
  for (const kernel::IniLine& line : kernel::IniTextLines(before)) {
    if (kernel::IsIniHeader(line.text)) {
      const std::string name(line.section);
      const bool is_repeat = !seen.insert(kernel::Upper(name)).second;
      if (!is_repeat) headers[line.section] = line.text;
      const bool is_hidden = name.empty() || (is_repeat && KXIniHasSection(edited, name.c_str()));
      kept = is_hidden ? &hidden : nullptr;
    }
    const bool parts_hidden_ones = kept == &hidden && line.text.empty();
    if (kept != nullptr && !parts_hidden_ones) kept->append(line.text).append("\n");
  }

  for (const kernel::IniLine& line : kernel::IniTextLines(now)) {
    const auto header = headers.find(line.section);
    const bool is_known = kernel::IsIniHeader(line.text) && header != headers.end();
    text.append(is_known ? header->second : line.text).append("\n");
  }
  return text + hidden;
}

// What stands there in place of the data sets' own settings, such as in [Override.PickList].
std::vector<std::string> Overrides(const KXIni& configuration) {
  const std::string text = kernel::IniToText(configuration);
  std::vector<std::string> lines;
  for (const kernel::IniLine& line : kernel::IniTextLines(text)) {
    const bool overrides = line.section.find('.') != line.section.npos && !line.key.empty();
    if (overrides) lines.push_back(std::string(line.section) + "\n" + std::string(line.text));
  }
  return lines;
}

constexpr const char* kDataKeys[] = {kernel::kInstalledDataKey, "AddressBookData", "AddressBook",
                                     kernel::kDataMappingsKey};

// Whether both name the same data, with the same settings, and the same maps of them.
bool HaveSameData(KXIni a, KXIni b) {
  for (const char* key : kDataKeys) {
    const char* section = KXDefaultSection();
    if (kernel::IniLines(a, section, key) != kernel::IniLines(b, section, key)) return false;
  }
  return kernel::DataMappingLines(a) == kernel::DataMappingLines(b) && Overrides(a) == Overrides(b);
}

// After a slip the engine may refuse all that the file says of data. If that is due to one key, it
// becomes what a client knows, and all else stays.
KXStatus MendData(KXIni known, KXIni& current) {
  if (HaveSameData(known, current) || HKSTryRefresh(current) == 0) return 0;
  for (const char* key : kDataKeys) {
    KXIni mended = kernel::IniCopy(current);
    const char* section = KXDefaultSection();
    const kernel::IniValues value = {{key, kernel::IniLines(known, section, key)}};
    RETURN_IF_ERROR(kernel::IniSetValues(mended, section, value));
    if (HKSTryRefresh(mended) != 0) continue;
    (void)KXReportError(kInvalidConfiguration, std::string(key) + " is again what it was");
    current = mended;
    break;
  }
  return 0;
}

}  // namespace

bool IsLocalSetting(std::string_view key) {
  return std::ranges::any_of(kLocalSettings,
                             [key](std::string_view name) { return IsSetting(key, name); });
}

bool IsPasteFileForClients(std::string_view name) {
  // "!" and "$" stand for the home and the data directory.
  const size_t stop = name.find('.');
  return name.find_first_of("/\\:!$") == name.npos &&
         (stop == name.npos || kernel::EqualNoCase(name.substr(stop), ".txt"));
}

std::vector<RefusedSetting> RefusedSettings(const KXIni& current, const KXIni& edited) {
  std::set<std::string> known;
  for (PasteFile& file : PasteFiles(current)) known.insert(std::move(file.name));
  std::vector<RefusedSetting> refused;
  for (const PasteFile& file : PasteFiles(edited)) {
    if (IsPasteFileForClients(file.name) || known.contains(file.name)) continue;
    refused.push_back({file.section, file.key,
                       "The paste file '" + kernel::Printable(file.name) +
                           "' can only be set on the server itself"});
  }

  const LocalSettings settings = CompareLocalSettings(current, edited);
  std::set<std::pair<std::string, std::vector<std::string>>> values;  // also of a renamed layout
  for (const auto& [name, setting] : settings)
    values.emplace(kernel::Upper(setting.key), setting.before);
  for (const auto& [name, setting] : settings) {
    if (setting.now.empty() || values.contains({kernel::Upper(setting.key), setting.now})) continue;
    refused.push_back({setting.section, setting.key,
                       kernel::Printable("'" + setting.key + "' in [" + setting.section +
                                         "] can only be set on the server itself")});
  }
  return refused;
}

KXStatus SaveEditedConfig(KXIni edited, bool from_this_process, KXIni& seen) {
  RETURN_IF_ERROR(CheckSections(edited));
  const kernel::ChangeLock lock(HKSServerConfigName());
  RETURN_IF_ERROR(lock.Status());
  KXIni current;
  RETURN_IF_ERROR(HKSReadServerConfig(current));
  // What is sent is kept whole, with the empty lines that a merge leaves out.
  RETURN_IF_ERROR(CheckLength(kernel::IniToText(edited), kernel::IniToText(current)));
  const KXIni sent = edited;
  // Of a whole file, a client gets to see the sections.
  KXIni known = kernel::IniFoundSections(seen.text ? seen : current);
  edited = kernel::IniFoundSections(current);
  RETURN_IF_ERROR(MendData(known, edited));
  if (!from_this_process) RETURN_IF_ERROR(ForgetLocalSettings(sent, known));
  RETURN_IF_ERROR(kernel::ApplyIniEdits(known, sent, edited));
  const std::string text = FileText(current, edited);
  RETURN_IF_ERROR(CheckLength(text, kernel::IniToText(current)));

  // What is judged is the very text that will be read.
  const KXIni written = kernel::IniFromText(text);
  if (!from_this_process) {
    for (const RefusedSetting& setting : RefusedSettings(current, written)) {
      return KXReportError(kInvalidConfiguration, setting.reason);
    }
    // Layouts can be saved also while a disk with data is away.
    if (!HaveSameData(written, current)) RETURN_IF_ERROR(HKSTryConfiguration(written));
  }
  RETURN_IF_ERROR(HKSWriteServerConfig(written));
  seen = sent;
  return 0;
}

}  // namespace housekeeping
