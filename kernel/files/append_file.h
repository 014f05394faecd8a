// Logs that several programs may write at once and only their owner may read: every record is one
// write at the end of the file, or leaves nothing behind. Nothing is reported from here, because
// reports are logged. Threads that share an AppendFile need a lock.
#pragma once

#include <string>
#include <string_view>

#include "kernel/files/file.h"
#include "kernel/types.h"

namespace kernel {

// Writes everything unless the system refuses; false then.
bool WriteAll(KXFileHandle handle, std::string_view bytes);

// Opens a log of plain lines, which go in with WriteAll. The name is one of KXFileOpen; without a
// "+" the file is emptied, unless another program is writing it.
[[nodiscard]] KXStatus OpenLineLog(const std::string& name, File* file);

class AppendFile {
 public:
  // Creates the file when it is missing. A file with other first bytes than `head` is not touched:
  // -1019. The name is a full one.
  [[nodiscard]] KXStatus Open(const char* full_name, std::string_view head = {});
  // -1013, with the file as it was, when the record cannot be written whole.
  [[nodiscard]] KXStatus Append(std::string_view record);
  void Close() { file_ = {}; }
  bool IsOpen() const { return static_cast<bool>(file_); }

 private:
  File file_;
  // Whoever may read the log can lock it for as long as he likes. Only the first record waits for
  // that; all go in without the lock then.
  bool is_kept_locked_ = false;
};

}  // namespace kernel
