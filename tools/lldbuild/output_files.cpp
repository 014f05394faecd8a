/*
 * Write collects finished files in a folder of this run, made at the first call, and notes their
 * names. Commit renames them into the directory one by one and keeps a hard link to each old file,
 * from which TakeBack restores the former state if a rename fails. Links and renames need one file
 * system, so the folder lies inside the directory itself. A lock file, held while the run lives,
 * tells other runs whether a folder is still in use.
 */
#include "tools/lldbuild/output_files.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/file.h>
#include <unistd.h>

#include <fstream>

#include "kernel/error.h"
#include "kernel/files/change_lock.h"
#include "kernel/files/path.h"
#include "kernel/files/settings_block.h"

namespace lldbuild {

namespace {

constexpr const char kOld[] = ".old";
// In the folder of a run, which keeps it locked while it lives.
constexpr const char kLock[] = "lldbuild.lock";

// The lock gets its name when it is held, or another run might take the folder for a left one.
int LockFolder(const std::filesystem::path& folder) {
  const std::filesystem::path name = folder / kLock, fresh = folder / "fresh.lock";
  const int lock = open(fresh.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  // The lock belongs to the open file and not to its name, so it outlasts the rename.
  if (lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) == 0) rename(fresh.c_str(), name.c_str());
  return lock;
}

// Removes the folders of runs that were killed.
void RemoveLeftFolders(const std::filesystem::path& directory) {
  std::error_code error, ignored;
  for (std::filesystem::directory_iterator entry(directory, error), end; !error && entry != end;
       entry.increment(error)) {
    // Opened without O_CREAT, so entries that have no such lock file are passed over and stay. The
    // system frees the lock of a killed process, whereas that of a living run makes flock fail at
    // once.
    const int lock = open((entry->path() / kLock).c_str(), O_RDWR | O_CLOEXEC);
    if (lock < 0) continue;
    if (flock(lock, LOCK_EX | LOCK_NB) == 0) std::filesystem::remove_all(entry->path(), ignored);
    close(lock);
  }
}

}  // namespace

OutputFiles::OutputFiles(std::filesystem::path directory) : directory_(std::move(directory)) {}

OutputFiles::~OutputFiles() {
  std::error_code ignored;
  // The lock is let go after the folder is removed, so that no other run begins to clear it
  // meanwhile.
  if (!folder_.empty()) std::filesystem::remove_all(folder_, ignored);
  if (lock_ >= 0) close(lock_);
}

KXStatus OutputFiles::MakeFolder() {
  if (!folder_.empty()) return 0;
  std::error_code error;
  // The error is not read, because mkdtemp fails below if the directory could not be made.
  std::filesystem::create_directories(directory_, error);
  RemoveLeftFolders(directory_);
  std::string name = (directory_ / "new-XXXXXX").string();
  if (mkdtemp(name.data()) == nullptr) return KXReportError(kCannotCreate, name.c_str());
  folder_ = name;
  lock_ = LockFolder(folder_);
  return 0;
}

KXStatus OutputFiles::Write(const std::string& name, std::span<const std::string_view> payload,
                            std::string_view settings) {
  RETURN_IF_ERROR(MakeFolder());
  std::filesystem::path path = folder_ / name;
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  uint64_t length = 0;
  for (std::string_view piece : payload) {
    file.write(piece.data(), static_cast<std::streamsize>(piece.size()));
    length += piece.size();
  }
  file << KXMakeSettingsBlock(settings, length);
  // Closing writes what is still buffered, so the stream is tested after it. The name is noted
  // last, which keeps a file that failed out of Commit.
  file.close();
  if (!file) return KXReportError(kWriteFailed, path.c_str());
  names_.push_back(name);
  return 0;
}

KXStatus OutputFiles::Commit() {
  if (names_.empty()) return 0;
  // Of two runs that end at the same time, all files are those of one.
  const kernel::ChangeLock lock(kernel::DocumentPath(folder_.native()));
  RETURN_IF_ERROR(lock.Status());
  for (size_t i = 0; i < names_.size(); ++i) {
    std::filesystem::path path = directory_ / names_[i];
    std::error_code no_old_file, error;
    // Fails without harm when there is no old file. TakeBack takes a missing link as the sign that
    // the file was new.
    std::filesystem::create_hard_link(path, folder_ / (names_[i] + kOld), no_old_file);
    std::filesystem::rename(folder_ / names_[i], path, error);
    if (error) {
      // File i itself did not move. If the third rename fails, i is 2 and files 0 and 1 are taken
      // back.
      TakeBack(i);
      return KXReportError(kCannotCreate, path.c_str());
    }
  }
  names_.clear();
  return 0;
}

void OutputFiles::TakeBack(size_t moved) {
  for (size_t i = 0; i < moved; ++i) {
    std::filesystem::path path = directory_ / names_[i], old = folder_ / (names_[i] + kOld);
    std::error_code ignored;
    if (std::filesystem::exists(old, ignored)) {
      std::filesystem::rename(old, path, ignored);
    } else {
      // There was no file of this name before the commit, so the new one goes.
      std::filesystem::remove(path, ignored);
    }
  }
}

}  // namespace lldbuild
