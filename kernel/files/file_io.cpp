// Reads and writes open files. Nothing is buffered, so every call sees the same position.
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>

#include "kernel/error.h"
#include "kernel/files/append_file.h"
#include "kernel/files/file.h"
#include "kernel/memory.h"
#include "kernel/text/text.h"

using kernel::OrEmpty;

namespace {

// As many bytes as there are: `read_some` gives what one system call does.
template <typename ReadSome>
size_t ReadBytes(void* buffer, size_t count, ReadSome read_some) {
  size_t done = 0;
  while (done < count) {
    ssize_t got = read_some(static_cast<char*>(buffer) + done, count - done, done);
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) break;
    done += static_cast<size_t>(got);
  }
  return done;
}

size_t ReadBytesAt(KXFileHandle handle, uint64_t position, void* buffer, size_t count) {
  return ReadBytes(buffer, count, [&](char* place, size_t size, size_t done) {
    return pread(handle, place, size, static_cast<off_t>(position + done));
  });
}

}  // namespace

size_t KXFileReadAvail(KXFileHandle handle, void* buffer, size_t count) {
  if (KXStressFailure(gtStressFileRead)) return 0;
  return ReadBytes(buffer, count,
                   [&](char* place, size_t size, size_t) { return read(handle, place, size); });
}

KXStatus KXFileRead(KXFileHandle handle, void* buffer, size_t count) {
  return KXFileReadAvail(handle, buffer, count) == count ? 0 : kReadFailed;
}

KXStatus KXFileReadAt(KXFileHandle handle, uint64_t position, void* buffer, size_t count) {
  if (KXStressFailure(gtStressFileRead)) return kReadFailed;
  return ReadBytesAt(handle, position, buffer, count) == count ? 0 : kReadFailed;
}

KXStatus KXFileReadLn(KXFileHandle handle, char* buffer, size_t size) {
  if (size > 0) *buffer = 0;
  if (KXStressFailure(gtStressFileRead)) return 1;
  // Read in pieces without moving the handle, which then goes to the next line: nothing read ahead
  // has to be kept. A piece ends in the first byte of the next, where the LF behind a CR may stand.
  constexpr size_t kPiece = 512;
  std::array<char, kPiece + 1> piece;
  const uint64_t start = KXFileTell(handle);
  uint64_t position = start;
  for (size_t length = kPiece; length == kPiece;) {
    const std::string_view got(piece.data(),
                               ReadBytesAt(handle, position, piece.data(), kPiece + 1));
    length = std::min({got.find_first_of("\r\n"), got.size(), kPiece});
    char* end = kernel::CopyText(buffer, got.substr(0, length), size);
    size -= static_cast<size_t>(end - buffer);
    buffer = end;
    position += length;
    if (length < std::min(got.size(), kPiece)) position += got.substr(length, 2) == "\r\n" ? 2 : 1;
  }
  return position > start && KXFileSeek(handle, position) == 0 ? 1 : kReadFailed;
}

KXStatus KXFileWrite(KXFileHandle handle, const void* buffer, size_t count) {
  if (KXStressFailure(gtStressFileWrite)) return kWriteFailed;
  return kernel::WriteAll(handle, {static_cast<const char*>(buffer), count}) ? 0 : kWriteFailed;
}

KXStatus KXFilePrint(KXFileHandle handle, const char* text) {
  return kernel::AtDoor([&] {
    const std::string lines = kernel::FileLines(OrEmpty(text));
    return lines.empty() ? 0 : KXFileWrite(handle, lines.data(), lines.size());
  });
}

KXStatus KXFileSeek(KXFileHandle handle, uint64_t position) {
  return lseek(handle, static_cast<off_t>(position), SEEK_SET) >= 0 ? 0 : kReadFailed;
}

uint64_t KXFileSeekEnd(KXFileHandle handle) {
  return static_cast<uint64_t>(std::max<off_t>(lseek(handle, 0, SEEK_END), 0));
}

uint64_t KXFileTell(KXFileHandle handle) {
  return static_cast<uint64_t>(std::max<off_t>(lseek(handle, 0, SEEK_CUR), 0));
}

namespace kernel {

uint64_t FileSize(KXFileHandle handle) {
  struct stat info = {};
  fstat(handle, &info);
  return static_cast<uint64_t>(info.st_size);
}

KXStatus ReadWholeFile(KXFileHandle handle, std::string* content) {
  // A file of many gigabytes may take no room on the disk, but would here.
  constexpr uint64_t kLongest = 100'000'000;
  return AtDoor([&] {
    if (FileSize(handle) > kLongest) return kReadFailed;
    content->assign(FileSize(handle), '\0');
    return KXFileReadAt(handle, 0, content->data(), content->size());
  });
}

std::string FileLines(std::string_view text) {
  std::string lines;
  lines.reserve(text.size() + text.size() / 16);
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\n' && (i == 0 || text[i - 1] != '\r')) lines += '\r';
    lines += text[i];
  }
  return lines;
}

}  // namespace kernel
