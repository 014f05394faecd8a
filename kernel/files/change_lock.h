// Held while a file is read, changed and replaced, so that of two programs that change it at the
// same time none loses what the other wrote. Those that only read it need no lock.
#pragma once

#include <string>

#include "kernel/types.h"

namespace kernel {

// Waits some seconds for whoever has it. The lock is on the file's folder, since ReplaceFile puts a
// new file in the place of the old one. A thread that has the lock may ask for it again, as the
// servers of a process do when their caller has it.
class ChangeLock {
 public:
  explicit ChangeLock(const std::string& full_name);
  ~ChangeLock();
  ChangeLock(const ChangeLock&) = delete;
  ChangeLock& operator=(const ChangeLock&) = delete;

  // -1016 when somebody else has kept the lock: the file must stay as it is. Where there is no
  // folder, or no right to look into it, writing the file says so.
  [[nodiscard]] KXStatus Status() const { return status_; }
  // False without a folder, or without the right to look into it.
  explicit operator bool() const { return folder_ != -1; }

 private:
  int folder_ = -1;
  bool is_outermost_ = false;
  KXStatus status_ = 0;
};

}  // namespace kernel
