// Any bytes as an early-warning file.
#include "engine/verification/matching/core/stages/early_warning.h"

#include "kernel/testing/test_kernel.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TestKernel kernel;
  // Each input replaces the file of the one before, because the loader wants a name and a folder.
  // Its status is ignored, since refusal is allowed.
  kernel.folder.Write("any.ews", {reinterpret_cast<const char*>(data), size});
  std::vector<SLGEwsRecord> records;
  (void)SLGEwsLoadFile({15, 3, 2026}, "any.ews", kernel.folder.Path(), records);
  return 0;
}
