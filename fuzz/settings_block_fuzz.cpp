// The end of a data file. Its mark and sums are made right first, or no lie about place and length
// would ever get past them.
#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "kernel/files/file.h"
#include "kernel/files/settings_block.h"
#include "kernel/text/text.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::string content(reinterpret_cast<const char*>(data), size);
  if (size >= kSettingsTrailerSize) {
    char* trailer = content.data() + size - kSettingsTrailerSize;
    uint32_t length;
    std::memcpy(trailer, "KXINIBLK\1\0\0\0", 12);
    std::memcpy(&length, trailer + 12, 4);
    if (length <= size - kSettingsTrailerSize) {
      uint32_t sum = kernel::Crc32(trailer - length, length);
      std::memcpy(trailer + 24, &sum, 4);
    }
    uint32_t sum = kernel::Crc32(trailer, 28);
    std::memcpy(trailer + 28, &sum, 4);
  }
  static const kernel::File file(memfd_create("fuzz", 0));
  KXFileSeek(file.Get(), 0);
  KXFileWrite(file.Get(), content.data(), size);
  if (ftruncate(file.Get(), static_cast<off_t>(size)) != 0) abort();
  std::string text;
  if (KXReadSettingsBlock(file.Get(), &text) == 0 && content.find(text) == std::string::npos)
    abort();
  return 0;
}
