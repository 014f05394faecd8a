// Monikers with any text behind a right check character. What can be read can be written again, and
// then reads the same.
#include <cstdlib>

#include "engine/framework/moniker/moniker.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  std::string text = "?" + std::string(bytes, bytes + size), again, third;
  UFMoniker moniker;
  for (text[0] = '.'; text[0] <= 'z'; ++text[0]) {
    if (MonikerDecodeFull(text, &moniker) != 0 || MonikerEncode(moniker, 1024, &again) != 0)
      continue;
    if (MonikerDecodeFull(again, &moniker) != 0 || MonikerEncode(moniker, 1024, &third) != 0)
      std::abort();
    if (third != again) std::abort();
  }
  return 0;
}
