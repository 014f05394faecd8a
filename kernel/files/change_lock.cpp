#include "kernel/files/change_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <vector>

#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/files/patience.h"
#include "kernel/lasting.h"

namespace kernel {
namespace {

// The folders that a thread has locked, as descriptors.
struct LockedFolders : std::vector<int> {};

bool AreOneFolder(int a, int b) {
  struct stat first, second;
  return fstat(a, &first) == 0 && fstat(b, &second) == 0 && first.st_dev == second.st_dev &&
         first.st_ino == second.st_ino;
}

}  // namespace

ChangeLock::ChangeLock(const std::string& full_name) {
  std::string host_path;
  if (KXHostPath(full_name.c_str(), &host_path) != 0) return;
  // ReplaceFile too follows a link to the file that it stands for.
  std::error_code missing;
  const std::filesystem::path file = std::filesystem::weakly_canonical(host_path, missing);
  folder_ = open(file.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder_ == -1) return;
  const auto is_locked = [this](int locked) { return AreOneFolder(locked, folder_); };
  if (std::ranges::any_of(OfThread<LockedFolders>(), is_locked)) return;
  // A file system without such locks lets everybody go on.
  const bool is_free = TryForSomeSeconds([&] {
    return flock(folder_, LOCK_EX | LOCK_NB) == 0 || (errno != EWOULDBLOCK && errno != EINTR);
  });
  if (!is_free) {
    status_ = KXReportError(kFileInUse, full_name.c_str());
    return;
  }
  OfThread<LockedFolders>().push_back(folder_);
  is_outermost_ = true;
}

ChangeLock::~ChangeLock() {
  if (is_outermost_) std::erase(OfThread<LockedFolders>(), folder_);
  if (folder_ != -1) close(folder_);
}

}  // namespace kernel
