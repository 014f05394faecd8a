#include "kernel/files/append_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <string>

#include "kernel/error.h"
#include "kernel/files/current_folder.h"
#include "kernel/files/path.h"
#include "kernel/files/patience.h"

namespace kernel {
namespace {

// Programs that write the same log have the lock for much less.
constexpr std::chrono::milliseconds kLockPatience(200);

// One program at a time writes the head of a new file or takes back half a record.
class FileLock {
 public:
  FileLock(KXFileHandle handle, std::chrono::milliseconds patience) : handle_(handle) {
    // A file system without such locks lets everybody go on.
    is_free_ = TryFor(patience, [&] {
      return flock(handle_, LOCK_EX | LOCK_NB) == 0 || (errno != EWOULDBLOCK && errno != EINTR);
    });
  }
  ~FileLock() { flock(handle_, LOCK_UN); }
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

  bool IsFree() const { return is_free_; }

 private:
  KXFileHandle handle_;
  bool is_free_;
};

// A full disk takes a part of a record; half a record would spoil those behind it.
bool WriteOrNothing(KXFileHandle handle, off_t end, std::string_view bytes) {
  if (WriteAll(handle, bytes)) return true;
  [[maybe_unused]] int result = ftruncate(handle, end);
  return false;
}

}  // namespace

bool WriteAll(KXFileHandle handle, std::string_view bytes) {
  while (!bytes.empty()) {
    ssize_t written = write(handle, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    bytes.remove_prefix(static_cast<size_t>(written));
  }
  return true;
}

// A log may say what people search for, so a new one is for its owner alone.
KXStatus OpenLineLog(const std::string& name, File* file) {
  const KXErrorSuppression reported_by_caller;
  KXFileHandle handle = -1;
  const bool appends = name.starts_with('+');
  if (!appends) {
    const KXStatus status = KXFileOpen(nullptr, "!", name.c_str(), "log",
                                       kFileWrite | kFileOwnerOnly | kFileShareRead, &handle);
    if (status != 0 && status != kFileInUse) return status;
    KXFileClose(handle);
  }
  // Another program that has just emptied the file holds it alone for a moment.
  KXStatus status = 0;
  TryFor(kLockPatience, [&] {
    status = KXFileOpen(nullptr, "!", (appends ? name : "+" + name).c_str(), "log",
                        kFileWrite | kFileOwnerOnly | kFileShareAll, &handle);
    return status != kFileInUse;
  });
  *file = File(handle);
  return status;
}

KXStatus AppendFile::Open(const char* full_name, std::string_view head) {
  Close();
  std::string host_path;
  KXStatus status = KXHostPath(full_name, &host_path);
  if (status < 0) return status;
  if (IsPlantedLink(host_path)) return kFileInUse;
  // Without O_NONBLOCK a full pipe would keep the writer waiting.
  File file(open(host_path.c_str(), O_RDWR | O_APPEND | O_CREAT | O_CLOEXEC | O_NONBLOCK, 0600));
  if (!file) return errno == EACCES || errno == EPERM ? kFileInUse : kCannotCreate;

  const FileLock lock(file.Get(), kLockPatience);
  struct stat facts;
  if (fstat(file.Get(), &facts) != 0) return kCannotCreate;
  if (facts.st_size == 0) {
    if (!lock.IsFree() && !head.empty()) return kFileInUse;
    if (!WriteOrNothing(file.Get(), 0, head)) return kWriteFailed;
  } else {
    std::string found(head.size(), '\0');
    if (pread(file.Get(), found.data(), found.size(), 0) != static_cast<ssize_t>(head.size()) ||
        found != head) {
      return kCannotCreate;
    }
  }
  file_ = std::move(file);
  return 0;
}

KXStatus AppendFile::Append(std::string_view record) {
  const FileLock lock(file_.Get(), is_kept_locked_ ? std::chrono::milliseconds(0) : kLockPatience);
  is_kept_locked_ = !lock.IsFree();
  off_t end = lseek(file_.Get(), 0, SEEK_END);
  const bool is_written =
      is_kept_locked_ ? WriteAll(file_.Get(), record) : WriteOrNothing(file_.Get(), end, record);
  return is_written ? 0 : kWriteFailed;
}

}  // namespace kernel
