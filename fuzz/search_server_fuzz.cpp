// Requests to the framework's server with any bytes. What it answers can be read, and it finds the
// right entries afterwards. The first byte chooses the request and the data map.
#include "engine/framework/testing/test_search_server.h"
#include "kernel/testing/test_kernel.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace framework;
  constexpr uint32_t kCodes[] = {wire::kSelectMapping, wire::kGetData, wire::kSearch,
                                 wire::kGetDataWithParents};
  constexpr const char* kMaps[] = {"GBS", "USN", "LPG", "AUS"};
  static const TestKernel kernel;
  static TestSearchServer server;
  if (size < 1) return 0;

  if (server.Select(kMaps[bytes[0] / 4 % 4]) != 0) std::abort();
  const KXStatus status = server.Send(kCodes[bytes[0] % 4], {bytes + 1, size - 1});
  wire::Reply reply;
  if (status == 0 && !server.answer.empty() && wire::Read(server.answer, &reply) != 0) std::abort();

  if (server.Select("GBR") != 0) std::abort();
  if (server.Below(server.Find("anytown high street")).head.total != 7) std::abort();
  return 0;
}
