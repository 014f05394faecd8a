/*
 * Feeds any bytes to the log reader through a file in memory, which it opens by its path under
 * /proc.
 */
#include <sys/mman.h>
#include <unistd.h>

#include <string>

#include "kernel/files/append_file.h"
#include "kernel/logs/engine_log.h"

// The saved inputs are enciphered with a key of zeros.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const int file = memfd_create("engine_log", 0);
  static const std::string name = "/proc/self/fd/" + std::to_string(file);
  // One file serves all inputs; without this, bytes of earlier ones would remain.
  if (ftruncate(file, 0) != 0 || lseek(file, 0, SEEK_SET) != 0) return 0;
  kernel::WriteAll(file, {reinterpret_cast<const char*>(data), size});
  KXELG_Read(name.c_str(), std::string(64, '0').c_str(), [](const char*) {});
  return 0;
}
