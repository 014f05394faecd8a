#include "kernel/files/change_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/files/patience.h"

namespace kernel {

ChangeLock::ChangeLock(const std::string& full_name) {
  std::string host_path;
  if (KXHostPath(full_name.c_str(), &host_path) != 0) return;
  // ReplaceFile too follows a link to the file that it stands for.
  std::error_code missing;
  const std::filesystem::path file = std::filesystem::weakly_canonical(host_path, missing);
  folder_ = open(file.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder_ == -1) return;
  // A file system without such locks lets everybody go on.
  const bool is_free = TryForSomeSeconds([&] {
    return flock(folder_, LOCK_EX | LOCK_NB) == 0 || (errno != EWOULDBLOCK && errno != EINTR);
  });
  if (!is_free) status_ = KXReportError(kFileInUse, full_name.c_str());
}

ChangeLock::~ChangeLock() {
  if (folder_ != -1) close(folder_);
}

}  // namespace kernel
