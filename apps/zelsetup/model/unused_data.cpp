#include "apps/zelsetup/model/unused_data.h"

#include <algorithm>
#include <set>

#include "kernel/error.h"
#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

// Full names; no folder is the current one.
std::vector<std::string> FilesLike(const std::string& folder, const std::string& pattern) {
  const std::string place = folder.empty() ? kernel::CurrentDirectory() : folder;
  std::vector<std::string> files;
  if (kernel::ListDirectory(kernel::JoinPath(place, pattern).c_str(), kListFiles, &files) != 0) {
    return {};
  }
  for (std::string& file : files) file = kernel::JoinPath(place, file);
  return files;
}

// A code may be written with an extension.
std::string FileStem(const std::string& code) {
  const size_t dot = code.rfind('.');
  return dot == 0 ? code : code.substr(0, dot);
}

class NeededFiles {
 public:
  NeededFiles(KXIni& configuration, const HKHDataSets& loaded) {
    // The lines count too, and not only the records: a set may have failed to load just now, or
    // wait to be put in use.
    for (const char* key : {kernel::kInstalledDataKey, kernel::kNewInstalledDataKey}) {
      for (const std::string& line : kernel::IniLines(configuration, KXDefaultSection(), key)) {
        const auto entry = kernel::InstalledDataLine::Parse(line);
        if (!entry) continue;
        const std::string stem = FileStem(entry->code);
        if (!Add(entry->folder, stem + "*")) missing_sets_.insert(kernel::Upper(stem));
      }
    }
    for (const HKHDataSet& set : loaded) {
      if (!set.file.empty()) Add(set.directory, FileStem(set.file) + ".*");
    }
  }

  bool Has(const std::string& file) const {
    const auto identity = FileIdentity::Of(file);
    return identity && files_.contains(*identity);
  }

  // A set in use whose files cannot be seen from here. Its folder may be relative to another
  // program's, or on a drive that only that program has, and so be any of the old ones.
  bool IsMissing(const std::string& stem) const {
    return missing_sets_.contains(kernel::Upper(stem));
  }

 private:
  // Whether there are any.
  bool Add(const std::string& folder, const std::string& pattern) {
    const std::vector<std::string> files = FilesLike(folder, pattern);
    for (const std::string& file : files) {
      if (const auto identity = FileIdentity::Of(file)) files_.insert(*identity);
    }
    return !files.empty();
  }

  std::set<FileIdentity> files_;
  std::set<std::string> missing_sets_;
};

// A code that could reach beyond the files of one set in one folder.
bool IsUnsafeCode(const std::string& code) {
  return code.empty() || code.starts_with('.') || code.find("..") != std::string::npos ||
         code.find_first_of("/\\:*?") != std::string::npos;
}

// Address books are people's own work, which no new release brings back.
bool IsAddressBook(const std::string& file) { return kernel::Lower(file).ends_with(".abk"); }

KXStatus OpenAlone(const std::string& file) {
  KXFileHandle handle;
  const KXStatus status = KXFileOpen(nullptr, nullptr, file.c_str(), nullptr, kFileUpdate, &handle);
  KXFileClose(handle);
  return status;
}

std::optional<UnusedData> UnusedDataOf(const std::string& line, const NeededFiles& needed) {
  const auto entry = kernel::InstalledDataLine::Parse(line);
  if (!entry || entry->folder.empty() || IsUnsafeCode(entry->code)) return std::nullopt;

  const std::string stem = FileStem(entry->code);
  const std::string description = kernel::JoinPath(entry->folder, stem + ".dts");
  const bool is_needed = needed.Has(description) || needed.IsMissing(stem);
  if (is_needed || OpenAlone(description) != 0) return std::nullopt;

  const std::string pattern = stem + "*.*";
  std::vector<std::string> files = FilesLike(entry->folder, pattern);
  std::erase_if(files,
                [&](const std::string& file) { return needed.Has(file) || IsAddressBook(file); });
  // A program that still reads one of the files needs the others too.
  const auto is_open = [](const std::string& file) { return OpenAlone(file) == kFileInUse; };
  if (std::ranges::any_of(files, is_open)) return std::nullopt;
  return UnusedData{line, entry->folder, kernel::JoinPath(entry->folder, pattern), files};
}

}  // namespace

std::vector<UnusedData> FindUnusedData(KXIni configuration, const HKHDataSets& loaded) {
  KXIniSetKeyPrefix(configuration, nullptr);
  const std::vector<std::string> lines = DataKeys::Read(configuration).all;
  if (lines.empty()) return {};

  const KXErrorSuppression quiet;
  const NeededFiles needed(configuration, loaded);
  std::vector<UnusedData> unused;
  for (const std::string& line : lines) {
    if (auto data = UnusedDataOf(line, needed)) unused.push_back(std::move(*data));
  }
  return unused;
}

KXStatus DeleteUnusedData(const std::vector<UnusedData>& agreed, KXIni configuration,
                          const HKHDataSets& loaded) {
  DataKeys keys = DataKeys::Read(configuration);
  for (const UnusedData& data : FindUnusedData(configuration, loaded)) {
    const auto shown = std::ranges::find(agreed, data.entry, &UnusedData::entry);
    if (shown == agreed.end()) continue;

    const KXErrorSuppression quiet;
    bool is_deleted = true;
    for (const std::string& file : data.files) {
      const bool was_shown = std::ranges::count(shown->files, file) != 0;
      if (was_shown && KXFileDelete(file.c_str()) != 0) is_deleted = false;
    }
    (void)KXDirRemove(data.folder.c_str());
    if (is_deleted) keys.Forget(data.entry);
  }
  return keys.Write(configuration);
}

}  // namespace zelsetup
