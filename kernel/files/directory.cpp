/*
 * Checks, makes, removes and lists directories, and takes paths apart. Names arrive in the
 * program's own notation, with drives and either separator, and go through KXFileMakeName and
 * KXHostPath before the file system sees them. KXPathShorten works on the text alone, while
 * KXPathSplit also asks the file system unless the program was started without such checks.
 */
#include "kernel/files/directory.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/files/host_directory.h"
#include "kernel/files/path.h"
#include "kernel/lasting.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

using kernel::OrEmpty;

namespace {

namespace fs = std::filesystem;

// Directories are named like files: "!" and "$" lead to the home and the data directory.
KXStatus HostDirectory(const char* directory, std::string* host_path) {
  std::string full;
  KXStatus status = KXFileMakeName(&full, nullptr, directory, nullptr);
  return status == 0 ? KXHostPath(full.c_str(), host_path) : status;
}

// Takes a path of the host. A failed look counts as no directory instead of throwing.
bool IsDirectory(const std::string& host_path) {
  std::error_code error;
  return fs::is_directory(host_path, error);
}

// Takes a name in the program's notation, so the argument's type picks the overload: passing
// c_str() of a host path would translate it a second time.
bool IsDirectory(const char* directory) {
  std::string host_path;
  return HostDirectory(directory, &host_path) == 0 && IsDirectory(host_path);
}

// "C:\", "\" or nothing.
size_t RootLength(std::string_view path) {
  // "C:\data" gives 3, "C:data" 2, "\data" 1 and "data" 0.
  size_t drive = kernel::HasDriveLetter(path) ? 2 : 0;
  return drive < path.size() && kernel::IsSeparator(path[drive]) ? drive + 1 : drive;
}

// "R:\data\" loses its end, but "R:\" keeps it, since the root is never cut.
std::string WithoutLastSeparator(std::string_view directory) {
  while (directory.size() > RootLength(directory) && kernel::IsSeparator(directory.back())) {
    directory.remove_suffix(1);
  }
  return std::string(directory);
}

}  // namespace

KXStatus KXDirCheck(const char* directory, bool create) {
  std::string host_path;
  KXStatus status = HostDirectory(directory, &host_path);
  if (status != 0 || IsDirectory(host_path)) return status;
  if (!create) return kDirectoryNotFound;
  std::error_code error;
  fs::create_directories(host_path, error);
  return error ? KXReportError(kCannotCreate, directory) : 0;
}

KXStatus KXDirRemove(const char* directory) {
  std::string host_path;
  KXStatus status = HostDirectory(directory, &host_path);
  // rmdir takes only empty directories; one with something in it ends as kDirectoryUnreadable.
  if (status != 0 || rmdir(host_path.c_str()) == 0) return status;
  return errno == ENOENT || errno == ENOTDIR ? kDirectoryNotFound : kDirectoryUnreadable;
}

int KXDriveType(const char* name) {
  auto drive = kernel::FindDrive(OrEmpty(name));
  return drive ? drive->type : 0;
}

KXStatus KXPathSplit(const char* full_name, std::string* directory, std::string* name,
                     std::string* extension) {
  const std::string_view path = OrEmpty(full_name);
  if (kernel::HasDriveLetter(path) && !kernel::FindDrive(path)) return kInvalidDrive;
  const bool checked = !(KXStartFlags() & kStartNoFileChecks);
  size_t start = static_cast<size_t>(KXFileNamePart(path.data()) - path.data());
  // Makes the whole path the directory, so "data.old" is not split at its dot when it is a folder.
  if (checked && !path.empty() && IsDirectory(full_name)) start = path.size();

  std::string before = WithoutLastSeparator(path.substr(0, start));
  // Without a directory part, as in "*.ini", there is nothing to check.
  if (checked && !before.empty() && !IsDirectory(before.c_str())) return kDirectoryNotFound;
  std::string_view last = path.substr(start);
  // Without a place of its own the extension stays with the name, as does the dot of hidden files.
  size_t dot = extension != nullptr ? last.rfind('.') : 0;
  if (dot == 0) dot = std::string_view::npos;
  // The parts are copied before an output is set, so a failure above leaves the outputs alone and
  // `full_name` may point into one of them.
  std::string type(dot != std::string_view::npos ? last.substr(dot + 1) : "");
  std::string body(last.substr(0, dot));
  *directory = std::move(before);
  if (name != nullptr) *name = std::move(body);
  if (extension != nullptr) *extension = std::move(type);
  return 0;
}

void KXPathShorten(const char* path, char* out, size_t width) {
  const std::string_view text = OrEmpty(path);
  const std::string root(text.substr(0, RootLength(text)));
  std::string shortened(text);
  size_t rest = root.size();
  // Each round drops one more part after the root. For "C:\data\address sets\gbr", 24 characters,
  // and a width of 12, `rest` goes from 3 to 7, which gives 23 characters, then to 20, which gives
  // "C:\...\gbr" with 10. With no separator left the last part is cut to the width, which ends the
  // loop.
  while (shortened.size() > width) {
    rest = text.find_first_of("/\\", rest + 1);
    if (rest == std::string_view::npos) {
      shortened = std::string(KXFileNamePart(text.data())).substr(0, width);
    } else {
      shortened = (root + "...").append(text.substr(rest));
    }
  }
  kernel::CopyText(out, shortened, width + 1);
}

namespace kernel {

KXStatus ListDirectory(const char* pattern, uint32_t kinds, std::vector<std::string>* names) {
  names->clear();
  std::string full, host_path;
  RETURN_IF_ERROR(KXFileMakeName(&full, nullptr, pattern, nullptr));
  // The last part is the pattern; what stays in `full` is the folder.
  const std::string wanted = KXFileNamePart(full.c_str());
  full.resize(full.size() - wanted.size());
  RETURN_IF_ERROR(KXHostPath(full.c_str(), &host_path));
  if (!IsDirectory(host_path)) return kDirectoryNotFound;

  std::vector<std::string> spellings;
  const bool is_complete = ReadHostDirectory(host_path, &spellings);
  for (const std::string& spelling : spellings) {
    std::string name = DocumentPath(spelling);
    const bool shown = name[0] != '.' || kinds & kListHidden;
    // "*.*" also takes names without a dot, which a plain match would miss.
    if (!shown || (wanted != "*.*" && !KXStrMatch(wanted.c_str(), name.c_str()))) continue;
    // Needs the host's spelling, not the translated name. Whatever is no directory counts as a
    // file, and kListHidden alone lists nothing.
    const uint32_t kind = IsDirectory(host_path + "/" + spelling) ? kListDirectories : kListFiles;
    if (kinds & kind) names->push_back(std::move(name));
  }
  // Names that differ only in case are ordered by their bytes, so the result does not depend on
  // the order of reading.
  std::sort(names->begin(), names->end(), [](const std::string& a, const std::string& b) {
    int order = CompareNoCase(a, b);
    return order != 0 ? order < 0 : a < b;
  });
  // What could be read is in `names` even when the status is an error.
  return is_complete ? 0 : kDirectoryUnreadable;
}

}  // namespace kernel
