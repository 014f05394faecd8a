// Messages to the single-line server. The first byte chooses message and version.
#include <cstdint>

#include "engine/typing/single_line/dictionary_wire.h"
#include "engine/typing/single_line/testing/test_single_line.h"
#include "kernel/testing/test_kernel.h"

// One engine serves all inputs, and its client is opened again whenever it is missing.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace single_line;
  static const TestKernel kernel;
  static TestSingleLine engine;
  if (size == 0 || size > 300) return 0;
  if (engine.client == nullptr) engine.Open("GBN");

  const bool initialises = (data[0] & 4) != 0;
  // Bit 2 chooses the message and the lowest two bits the version: a first byte of 6 sends
  // kInitialise with version 2.
  engine.server.Send(initialises ? kInitialise : kSearch, {data + 1, size - 1}, data[0] & 3);
  if (initialises) {
    engine.Find("flat 2, 25 high st, ab1 2cd");
    // This makes the next input open GBN afresh.
    engine.client = nullptr;
  }
  return 0;
}
