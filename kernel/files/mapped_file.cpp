#include "kernel/files/mapped_file.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <utility>

#include "kernel/error.h"

namespace kernel {

KXStatus MappedFile::Open(const char* directory, const char* name, const char* extension,
                          MappedFile* file) {
  MappedFile opened;
  KXFileHandle handle = -1;
  RETURN_IF_ERROR(KXFileOpen(&opened.full_name_, directory, name, extension, kFileRead, &handle));
  opened.file_ = File(handle);
  struct stat found;
  if (fstat(handle, &found) != 0) return KXReportError(kReadFailed, opened.full_name_.c_str());
  opened.id_ = {found.st_dev, found.st_ino,
                int64_t{found.st_mtim.tv_sec} * 1'000'000'000 + found.st_mtim.tv_nsec};
  if (found.st_size > 0) {
    const auto size = static_cast<size_t>(found.st_size);
    void* bytes = mmap(nullptr, size, PROT_READ, MAP_SHARED, handle, 0);
    if (bytes == MAP_FAILED) return KXReportError(kReadFailed, opened.full_name_.c_str());
    opened.bytes_ = {static_cast<const uint8_t*>(bytes), size};
  }
  *file = std::move(opened);
  return 0;
}

MappedFile& MappedFile::operator=(MappedFile&& other) noexcept {
  if (this == &other) return *this;
  Unmap();
  full_name_ = std::move(other.full_name_);
  file_ = std::move(other.file_);
  id_ = other.id_;
  bytes_ = std::exchange(other.bytes_, {});
  return *this;
}

void MappedFile::Unmap() {
  if (!bytes_.empty()) munmap(const_cast<uint8_t*>(bytes_.data()), bytes_.size());
  bytes_ = {};
}

void MappedFile::ReadAhead(uint64_t offset, uint64_t length) const {
  const auto page = static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
  const uint64_t begin = offset / page * page;
  madvise(const_cast<uint8_t*>(bytes_.data()) + begin, offset + length - begin, MADV_WILLNEED);
}

}  // namespace kernel
