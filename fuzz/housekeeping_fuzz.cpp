// Housekeeping requests with any bytes, from a client that may also replace the configuration. What
// the server still serves must be readable. The first byte chooses the request, the second is its
// version.
#include <cstdlib>

#include "engine/transport/housekeeping/testing/test_housekeeping.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  static const TestHousekeeping housekeeping;
  if (size < 2) return 0;
  const uint32_t code = 3001 + bytes[0] % 10;
  const TestHousekeeping::Program program = housekeeping.Start();
  const KXStatus status = COMDispatch(COMTransact{.connection = program.connection.get(),
                                                  .code = code,
                                                  .parameter = bytes[1],
                                                  .bytes = {bytes + 2, size - 2}});
  const bool changes = status == 0 && (code == 3006 || code == 3009);
  const HKCRefresh refresh{.client = program.client.get()};
  if (changes && code == 3006) HKCDispatch(refresh);
  // A part of a long request joins the next one of the same client, so another client looks.
  if (housekeeping.Start().Details() == nullptr) std::abort();
  if (changes) {
    housekeeping.installation.Configure(TestInstallation::Configuration());
    if (HKCDispatch(refresh) != 0) std::abort();
  }
  return 0;
}
