// A whole file as bytes in memory, for data that are read here and there. It is never written while
// it is mapped: the open file keeps the suite's own writers away, and a new release takes its place
// by a rename, which leaves the old one to those who have it.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "kernel/files/file.h"

namespace kernel {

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

  // Equal for the same file, another one for a file that has replaced it.
  struct Identity {
    uint64_t device = 0, number = 0;
    int64_t changed = 0;  // nanoseconds
    friend bool operator==(const Identity&, const Identity&) = default;
  };
  const Identity& Id() const { return id_; }

  // Asks the system to read a part now, because it will be used often.
  void ReadAhead(uint64_t offset, uint64_t length) const;

 private:
  void Unmap();

  std::string full_name_;
  File file_;
  Identity id_;
  std::span<const uint8_t> bytes_;
};

}  // namespace kernel
