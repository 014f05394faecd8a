// A whole file as bytes in memory, for data that are read here and there. The open file keeps the
// suite's own writers away, and a new release should take its place by a rename, which leaves the
// old one to those who have it.
//
// But people also copy a new release over the old one, as `cp` does: it empties the file first.
// Then the bytes are gone or others under those who read them. What is gone reads as zeros, so
// whoever checks each value that he reads is safe, and HasChanged says that what he found is void.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "kernel/files/file.h"

namespace kernel {

struct MappedRange;

class MappedFile {
 public:
  // The names are those of KXFileOpen. An empty file has no bytes.
  [[nodiscard]] static KXStatus Open(const char* directory, const char* name, const char* extension,
                                     MappedFile* file);
  MappedFile() = default;
  ~MappedFile() { Unmap(); }
  MappedFile(MappedFile&& other) noexcept { *this = std::move(other); }
  MappedFile& operator=(MappedFile&& other) noexcept;

  bool IsOpen() const { return static_cast<bool>(file_); }
  std::span<const uint8_t> Bytes() const { return bytes_; }
  const std::string& FullName() const { return full_name_; }

  // How often bytes of any file were gone. Who opens one after that must not share the mapping of
  // those who had it before, although the file may look the same again.
  static uint32_t Losses();

  // Equal for the same file, another one for a file that has replaced it.
  struct Identity {
    uint64_t device = 0, number = 0;
    int64_t changed = 0;  // nanoseconds
    friend bool operator==(const Identity&, const Identity&) = default;
  };
  const Identity& Id() const { return id_; }

  // Whether somebody has written to the file since it was opened.
  bool HasChanged() const;

  // Asks the system to read a part now, because it will be used often.
  void ReadAhead(uint64_t offset, uint64_t length) const;

 private:
  void Unmap();

  std::string full_name_;
  File file_;
  Identity id_;
  std::span<const uint8_t> bytes_;
  MappedRange* range_ = nullptr;  // there while the file has bytes
};

// The mapped files that are open for one client of a server, whatever reads them.
class FilesInUse {
 public:
  // While it lives, the files that its thread opens are noted.
  class Noting {
   public:
    explicit Noting(FilesInUse& files) : outer_(std::exchange(noted_, &files)) {}
    ~Noting() { noted_ = outer_; }
    Noting(const Noting&) = delete;
    Noting& operator=(const Noting&) = delete;

   private:
    FilesInUse* const outer_;
  };
  // For whoever opens a file that others may have opened before.
  static void Note(std::shared_ptr<const MappedFile> file);

  // The first that has changed, if any. Looks at the disk only now and then, since that takes a
  // tenth of a small search; bytes that are gone are noticed at once.
  std::shared_ptr<const MappedFile> FindChanged() {
    return files_.empty() ? nullptr : LookForChanged();
  }

 private:
  std::shared_ptr<const MappedFile> LookForChanged();

  static inline constinit thread_local FilesInUse* noted_ = nullptr;  // by the calling thread
  std::vector<std::weak_ptr<const MappedFile>> files_;
  int64_t looked_at_ = 0;  // milliseconds of the steady clock
  uint32_t losses_known_ = 0;
};

}  // namespace kernel
