#include "engine/transport/housekeeping/data_releases.h"

#include <algorithm>
#include <filesystem>
#include <optional>

#include "engine/transport/housekeeping/data_set_loader.h"
#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/housekeeping/server_config.h"
#include "kernel/error.h"
#include "kernel/files/change_lock.h"
#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/ini/server_keys.h"
#include "kernel/program/start.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"
#include "kernel/text/text.h"

using namespace kernel::literals;
using namespace housekeeping;

namespace {

using Lines = std::vector<std::string>;

// Empty for a line that names no data.
InstalledFile Parse(const std::string& line) {
  InstalledFile installed;
  ParseInstalledFile(line, &installed);
  return installed;
}

// Names a release to the tools that ask for it, whichever letter case its file has.
uint32_t EntryId(std::string file, std::string directory) {
  file = kernel::Lower(file);
  file.resize(255);
  directory.resize(256);
  return KXCrc32Update(KXCrc32Update(0, file.data(), file.size()), directory.data(),
                       directory.size());
}

// The lists of data files in the server configuration, while they are changed. The first error
// keeps the file as it is.
class InstalledLists {
 public:
  InstalledLists() : lock_(std::in_place, HKSServerConfigName()), status_(lock_->Status()) {
    if (status_ == 0) status_ = HKSReadServerConfig(configuration_);
  }

  Lines Get(const char* key) { return kernel::IniLines(configuration_, KXDefaultSection(), key); }
  void Set(const char* key, const Lines& lines);
  // Puts a line in the place of the one with the same file.
  void HKGMakeInstalled(const std::string& line, bool keep_replaced);
  KXStatus Status() const { return status_; }
  // The last call: others may change the file again.
  KXStatus Write() {
    if (status_ == 0) status_ = HKSWriteServerConfig(configuration_);
    lock_.reset();
    return status_;
  }

 private:
  // Puts it first, in place of those with the same file.
  void PutFirst(const char* key, const std::string& line);
  void HKGAddToAll(const std::string& line);

  std::optional<kernel::ChangeLock> lock_;
  KXIni configuration_;
  KXStatus status_;
};

void InstalledLists::Set(const char* key, const Lines& lines) {
  if (status_ == 0) status_ = kernel::IniSetLines(configuration_, KXDefaultSection(), key, lines);
}

void InstalledLists::PutFirst(const char* key, const std::string& line) {
  Lines lines = Get(key);
  std::erase_if(
      lines, [file = Parse(line).file](const std::string& old) { return Parse(old).file == file; });
  lines.insert(lines.begin(), line);
  Set(key, lines);
}

void InstalledLists::HKGAddToAll(const std::string& line) {
  Lines lines = Get(kernel::kAllInstalledDataKey);
  for (const std::string& known : lines) {
    if (kernel::EqualNoCase(known, line)) return;
  }
  lines.insert(lines.begin(), line);
  Set(kernel::kAllInstalledDataKey, lines);
}

void InstalledLists::HKGMakeInstalled(const std::string& line, bool keep_replaced) {
  const std::string file = Parse(line).file;
  if (file.empty()) return;
  const Lines installed = Get(kernel::kInstalledDataKey);
  auto replaced = std::find_if(installed.rbegin(), installed.rend(),
                               [&](const std::string& old) { return Parse(old).file == file; });
  HKGAddToAll(line);
  PutFirst(kernel::kInstalledDataKey, line);
  if (!keep_replaced || replaced == installed.rend() || *replaced == line) return;
  PutFirst(kernel::kPreviousInstalledDataKey, *replaced);
  HKGAddToAll(*replaced);
}

// The folder that a directory in the configuration leads to; empty when there is none.
std::string Folder(const std::string& directory) {
  std::string full_name, host_path;
  KXStatus status = KXFileMakeName(&full_name, nullptr, directory.c_str(), nullptr);
  if (status == 0) status = KXHostPath(full_name.c_str(), &host_path);
  std::error_code missing;
  return status == 0 ? std::filesystem::canonical(host_path, missing).string() : std::string();
}

std::string FolderOf(const std::string& line) { return Folder(Parse(line).directory); }

std::string ConfigurationFolder() {
  std::string directory;
  const bool is_split =
      KXPathSplit(HKSServerConfigName().c_str(), &directory, nullptr, nullptr) == 0;
  return is_split ? Folder(directory) : std::string();
}

// Whether the directory is there for unused data alone. None stands for the current one.
bool CanDelete(const std::string& directory, InstalledLists& lists) {
  const std::string folder = Folder(directory);
  std::vector<std::string> needed = {Folder(KXProgramDir()), Folder(KXHomeDir()),
                                     Folder(kernel::CurrentDirectory()), ConfigurationFolder()};
  if (auto drive = kernel::FindDrive(directory)) needed.push_back(Folder(drive->host_directory));
  for (const std::string& line : lists.Get(kernel::kInstalledDataKey))
    needed.push_back(FolderOf(line));
  for (const std::string& books : lists.Get("AddressBookData")) needed.push_back(Folder(books));
  if (const auto environment = HKSAcquireDataEnvironment()) {
    for (const HKHDataSet& set : environment->sets) {
      if (!set.directory.empty()) needed.push_back(Folder(set.directory));
    }
  }
  std::vector<std::string> below;
  const KXStatus listed = kernel::ListDirectory(kernel::JoinPath(directory, "*.*").c_str(),
                                                kListDirectories | kListHidden, &below);
  return listed == 0 && !directory.empty() && !folder.empty() && below.empty() &&
         std::ranges::find(needed, folder) == needed.end();
}

KXStatus HKGDeleteDataDirectory(const std::string& directory) {
  std::vector<std::string> files;
  KXStatus status = kernel::ListDirectory(kernel::JoinPath(directory, "*.*").c_str(),
                                          kListFiles | kListHidden, &files);
  for (std::string& file : files) file = kernel::JoinPath(directory, file);
  // Who still reads one of them needs the others too.
  for (size_t i = 0; i < files.size() && status == 0; ++i) {
    KXFileHandle handle;
    status = KXFileOpen(nullptr, nullptr, files[i].c_str(), nullptr, kFileUpdate, &handle);
    KXFileClose(handle);
  }
  for (size_t i = 0; i < files.size() && status == 0; ++i) status = KXFileDelete(files[i].c_str());
  if (status == 0) status = KXDirRemove(directory.c_str());
  return status == 0 ? 0 : KXReportError(status, directory.c_str());
}

KXStatus WriteAndRefresh(InstalledLists& lists) {
  KXStatus status = lists.Write();
  return status == 0 ? HKSRefreshDataEnvironment() : status;
}

KXStatus HKGMoveInstalledEntries(const COMChange& change, const char* key, bool keep_replaced) {
  InstalledLists lists;
  for (const std::string& line : lists.Get(key)) lists.HKGMakeInstalled(line, keep_replaced);
  lists.Set(key, {});
  KXStatus status = WriteAndRefresh(lists);
  (void)COMDispatch(
      COMReset{.end_point = change.end_point});  // the data has moved, whatever they say
  return status;
}

KXStatus HKGApplyNewData(const COMChange& change) {
  return HKGMoveInstalledEntries(change, kernel::kNewInstalledDataKey, true);
}

KXStatus HKGApplyPreviousData(const COMChange& change) {
  return HKGMoveInstalledEntries(change, kernel::kPreviousInstalledDataKey, false);
}

KXStatus HKGDeleteEntry(const std::string& line, InstalledLists& lists) {
  const std::string directory = Parse(line).directory;
  if (!CanDelete(directory, lists)) {
    return KXReportError(kInvalidConfiguration,
                         "Directory '" + directory + "' does not hold unused data alone");
  }
  // Further sets in the directory go with it, and nobody should be offered them.
  const std::string folder = Folder(directory);
  for (const char* key : {kernel::kAllInstalledDataKey, kernel::kNewInstalledDataKey,
                          kernel::kPreviousInstalledDataKey}) {
    Lines lines = lists.Get(key);
    std::erase_if(lines, [&](const std::string& other) { return FolderOf(other) == folder; });
    lists.Set(key, lines);
  }
  KXStatus status = HKGDeleteDataDirectory(directory);
  return status == 0 ? WriteAndRefresh(lists) : status;
}

// Whether the line is the one that a report gave this id. Checksums can be made to agree, so the
// line must also lead to a data set, as those of a report do.
bool HKGIsEntry(const std::string& line, uint32_t id) {
  const InstalledFile installed = Parse(line);
  if (installed.file.empty() || EntryId(installed.file, installed.directory) != id) return false;
  HKHDataSets sets;
  return HKSLoadBaseSet(installed, {}, /*ignore_errors=*/true, sets) == 0 && !sets.empty();
}

KXStatus HKGUseOrDeleteEntry(const COMChange& change) {
  InstalledLists lists;
  const Lines lines = lists.Get(kernel::kAllInstalledDataKey);
  const auto line = std::ranges::find_if(
      lines, [&](const std::string& candidate) { return HKGIsEntry(candidate, change.item); });
  if (line == lines.end()) return lists.Status();
  if (change.remove) return HKGDeleteEntry(*line, lists);
  lists.HKGMakeInstalled(*line, true);
  return WriteAndRefresh(lists);
}

struct HKGManagementFunction {
  uint32_t row;
  const char* name;
  uint16_t attribute;
  const char* key;  // none: what is in use
  KXStatus (*act)(const COMChange& change);
};
constexpr HKGManagementFunction kFunctions[] = {
    {2, "Report current data", 2, nullptr, HKGApplyNewData},
    {0, "Change to new data", 2, kernel::kNewInstalledDataKey, HKGApplyNewData},
    {1, "Reset to old data", 2, kernel::kPreviousInstalledDataKey, HKGApplyPreviousData},
    {3, "Report unused data", 7, kernel::kAllInstalledDataKey, HKGUseOrDeleteEntry},
};

const HKGManagementFunction* FindFunction(uint32_t row) {
  auto found = std::ranges::find(kFunctions, row, &HKGManagementFunction::row);
  return found != std::end(kFunctions) ? found : nullptr;
}

constexpr kernel::Translation kColumns = {
    "Database\tRelease\tLocation", "Datenbank\tFreigabe\tPosition",
    u"Base de données\tVersion\tEmplacement"_w, u"Base de datos\tVersión\tUbicación"_w,
    "Database\tPublicatie\tLocatie"};

bool Contains(const HKHDataSets& sets, const HKHDataSet& set) {
  return std::ranges::any_of(sets, [&](const HKHDataSet& other) {
    return other.kind == set.kind && other.name == set.name && other.directory == set.directory;
  });
}

}  // namespace

KXStatus GlueReportFields(COMApiInfo& info) {
  info = {.id = 1, .name = "Housekeeping API"};
  for (const HKGManagementFunction& function : kFunctions) {
    info.fields.push_back({.row = function.row,
                           .name = function.name,
                           .attribute = function.attribute,
                           .type = ACCValue::kText,
                           .smallest = UINT32_MAX,
                           .standard = UINT32_MAX,
                           .unit = kColumns.In(KXCurrentLanguage())});
  }
  return 0;
}

KXStatus HKGReport(COMQuery& query) {
  const HKGManagementFunction* function = FindFunction(query.row);
  if (function == nullptr) return 0;
  const auto environment = HKSAcquireDataEnvironment();
  if (environment == nullptr) return KXReportError(kNoConfiguration, "No server INI file");
  HKHDataSets listed;
  if (function->key != nullptr) {
    KXIni configuration;
    RETURN_IF_ERROR(HKSReadServerConfig(configuration));
    RETURN_IF_ERROR(HKSLoadInstalledData(configuration, function->key, true, listed));
  }
  const HKHDataSets& in_use = environment->sets;
  const HKHDataSets& reported = function->key != nullptr ? listed : in_use;
  query.mark = reported.empty() ? 0 : 1;
  for (const HKHDataSet& set : reported) {
    if (set.kind != HKHDataSet::kBase) continue;
    if (function->key != nullptr && Contains(in_use, set)) continue;
    query.values.push_back(
        ACCValue::Text(set.description + "\t" + set.date_text + "\t" + set.directory,
                       EntryId(set.file, set.directory), 0, function->attribute));
  }
  return 0;
}

KXStatus HKGAct(COMChange& change) {
  const HKGManagementFunction* function = FindFunction(change.row);
  return function != nullptr && !change.with_answer ? function->act(change) : 0;
}
