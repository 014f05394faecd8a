// Opens, deletes and replaces files. Their names are made in file_name.cpp; what goes through an
// open one is in file_io.cpp.
#include "kernel/files/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <mutex>

#include "kernel/error.h"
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
      return kFileNotFound;
    case ENAMETOOLONG:
      return kInvalidFileName;
    case EMFILE:
    case ENFILE:
      return kTooManyFiles;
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

KXStatus OpenHostFile(const std::string& host_path, uint32_t flags, bool append, File* file) {
  const bool creating = (flags & (kFileCreate | kFileWrite)) != 0;
  const bool writing = creating || (flags & kFileUpdate) != 0;
  if (KXStressFailure(gtStressFileOpen)) return writing ? kCannotCreate : kFileNotFound;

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
  if (S_ISDIR(info.st_mode)) return kFileNotFound;
  if (append) {
    lseek(opened.Get(), 0, SEEK_END);
  } else if (creating && info.st_size > 0 && ftruncate(opened.Get(), 0) != 0) {
    return kCannotCreate;
  }
  if (flags & kFileSequential) posix_fadvise(opened.Get(), 0, 0, POSIX_FADV_SEQUENTIAL);
  *file = std::move(opened);
  return 0;
}

// What the first data file opened with kFileCheckDate said of its release.
struct DataVersion {
  std::mutex lock;
  std::string date, text;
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
  return known && stat(host_path.c_str(), &info) == 0 && !S_ISDIR(info.st_mode) &&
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
  return text.c_str();
}

void KXDataVersionReset() {
  DataVersion& version = Version();
  std::lock_guard guard(version.lock);
  version.date.clear();
  version.text.clear();
}

// Replacing.

namespace {

// Writes a new file beside the old one, for the same people to read.
KXStatus WriteBeside(const std::string& host_path, std::string_view content, std::string* beside) {
  if (KXStressFailure(gtStressFileOpen)) return kCannotCreate;
  static std::atomic<unsigned> count{0};
  struct stat old = {};
  const bool exists = stat(host_path.c_str(), &old) == 0;
  if (exists && !S_ISREG(old.st_mode)) return kCannotCreate;
  int opened;
  do {
    *beside = host_path + kernel::Format(".%d-%u.tmp", getpid(), ++count);
    opened = open(beside->c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, exists ? 0600 : 0666);
  } while (opened == -1 && errno == EEXIST);
  File file(opened);
  if (!file) return OpenFailure(errno, *beside, true);
  // Only the system's administrator can give a file away; all others keep the new one themselves.
  if (exists && fchown(opened, old.st_uid, old.st_gid) != 0) errno = 0;
  if (exists && fchmod(opened, old.st_mode & 07777) != 0) return kCannotCreate;
  KXStatus status = KXFileWrite(opened, content.data(), content.size());
  return status == 0 && fsync(opened) != 0 ? kWriteFailed : status;
}

void SyncDirectory(const std::string& directory) {
  int opened = open(directory.c_str(), O_RDONLY | O_CLOEXEC);
  if (opened == -1) return;
  fsync(opened);
  close(opened);
}

// Removes what WriteBeside has left of programs that were killed before they were done.
void RemoveLeftovers(const std::string& directory, const std::string& replaced) {
  const std::string start = replaced + ".";
  std::vector<std::string> names;
  kernel::ReadHostDirectory(directory, &names);
  for (const std::string& name : names) {
    if (!name.starts_with(start)) continue;
    int writer = 0, end = 0;
    std::sscanf(name.c_str() + start.size(), "%9d-%*9u.tmp%n", &writer, &end);
    const bool is_leftover = end != 0 && start.size() + end == name.size() && writer > 0;
    if (is_leftover && kill(writer, 0) != 0 && errno == ESRCH)
      unlink((directory + "/" + name).c_str());
  }
}

KXStatus ReplaceHostFile(std::string host_path, std::string_view content) {
  std::error_code missing;
  std::filesystem::path target = std::filesystem::canonical(host_path, missing);
  if (!missing) host_path = target.string();  // a link stays a link
  // Nothing is allocated after the rename: a file that was replaced is never reported as failed.
  const std::filesystem::path replaced = host_path;
  const std::string directory = replaced.has_parent_path() ? replaced.parent_path() : ".";
  RemoveLeftovers(directory, replaced.filename());
  std::string beside;
  KXStatus status = WriteBeside(host_path, content, &beside);
  if (status == 0) {
    File held(kernel::OpenShared(host_path, O_RDWR, kernel::kReplaces));
    if (!held && errno != ENOENT) {
      status = OpenFailure(errno, host_path, true);
    } else if (rename(beside.c_str(), host_path.c_str()) != 0) {
      status = kCannotCreate;
    }
  }
  if (status == 0) {
    SyncDirectory(directory);
  } else {
    unlink(beside.c_str());
  }
  return status;
}

}  // namespace

namespace kernel {

KXStatus ReplaceFile(const std::string& full_name, std::string_view content) {
  std::string host_path;
  KXStatus status = KXHostPath(full_name.c_str(), &host_path);
  if (status == 0) status = ReplaceHostFile(host_path, content);
  return status == 0 ? 0 : KXReportError(status, full_name.c_str());
}

}  // namespace kernel
