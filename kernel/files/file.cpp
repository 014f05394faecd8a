// Opens, deletes and replaces files. Their names are made in file_name.cpp; what goes through an
// open one is in file_io.cpp.
#include "kernel/files/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <map>
#include <mutex>

#include "kernel/error.h"
#include "kernel/files/current_folder.h"
#include "kernel/files/host_directory.h"
#include "kernel/files/path.h"
#include "kernel/files/share_mode.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/memory.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

using kernel::File;
using kernel::OrEmpty;

// Opening.

namespace {

KXStatus OpenFailure(int error, const std::string& host_path, bool creating) {
  switch (error) {
    case ENOENT:
    case ENOTDIR:
      return creating ? kDirectoryNotFound : kFileNotFound;
    case EISDIR:
    case ENXIO:  // a socket
    case ELOOP:  // a link to itself
      return kFileNotFound;
    case ENAMETOOLONG:
      return kInvalidFileName;
    case EMFILE:
    case ENFILE:
      return kTooManyFiles;
    case ENOSPC:
    case EDQUOT:
      return kWriteFailed;
    case EBUSY:
    case ETXTBSY:
    case EACCES:
    case EPERM:
    case EROFS:
      return creating && access(host_path.c_str(), F_OK) != 0 ? kCannotCreate : kFileInUse;
    default:
      return creating ? kCannotCreate : kReadFailed;
  }
}

// Whether it can be read as a file. A pipe or a device may never answer, so only the null device
// counts, which is always empty.
bool HasContent(const struct stat& info) {
  const dev_t null_device = makedev(1, 3);
  return S_ISREG(info.st_mode) || (S_ISCHR(info.st_mode) && info.st_rdev == null_device);
}

KXStatus OpenHostFile(const std::string& host_path, uint32_t flags, bool append, File* file) {
  const bool creating = (flags & (kFileCreate | kFileWrite)) != 0;
  const bool writing = creating || (flags & kFileUpdate) != 0;
  if (KXStressFailure(gtStressFileOpen)) return writing ? kCannotCreate : kFileNotFound;
  if (creating && kernel::IsPlantedLink(host_path)) return kFileInUse;

  unsigned marks = writing ? kernel::kWrites : kernel::kReads;
  if (!(flags & kFileShareAll)) {
    marks |= kernel::kKeepsWritersOut;
    if (writing && !(flags & kFileShareRead)) marks |= kernel::kKeepsReadersOut;
  }
  // Emptied only once no other open stands against it.
  int how = (writing ? O_RDWR : O_RDONLY) | (creating ? O_CREAT : 0) | (append ? O_APPEND : 0);
  File opened(kernel::OpenShared(host_path, how, marks, flags & kFileOwnerOnly ? 0600 : 0666));
  if (!opened) return OpenFailure(errno, host_path, creating);

  struct stat info = {};
  fstat(opened.Get(), &info);
  if (S_ISDIR(info.st_mode) || (!creating && !HasContent(info))) return kFileNotFound;
  if (append) {
    lseek(opened.Get(), 0, SEEK_END);
  } else if (creating && info.st_size > 0 && ftruncate(opened.Get(), 0) != 0) {
    return kCannotCreate;
  }
  if (flags & kFileSequential) posix_fadvise(opened.Get(), 0, 0, POSIX_FADV_SEQUENTIAL);
  *file = std::move(opened);
  return 0;
}

struct DataVersion {
  std::mutex lock;
  std::string date, text;  // what the first data file opened with kFileCheckDate said
  std::map<std::string, KXDate> sets;
};
DataVersion& Version() { return kernel::OfProcess<DataVersion>(); }

// -1017 unless the date is that of every data file before.
KXStatus CheckDataDate(const std::string& date) {
  DataVersion& version = Version();
  std::lock_guard guard(version.lock);
  if (date.empty()) return kDataDateWrong;
  if (!version.date.empty()) return kernel::EqualNoCase(date, version.date) ? 0 : kDataDateWrong;

  const char* rest = date.c_str();
  int32_t numbers[3];  // day, month, year
  for (int32_t& number : numbers) number = KXStrToLongSep(rest, &rest);
  char day[60];
  KXDateFormatStd(day, 3, static_cast<uint16_t>(numbers[0]), static_cast<uint16_t>(numbers[1]),
                  static_cast<uint16_t>(numbers[2]));
  version.text = day;
  if (*rest != 0) version.text.append(" (").append(rest).append(")");
  version.date = date;
  return 0;
}

KXStatus ReadDataSettings(const File& file, const std::string& full_name, uint32_t flags,
                          KXDataFileInfo* info) {
  KXIni settings;
  KXStatus status = KXFileLoadIni(file.Get(), settings);
  if (status != 0) return status;
  std::string date = kernel::IniValue(settings, KXDefaultSection(), "Date");
  if (flags & kFileCheckDate) status = CheckDataDate(date);
  if (status != 0) return status;
  if (info != nullptr) {
    KXDateFromNumbers(&info->date, date.c_str());
    info->date_text = date;
    info->full_name = full_name;
  }
  if (flags & kFileLoadSettings) kernel::KernelIniPush(settings, full_name);
  return 0;
}

}  // namespace

KXStatus KXFileOpen(std::string* full_name, const char* directory, const char* name,
                    const char* extension, uint32_t flags, KXFileHandle* handle,
                    KXDataFileInfo* info) {
  *handle = -1;
  return kernel::AtDoor([&] {
    const bool append = (flags & kFileWrite) != 0 && *OrEmpty(name) == '+';
    if (append) ++name;
    std::string full = OrEmpty(name), host_path;
    File file;
    KXStatus status = KXFileMakeName(&full, directory, name, extension);
    if (status == 0) status = KXHostPath(full.c_str(), &host_path);
    if (status == 0) status = OpenHostFile(host_path, flags, append, &file);
    if (status == 0 && (info != nullptr || flags & (kFileCheckDate | kFileLoadSettings))) {
      status = ReadDataSettings(file, full, flags, info);
    }
    if (status != 0 && status != kFileNotFound) KXReportError(status, full.c_str());
    if (full_name != nullptr) *full_name = std::move(full);
    if (status == 0) *handle = file.Release();
    return status;
  });
}

void KXFileClose(KXFileHandle handle) {
  if (handle != -1) kernel::CloseShared(handle);
}

bool KXFileExists(std::string* full_name, const char* directory, const char* name,
                  const char* extension) {
  std::string full, host_path;
  if (KXFileMakeName(&full, directory, name, extension) != 0) return false;
  const bool known = KXHostPath(full.c_str(), &host_path) == 0;
  if (full_name != nullptr) *full_name = std::move(full);
  struct stat info;
  return known && stat(host_path.c_str(), &info) == 0 && HasContent(info) &&
         access(host_path.c_str(), R_OK) == 0;
}

bool KXFileExists(const char* directory, const char* name, const char* extension) {
  return KXFileExists(nullptr, directory, name, extension);
}

KXStatus KXFileDelete(const char* name) {
  std::string full = OrEmpty(name), host_path;
  KXStatus status = KXFileMakeName(&full, nullptr, name, nullptr);
  if (status == 0) status = KXHostPath(full.c_str(), &host_path);
  if (status == 0 && kernel::IsDeviceName(full)) status = kFileInUse;  // the null device stays
  if (status == 0) {
    File held(kernel::OpenShared(host_path, O_RDWR, kernel::kReplaces));
    if (!held || unlink(host_path.c_str()) != 0) status = OpenFailure(errno, host_path, false);
  }
  return status == 0 || status == kFileNotFound ? status : KXReportError(status, full.c_str());
}

const char* KXDataVersionText() {
  struct Copy {
    std::string text;
  };
  std::string& text = kernel::OfThread<Copy>().text;
  DataVersion& version = Version();
  std::lock_guard guard(version.lock);
  text = version.text;
  for (const auto& [set, date] : version.sets) {
    char day[60];
    KXDateFormatStd(day, 3, date.day, date.month, date.year);
    text.append(text.empty() ? "" : ", ").append(set).append(" ").append(day);
  }
  return text.c_str();
}

void KXDataVersionReset() {
  DataVersion& version = Version();
  std::lock_guard guard(version.lock);
  version.date.clear();
  version.text.clear();
  version.sets.clear();
}

void kernel::NoteOpenedData(const std::string& set, const KXDate& date) {
  DataVersion& version = Version();
  std::lock_guard guard(version.lock);
  version.sets[set] = date;
}

// Replacing.

namespace {

// The file that a name leads to, whether or not it is there. A link stays a link, also one to a
// folder that is not mounted now.
std::string FollowLinks(std::string host_path) {
  constexpr int kMostLinks = 40;  // as many as the system follows
  std::error_code is_no_link;
  for (int i = 0; i < kMostLinks; ++i) {
    const std::filesystem::path target = std::filesystem::read_symlink(host_path, is_no_link);
    if (is_no_link) break;
    host_path = std::filesystem::path(host_path).parent_path() / target;
  }
  return host_path;
}

// What the names of the files that WriteBeside makes begin with: the name of the file to replace,
// cut at a whole character where no room would be left for the rest.
std::string StartOfNameBeside(std::string name) {
  constexpr size_t kRoom = sizeof ".2147483647-4294967295.tmp";
  size_t length = std::min(name.size(), NAME_MAX - kRoom);
  while (length < name.size() && (name[length] & 0xC0) == 0x80) --length;
  return name.substr(0, length) + ".";
}

// Lets the same people read and write the new file as the old one.
KXStatus TakeOverRights(const std::string& old_path, const struct stat& old, int file) {
  // Only the system's administrator can give a file away. All others own the new one themselves,
  // and leave it to the old one's group.
  const bool is_given = fchown(file, old.st_uid, old.st_gid) == 0;
  if (!is_given && fchown(file, -1, old.st_gid) != 0) errno = 0;

  constexpr char kAccessList[] = "system.posix_acl_access";
  std::array<char, 4096> list;
  const ssize_t size = getxattr(old_path.c_str(), kAccessList, list.data(), list.size());
  if (size > 0 && fsetxattr(file, kAccessList, list.data(), size, 0) != 0) return kCannotCreate;
  // The folder may have given the new file a list that the old one does not have.
  if (size == -1 && errno == ENODATA) fremovexattr(file, kAccessList);
  return fchmod(file, old.st_mode & 07777) == 0 ? 0 : kCannotCreate;
}

// How many files this program has written beside others.
std::atomic<unsigned> count_beside = 0;

std::string EndOfNameBeside(int writer, unsigned number) {
  return kernel::Format("%d-%u.tmp", writer, number);
}

// Writes a new file beside the old one.
KXStatus WriteBeside(const std::string& host_path, std::string_view content, std::string* beside) {
  if (KXStressFailure(gtStressFileOpen)) return kCannotCreate;
  struct stat old = {};
  const bool exists = stat(host_path.c_str(), &old) == 0;
  if (exists && !S_ISREG(old.st_mode)) return kCannotCreate;
  const std::filesystem::path replaced = host_path;
  const std::string start =
      replaced.parent_path() / StartOfNameBeside(replaced.filename().string());
  int opened;
  do {
    *beside = start + EndOfNameBeside(getpid(), ++count_beside);
    opened = open(beside->c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, exists ? 0600 : 0666);
  } while (opened == -1 && errno == EEXIST);
  File file(opened);
  if (!file) return OpenFailure(errno, *beside, true);
  if (exists) RETURN_IF_ERROR(TakeOverRights(host_path, old, opened));
  RETURN_IF_ERROR(KXFileWrite(opened, content.data(), content.size()));
  return fsync(opened) == 0 ? 0 : kWriteFailed;
}

void SyncDirectory(const std::string& directory) {
  int opened = open(directory.c_str(), O_RDONLY | O_CLOEXEC);
  if (opened == -1) return;
  fsync(opened);
  close(opened);
}

std::string FolderOf(const std::filesystem::path& file) {
  return file.has_parent_path() ? file.parent_path() : ".";
}

// Whether the program that wrote the file is gone. In a container each has the number of the one
// before it, which may have come further than this one.
bool IsLeftBehind(int writer, unsigned number) {
  return writer == getpid() ? number > count_beside : kill(writer, 0) != 0 && errno == ESRCH;
}

// Removes what WriteBeside has left of programs that were killed before they were done.
void RemoveLeftoversOf(const std::filesystem::path& replaced) {
  const std::string directory = FolderOf(replaced), start = StartOfNameBeside(replaced.filename());
  std::vector<std::string> names;
  kernel::ReadHostDirectory(directory, &names);
  for (const std::string& name : names) {
    if (!name.starts_with(start)) continue;
    int writer = 0;
    unsigned number = 0;
    std::sscanf(name.c_str() + start.size(), "%9d-%10u", &writer, &number);
    const bool is_beside = writer > 0 && name == start + EndOfNameBeside(writer, number);
    if (is_beside && IsLeftBehind(writer, number)) unlink((directory + "/" + name).c_str());
  }
}

// The caller's own open file, and how it was opened.
struct OpenFile {
  File* file;
  uint32_t flags;
};

// Gives the new file the name of the old one while nobody writes that. A caller who has the old one
// open to write it keeps the others out already, and goes on doing so with the new one.
KXStatus PutInPlace(const std::string& beside, const std::string& host_path, const OpenFile* own) {
  File held;
  if (own != nullptr) {
    RETURN_IF_ERROR(OpenHostFile(beside, own->flags, false, &held));
  } else {
    held = File(kernel::OpenShared(host_path, O_RDWR, kernel::kReplaces));
    if (!held && errno != ENOENT) return OpenFailure(errno, host_path, true);
  }
  if (rename(beside.c_str(), host_path.c_str()) != 0) return kCannotCreate;
  if (own != nullptr) *own->file = std::move(held);
  return 0;
}

KXStatus ReplaceHostFile(const std::string& name, std::string_view content, const OpenFile* own) {
  // Nothing is allocated after the rename: a file that was replaced is never reported as failed.
  const std::string host_path = FollowLinks(name);
  const std::string directory = FolderOf(host_path);
  RemoveLeftoversOf(host_path);
  std::string beside;
  KXStatus status = WriteBeside(host_path, content, &beside);
  if (status == 0) status = PutInPlace(beside, host_path, own);
  if (status == 0) {
    SyncDirectory(directory);
  } else {
    unlink(beside.c_str());
  }
  return status;
}

KXStatus ReplaceNamedFile(const std::string& full_name, std::string_view content,
                          const OpenFile* own) {
  std::string host_path;
  KXStatus status = KXHostPath(full_name.c_str(), &host_path);
  if (status == 0 && kernel::IsPlantedLink(host_path)) status = kFileInUse;
  if (status == 0) status = ReplaceHostFile(host_path, content, own);
  return status == 0 ? 0 : KXReportError(status, full_name.c_str());
}

}  // namespace

namespace kernel {

KXStatus ReplaceFile(const std::string& full_name, std::string_view content) {
  return ReplaceNamedFile(full_name, content, nullptr);
}

KXStatus ReplaceOpenFile(const std::string& full_name, std::string_view content, uint32_t flags,
                         File* file) {
  const OpenFile own{file, flags};
  return ReplaceNamedFile(full_name, content, &own);
}

void RemoveLeftovers(const std::string& full_name) {
  std::string host_path;
  if (KXHostPath(full_name.c_str(), &host_path) == 0) RemoveLeftoversOf(FollowLinks(host_path));
}

}  // namespace kernel
