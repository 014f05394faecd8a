/*
 * Builds full names from program names, opens files under sharing marks, reads and writes through
 * bare handles, and replaces whole files by renaming a finished copy. KXFileMakeName makes the
 * full name, KXHostPath turns it into the path that the system calls take, and OpenHostFile or
 * ReplaceHostFile work on that path. Reports with the full name come from opening, deleting and
 * replacing, while reading and writing just return codes. The date and text of the first checked
 * data file are kept for the process behind a lock until KXDataVersionReset clears them.
 */
#include "kernel/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <mutex>

#include "kernel/error.h"
#include "kernel/ini.h"
#include "kernel/lasting.h"
#include "kernel/memory.h"
#include "kernel/path.h"
#include "kernel/share_mode.h"
#include "kernel/start.h"
#include "kernel/text.h"

using kernel::File;
using kernel::OrEmpty;

// Names.

namespace {

constexpr size_t kLongestName = 4095;  // of this system's paths

// Without a leading '!' the extension is a default: "list" with "txt" becomes "list.txt", while
// "list.dat" stays. A name ending in a dot asks for none, so "list." becomes "list". With "!txt",
// "list.dat" becomes "list.txt", and "!" alone strips the extension.
void SetExtension(std::string_view extension, std::string* name) {
  const bool replace = extension.starts_with('!');
  if (replace) extension.remove_prefix(1);
  if (extension.starts_with('.')) extension.remove_prefix(1);
  if (replace && kernel::EqualNoCase(extension, "DLL")) extension = "so";

  const size_t start = static_cast<size_t>(KXFileNamePart(name->c_str()) - name->c_str());
  const size_t dot = name->rfind('.');
  const bool has_one = dot != std::string::npos && dot > start && name->substr(start) != "..";
  if (has_one && (replace || dot + 1 == name->size())) name->resize(dot);
  if (!extension.empty() && (replace || !has_one)) name->append(".").append(extension);
}

}  // namespace

KXStatus KXFileMakeName(std::string* out, const char* directory, const char* name,
                        const char* extension) {
  std::string_view rest = OrEmpty(name);
  if (rest.empty()) return kInvalidFileName;
  if (kernel::IsDeviceName(rest)) {
    *out = std::string(rest);
    return 0;
  }
  std::string full;
  if (rest[0] == '!' || rest[0] == '$') {
    full = OrEmpty(rest[0] == '!' ? KXHomeDir() : KXDataDir());
    do {
      rest.remove_prefix(1);
    } while (!rest.empty() && kernel::IsSeparator(rest[0]));
  } else if (!kernel::IsAbsolutePath(rest)) {
    // The directory may itself be relative or start with '!' or '$'. It is resolved by a second
    // call without a directory, so the recursion goes one level deep.
    if (*OrEmpty(directory) == 0) {
      full = kernel::CurrentDirectory();
    } else if (KXStatus status = KXFileMakeName(&full, nullptr, directory, nullptr); status != 0) {
      return status;
    }
  }
  if (!rest.empty()) full = kernel::JoinPath(full, rest);
  if (extension != nullptr) SetExtension(extension, &full);
  if (kernel::HasDriveLetter(full) && !kernel::FindDrive(full)) return kInvalidDrive;
  if (full.size() > kLongestName) return kInvalidFileName;
  *out = std::move(full);
  return 0;
}

// Points into the given path, so the result lives no longer than that. In "C:list.txt" the part
// starts after the colon, at index 2; a path ending in a separator gives an empty part.
const char* KXFileNamePart(const char* path) {
  std::string_view text = OrEmpty(path);
  size_t before = text.find_last_of("/\\");
  if (before == std::string_view::npos) before = kernel::HasDriveLetter(text) ? 1 : before;
  return text.data() + (before + 1);  // npos + 1 is 0
}

// Opening.

namespace {

KXStatus OpenFailure(int error, const std::string& host_path, bool creating) {
  switch (error) {
    case ENOENT:
    case ENOTDIR:
      // While creating, ENOENT means a missing directory, since the file itself would have been
      // made.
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
      // These errors also come up when the directory refuses a new file; looking whether the file
      // exists tells that from an existing file that cannot be had.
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
  // Without a share flag an opener keeps writers out, and one that writes keeps readers out too.
  // kFileShareRead lifts the latter, kFileShareAll both.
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
  // Reading opens a directory without complaint, so it is caught here; opening one for writing
  // fails with EISDIR, which gives the same code.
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
  // Set last: a date that isn't empty marks the version as known, and an exception while the text
  // is built must not leave a date without it.
  version.date = date;
  return 0;
}

KXStatus ReadDataSettings(const File& file, const std::string& full_name, uint32_t flags,
                          KXDataFileInfo* info) {
  KXIni settings;
  KXStatus status = KXFileLoadIni(file.Get(), settings);
  if (status != 0) return status;
  std::string date = kernel::IniValue(settings, KXDefaultSection(), "Date");
  // The check comes before the caller's info and the kernel settings are touched, so a file of
  // another release changes neither.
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
    // A '+' before the name counts only with kFileWrite: "+run.log" then appends to run.log,
    // otherwise the plus is part of the name.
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
    // A missing file is returned without a report; the caller decides whether it matters.
    if (status != 0 && status != kFileNotFound) KXReportError(status, full.c_str());
    if (full_name != nullptr) *full_name = std::move(full);
    // Until here the File owns the descriptor, so a failed date check or settings read hands none
    // out.
    if (status == 0) *handle = file.Release();
    return status;
  });
}

void KXFileClose(KXFileHandle handle) {
  if (handle != -1) kernel::CloseShared(handle);
}

// Reports nothing. full_name is filled as soon as the name can be made, even when the file is
// missing, is a directory or cannot be read.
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
  if (status == 0) {
    // The replacing mark is taken first and held across the unlink; when it cannot be had, the
    // file stays.
    File held(kernel::OpenShared(host_path, O_RDWR, kernel::kReplaces));
    if (!held || unlink(host_path.c_str()) != 0) status = OpenFailure(errno, host_path, false);
  }
  return status == 0 || status == kFileNotFound ? status : KXReportError(status, full.c_str());
}

// Reading and writing.

namespace {

// As many bytes as there are: `read_some` gives what one system call does.
template <typename ReadSome>
size_t ReadBytes(void* buffer, size_t count, ReadSome read_some) {
  size_t done = 0;
  while (done < count) {
    ssize_t got = read_some(static_cast<char*>(buffer) + done, count - done, done);
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) break;
    done += static_cast<size_t>(got);
  }
  return done;
}

// pread leaves the handle's position alone, which KXFileReadLn relies on.
size_t ReadBytesAt(KXFileHandle handle, uint64_t position, void* buffer, size_t count) {
  return ReadBytes(buffer, count, [&](char* place, size_t size, size_t done) {
    return pread(handle, place, size, static_cast<off_t>(position + done));
  });
}

}  // namespace

size_t KXFileReadAvail(KXFileHandle handle, void* buffer, size_t count) {
  if (KXStressFailure(gtStressFileRead)) return 0;
  return ReadBytes(buffer, count,
                   [&](char* place, size_t size, size_t) { return read(handle, place, size); });
}

KXStatus KXFileRead(KXFileHandle handle, void* buffer, size_t count) {
  return KXFileReadAvail(handle, buffer, count) == count ? 0 : kReadFailed;
}

KXStatus KXFileReadAt(KXFileHandle handle, uint64_t position, void* buffer, size_t count) {
  if (KXStressFailure(gtStressFileRead)) return kReadFailed;
  return ReadBytesAt(handle, position, buffer, count) == count ? 0 : kReadFailed;
}

// Gives the next line without its end, cut to size - 1 characters, and moves the handle past the
// whole line. A line ends with \n, \r or the pair \r\n.
KXStatus KXFileReadLn(KXFileHandle handle, char* buffer, size_t size) {
  if (size > 0) *buffer = 0;
  if (KXStressFailure(gtStressFileRead)) return 1;
  const uint64_t start = KXFileTell(handle);
  uint64_t position = start;
  // Read in pieces without moving the handle, which then goes to the next line: nothing read ahead
  // has to be kept.
  std::array<char, 512> piece;
  for (size_t kept = 0;;) {
    const size_t got = ReadBytesAt(handle, position, piece.data(), piece.size());
    auto is_end = [](char c) { return c == '\n' || c == '\r'; };
    const char* end = std::find_if(piece.data(), piece.data() + got, is_end);
    const size_t length = static_cast<size_t>(end - piece.data());
    // Once the buffer is full nothing more is kept, but position runs on. With size 10 and a line
    // of 600 characters, the first piece keeps 9 and the second none, while position advances by
    // 512 and then by 88. The comparison also keeps the subtraction from wrapping when size is 0.
    const size_t fits = std::min(length, size > kept + 1 ? size - kept - 1 : 0);
    std::copy_n(piece.data(), fits, buffer + kept);
    kept += fits;
    position += length;
    if (length < got) {
      ++position;
      char next = 0;
      // A \r may be the last character of the piece, so the one after it is read separately.
      if (*end == '\r' && ReadBytesAt(handle, position, &next, 1) == 1 && next == '\n') ++position;
    }
    if (length < got || got < piece.size()) {
      if (size > 0) buffer[kept] = 0;
      // Even an empty line moves position past its end mark, so an unmoved position means that
      // nothing was left to read.
      return position > start ? (KXFileSeek(handle, position) == 0 ? 1 : kReadFailed) : kReadFailed;
    }
  }
}

KXStatus KXFileWrite(KXFileHandle handle, const void* buffer, size_t count) {
  if (KXStressFailure(gtStressFileWrite)) return kWriteFailed;
  for (const char* rest = static_cast<const char*>(buffer); count > 0;) {
    ssize_t written = write(handle, rest, count);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return kWriteFailed;
    rest += written;
    count -= static_cast<size_t>(written);
  }
  return 0;
}

KXStatus KXFilePrint(KXFileHandle handle, const char* text) {
  std::string lines = kernel::FileLines(OrEmpty(text));
  return lines.empty() ? 0 : KXFileWrite(handle, lines.data(), lines.size());
}

KXStatus KXFileSeek(KXFileHandle handle, uint64_t position) {
  return lseek(handle, static_cast<off_t>(position), SEEK_SET) >= 0 ? 0 : kReadFailed;
}

uint64_t KXFileSeekEnd(KXFileHandle handle) {
  // lseek gives -1 for handles without a position, such as pipes; that becomes 0 instead of a huge
  // unsigned number.
  return static_cast<uint64_t>(std::max<off_t>(lseek(handle, 0, SEEK_END), 0));
}

uint64_t KXFileTell(KXFileHandle handle) {
  return static_cast<uint64_t>(std::max<off_t>(lseek(handle, 0, SEEK_CUR), 0));
}

KXStatus KXFileTruncate(KXFileHandle handle) {
  return ftruncate(handle, static_cast<off_t>(KXFileTell(handle))) == 0 ? 0 : kWriteFailed;
}

KXStatus KXFileSet(KXFileHandle handle, char character, size_t count) {
  std::array<char, 256> block;
  block.fill(character);
  // 600 characters go out as 256, 256 and 88.
  for (KXStatus status = 0; count > 0; count -= std::min(count, block.size())) {
    status = KXFileWrite(handle, block.data(), std::min(count, block.size()));
    if (status != 0) return status;
  }
  return 0;
}

const char* KXDataVersionText() {
  struct Copy {
    std::string text;
  };
  // The copy belongs to the thread, so the pointer stays good after the lock is gone and through a
  // KXDataVersionReset elsewhere, until this thread asks again.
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
    // O_EXCL refuses a name that is already there, such as one left by an earlier process with the
    // same number, and the loop tries the next count. 0600 keeps others out until the mode of the
    // old file is set below.
    opened = open(beside->c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, exists ? 0600 : 0666);
  } while (opened == -1 && errno == EEXIST);
  File file(opened);
  if (!file) return OpenFailure(errno, *beside, true);
  // Only the system's administrator can give a file away; all others keep the new one themselves.
  if (exists && fchown(opened, old.st_uid, old.st_gid) != 0) errno = 0;
  if (exists && fchmod(opened, old.st_mode & 07777) != 0) return kCannotCreate;
  KXStatus status = KXFileWrite(opened, content.data(), content.size());
  // The content must be on disk before the rename, or a crash could leave the name with an
  // incomplete file.
  return status == 0 && fsync(opened) != 0 ? kWriteFailed : status;
}

// The rename itself is sure to last through a crash only once the directory is synced. Failures
// are ignored: the new file is already in place.
void SyncDirectory(const std::string& host_path) {
  std::string directory = std::filesystem::path(host_path).parent_path().string();
  int opened = open(directory.empty() ? "." : directory.c_str(), O_RDONLY | O_CLOEXEC);
  if (opened == -1) return;
  fsync(opened);
  close(opened);
}

KXStatus ReplaceHostFile(std::string host_path, std::string_view content) {
  std::error_code missing;
  // rename would replace a link itself, so links are resolved first. For a file that doesn't exist
  // yet, canonical fails and the path stays as given.
  std::filesystem::path target = std::filesystem::canonical(host_path, missing);
  if (!missing) host_path = target.string();  // a link stays a link
  std::string beside;
  KXStatus status = WriteBeside(host_path, content, &beside);
  if (status == 0) {
    File held(kernel::OpenShared(host_path, O_RDWR, kernel::kReplaces));
    // ENOENT is no failure: there is no old file to hold, and the rename just puts the new one
    // there. Otherwise the mark is held across the rename.
    if (!held && errno != ENOENT) {
      status = OpenFailure(errno, host_path, true);
    } else if (rename(beside.c_str(), host_path.c_str()) != 0) {
      status = kCannotCreate;
    }
  }
  if (status == 0) {
    SyncDirectory(host_path);
  } else {
    unlink(beside.c_str());
  }
  return status;
}

}  // namespace

namespace kernel {

uint64_t FileSize(KXFileHandle handle) {
  struct stat info = {};
  fstat(handle, &info);
  return static_cast<uint64_t>(info.st_size);
}

KXStatus ReplaceFile(const std::string& full_name, std::string_view content) {
  std::string host_path;
  KXStatus status = KXHostPath(full_name.c_str(), &host_path);
  if (status == 0) status = ReplaceHostFile(host_path, content);
  return status == 0 ? 0 : KXReportError(status, full_name.c_str());
}

std::string FileLines(std::string_view text) {
  std::string lines;
  lines.reserve(text.size() + text.size() / 16);
  for (size_t i = 0; i < text.size(); ++i) {
    // Turns "a\nb\r\n" into "a\r\nb\r\n": a line feed that already follows a carriage return gets
    // no second one.
    if (text[i] == '\n' && (i == 0 || text[i - 1] != '\r')) lines += '\r';
    lines += text[i];
  }
  return lines;
}

}  // namespace kernel
