#include "engine/transport/housekeeping/descriptor.h"

#include <algorithm>
#include <iterator>

#include "engine/transport/housekeeping/valid_combinations.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/program/language.h"
#include "kernel/text/text.h"

using namespace housekeeping;

namespace housekeeping {

std::string WithExtension(const std::string& name, std::string_view extension) {
  if (extension.starts_with('!')) extension.remove_prefix(1);
  return extension.empty() ? name : name + "." + std::string(extension);
}

bool IsUnreadable(KXStatus status) {
  return status == kTooManyFiles || status == kFileInUse || status == kReadFailed ||
         status == kOutOfMemory;
}

KXStatus ReportDataFile(KXStatus status, const std::string& name, const std::string& directory) {
  return KXReportError(status, name + " at " + directory);
}

KXStatus OpenDataFile(const std::string& name, const std::string& directory, const char* extension,
                      DataFile* file) {
  KXFileHandle handle;
  KXStatus status;
  {
    const KXErrorSuppression quiet;
    status = KXFileOpen(nullptr, directory.c_str(), name.c_str(), extension, kFileRead, &handle);
  }
  kernel::File opened(handle);
  file->found = status == 0;
  if (status != 0) return status;

  status = KXFileLoadIni(handle, file->settings);
  if (status != 0) return ReportDataFile(status, WithExtension(name, extension), directory);
  KXIniSetMode(file->settings, kIniNoDefault);
  DDFCreateInstance create{.data = file->settings,
                           .language = kernel::Format("%03u", KXCurrentLanguage())};
  status = DDFDispatch(create);
  file->instance = std::move(create.instance);
  return status;
}

std::optional<uint32_t> ContentsOfWord(std::string_view word) {
  constexpr struct {
    std::string_view word;
    uint32_t contents;
  } kWords[] = {{"Address", 0},
                {"Names", HKHDataSet::kNames},
                {"Suppression", HKHDataSet::kSuppressionData},
                {"RestrictOnlyCoreADS", HKHDataSet::kRestrictOnlyCoreADS},
                {"RestrictOnlyADS", HKHDataSet::kRestrictOnlyADS},
                {"KeyFinder", HKHDataSet::kKeyFinderData}};
  for (const auto& known : kWords) {
    if (kernel::EqualNoCase(known.word, word)) return known.contents;
  }
  return std::nullopt;
}

void Keys::Fail(const char* key) {
  if (status_ == 0) status_ = KXReportError(kInvalidSetting, key);
}

std::vector<std::string> Keys::Lines(const char* key) {
  if (status_ != 0) return {};
  DDFRawValues request{.instance = &settings_, .section = section_, .key = key};
  status_ = DDFDispatch(request);
  return std::move(request.values);
}

std::string Keys::First(const char* key, size_t longest) {
  const std::vector<std::string> lines = Lines(key);
  return lines.empty() ? "" : lines[0].substr(0, longest);
}

std::string Keys::Required(const char* key, size_t longest) {
  const std::vector<std::string> lines = Lines(key);
  if (lines.size() != 1) Fail(key);
  return status_ == 0 ? lines[0].substr(0, longest) : "";
}

std::vector<std::string> Keys::Names(const char* key) {
  const std::vector<std::string> lines = Lines(key);
  if (lines.size() > 1) Fail(key);
  std::vector<std::string> names;
  if (status_ != 0 || lines.empty()) return names;
  for (std::string_view name : kernel::Split(lines[0], ',')) {
    if (!name.empty()) names.emplace_back(name);
  }
  return names;
}

}  // namespace housekeeping

namespace {

KXStatus ReadRelease(const DDFInstance& own, HKHDataSet* set) {
  Keys keys(own, kFileSection);
  set->date_text = keys.Required("Date", kLongestText);
  KXDateFromNumbers(&set->date, set->date_text.c_str());
  const std::vector<std::string> lines = keys.Lines("VCMOverride");
  return keys.Status() != 0 ? keys.Status() : HKSReadOverride(lines, &set->allowed_uses);
}

// The section of the base set's settings that describes the set.
KXStatus FindSection(const DDFInstance& base_settings, const HKHDataSet& owner, HKHDataSet* set) {
  const bool named_like_owner =
      set->kind == HKHDataSet::kKeyFinder && kernel::EqualNoCase(set->file, owner.file);
  if (set->kind == HKHDataSet::kBase || named_like_owner) {
    Keys keys(base_settings, kFileSection);
    set->section = keys.Required("Section", kLongestText);
    return keys.Status();
  }
  set->section = set->kind == HKHDataSet::kSuppression
                     ? owner.section
                     : kernel::Upper(set->file).substr(0, kLongestText);
  return 0;
}

uint32_t ReadContents(Keys& keys) {
  uint32_t contents = 0;
  const std::vector<std::string> lines = keys.Lines("Contents");
  if (lines.empty()) keys.Fail("Contents");
  for (const std::string& line : lines) {
    const std::optional<uint32_t> known = ContentsOfWord(line);
    if (!known) keys.Fail("Contents");
    contents |= known.value_or(0);
  }
  return contents;
}

uint32_t ReadEngines(Keys& keys) {
  uint32_t engines = 0;
  for (const std::string& line : keys.Lines("AllowedEngines")) {
    if (kernel::EqualNoCase(line, "AllowVerification")) engines |= HKHDataSet::kAllowVerification;
    if (kernel::EqualNoCase(line, "AllowBatch")) engines |= HKHDataSet::kAllowBatch;
  }
  return engines;
}

// Tells the input from which all files of a set were made. Those of other makers do not say it.
std::string BuildOf(KXIni settings) { return kernel::IniValue(settings, kFileSection, "Build"); }

KXStatus CheckBuild(const KXIni& settings, const HKHDataSet& set, const std::string& file) {
  const HKHDataSet& root = HKHRootDataSet(set);
  const std::string expected = BuildOf(root.settings);  // which clients do not have
  const bool serves_any = expected.empty() || set.kind == HKHDataSet::kAddressBook;
  if (serves_any) return 0;
  if (BuildOf(settings) != expected) {
    const std::string other = WithExtension(root.file, HKHFileKindName(root.kind));
    return KXReportError(kOtherRelease, "Data file '" + file +
                                            "' was made from other addresses than '" + other + "'");
  }
  KXIni view = settings;
  const std::string made_as = kernel::IniValue(view, kFileSection, "File");
  if (made_as.empty() || kernel::EqualNoCase(made_as, file)) return 0;
  return KXReportError(kOtherRelease, "Data file '" + file + "' is a copy of '" + made_as + "'");
}

// The extension may have the "!" in front that forces it.
KXStatus HKSCheckDate(const std::string& date, const std::string& expected, const std::string& file,
                      std::string_view extension) {
  if (kernel::EqualNoCase(date, expected)) return 0;
  if (extension.starts_with('!')) extension.remove_prefix(1);
  return KXReportError(kOtherRelease, "Data file '" + file + "(" + std::string(extension) +
                                          ")' is of the wrong version - should be '" + expected +
                                          "'");
}

// The index beside the tree of another set would take the name and the place of the set that it was
// made with.
KXStatus CheckTree(const HKHDataSet& set) {
  DataFile tree;
  const KXStatus status = OpenDataFile(set.file, set.directory, "!dts", &tree);
  if (!tree.found) return 0;  // a search says so
  return status != 0 ? status : CheckBuild(tree.settings, set, WithExtension(set.file, "dts"));
}

}  // namespace

KXStatus HKSReadDescriptor(const DDFInstance& own, const DDFInstance& base_settings,
                           const HKHDataSet& owner, HKHDataSet* set) {
  if (set->kind == HKHDataSet::kAddressBook) {  // made by customers, for any release
    set->name = kernel::Upper(set->file).substr(0, kLongestName);
    set->section = set->name;
    set->date_text = owner.date_text;
    set->date = owner.date;
    return 0;
  }
  RETURN_IF_ERROR(ReadRelease(own, set));
  RETURN_IF_ERROR(FindSection(base_settings, owner, set));

  Keys keys(base_settings, set->section);
  set->name = keys.Required("Identifier", kLongestName);
  if (set->kind == HKHDataSet::kBase) set->core_country = keys.First("CoreCountry", kLongestName);
  set->description = keys.Required("Description", kLongestText);
  set->copyright = keys.Required("Copyright", kLongestText);
  set->compatible_set = keys.First("CompatibleSet", kLongestName);
  if (set->kind != HKHDataSet::kAddenza) {
    set->contents = ReadContents(keys);
    set->engines = ReadEngines(keys);
  }
  return keys.Status();
}

KXStatus HKSCheckSynchronisation(const DDFInstance& base_settings, const KXIni& own,
                                 const HKHDataSet& set) {
  Keys keys(base_settings, set.section);
  const std::string with_base = keys.First("BaseSynchronisation", kLongestText);
  const std::vector<std::string> entries = keys.Names("SynchroniseFiles");
  KXStatus status = keys.Status();
  if (status == 0 && set.base != nullptr && (with_base.empty() || kernel::IsTrue(with_base))) {
    const char* kind = HKHFileKindName(set.kind);
    status = HKSCheckDate(set.date_text, set.base->date_text, set.file, kind);
    if (status == 0) status = CheckBuild(own, set, WithExtension(set.file, kind));
  }
  for (size_t i = 0; i < entries.size() && status == 0; ++i) status = HKSCheckFile(entries[i], set);
  return status == 0 && set.kind == HKHDataSet::kBase ? CheckTree(set) : status;
}

KXStatus HKSCheckFile(const std::string& entry, const HKHDataSet& set) {
  const size_t colon = entry.find(':');
  const std::string name = entry.substr(0, colon);
  const std::string extension = colon != std::string::npos ? "!" + entry.substr(colon + 1) : "";
  DataFile file;
  KXStatus status = OpenDataFile(name, set.directory, extension.c_str(), &file);
  if (!file.found) ReportDataFile(status, WithExtension(name, extension), set.directory);
  HKHDataSet release;
  if (status == 0) status = ReadRelease(*file.instance, &release);
  if (status == 0) status = HKSCheckDate(release.date_text, set.date_text, name, extension);
  return status != 0 ? status : CheckBuild(file.settings, set, WithExtension(name, extension));
}

KXIni HKSBuildServedSettings(const KXIni& settings) {
  KXIni served = kernel::IniCopy(settings);
  for (const std::string& section : kernel::IniSections(served)) {
    for (std::string_view part : kernel::Split(section, '.')) {
      if (kernel::EqualNoCase(part, "Server")) KXIniDeleteSection(served, section.c_str());
    }
  }
  return served;
}
