#include "kernel/files/append_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "kernel/error.h"
#include "kernel/files/path.h"

namespace kernel {
namespace {

// One program at a time writes the head of a new file or takes back half a record.
class FileLock {
 public:
  explicit FileLock(KXFileHandle handle) : handle_(handle) {
    while (flock(handle_, LOCK_EX) != 0 && errno == EINTR) {
    }
  }
  ~FileLock() { flock(handle_, LOCK_UN); }
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

 private:
  KXFileHandle handle_;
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

KXStatus AppendFile::Open(const char* full_name, std::string_view head) {
  Close();
  std::string host_path;
  KXStatus status = KXHostPath(full_name, &host_path);
  if (status < 0) return status;
  File file(open(host_path.c_str(), O_RDWR | O_APPEND | O_CREAT | O_CLOEXEC, 0600));
  if (!file) return errno == EACCES || errno == EPERM ? kFileInUse : kCannotCreate;

  FileLock lock(file.Get());
  struct stat facts;
  if (fstat(file.Get(), &facts) != 0) return kCannotCreate;
  if (facts.st_size == 0) {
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
  FileLock lock(file_.Get());
  off_t end = lseek(file_.Get(), 0, SEEK_END);
  return WriteOrNothing(file_.Get(), end, record) ? 0 : kWriteFailed;
}

}  // namespace kernel
