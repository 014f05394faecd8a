// What the single-line client reads: a reply of its server, whose version is the first byte, and
// now and then, since a country takes long to open, the same bytes as a typed line.
#include <cstdint>

#include "engine/typing/single_line/client_matches.h"
#include "engine/typing/single_line/testing/test_single_line.h"
#include "kernel/testing/test_kernel.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace single_line;
  static const TestKernel kernel;
  static TestSingleLine engine;
  if (size == 0 || size > 300) return 0;

  const Line line{{{"a"}}, {{"a"}}};
  Matches matches(line, 10);
  for (int i = 0; i < 2; ++i)
    matches.BKCReceiveMatches({kResults, data[0] % 3u, {data + 1, size - 1}});
  matches.Tidy();

  if (data[0] % 16 != 0) return 0;
  engine.Open(std::array{"AUS", "USA", "FRX"}[data[0] % 3]);
  engine.Ask(UFEngineSearch{.flags = data[size - 1],
                            .text = {reinterpret_cast<const char*>(data) + 1, size - 1}});
  return 0;
}
