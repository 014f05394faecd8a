// What the data-set compiler's commands read with a reader of their own: files of extra data.
#include <cstdint>

#include "tools/lldbuild/addenza/addenza_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  lldbuild::AddenzaReader extra_data({data, size});
  extra_data.ForEachRecord([](uint32_t, const std::string&) {});
  extra_data.FindRecord(5, [](uint32_t, const std::string&) {});
  return 0;
}
