// Key-finder requests with any bytes, and the same bytes as a reply to the client. The first byte
// chooses the request.
#include <cstdlib>

#include "engine/framework/testing/test_search_server.h"
#include "engine/typing/key_finder/keyfinder_wire.h"
#include "engine/typing/key_finder/server.h"
#include "kernel/testing/test_kernel.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace keyfinder;
  static const TestKernel kernel;
  static framework::TestSearchServer server;
  static const bool is_open = KFSRegister(*server.end_point) == 0 && server.Select("GBN") == 0 &&
                              server.Send(KFSInitRequest, {{0, 0, 0, 0x10}}, kMessageVersion) == 0;
  if (!is_open) std::abort();
  if (size < 1) return 0;
  const std::span<const uint8_t> message(bytes + 1, size - 1);
  std::vector<LL2Data> matches;
  (void)KFCReadMatches(message, matches);
  (void)server.Send(KFSInitRequest + bytes[0] % 3U, message, kMessageVersion);
  return 0;
}
