// Typedown requests with any bytes, to a server that has just listed places, and the same bytes as
// a reply to the client. The first byte chooses the message, the second is its version.
#include <cstdlib>

#include "engine/typing/typedown/testing/test_typedown.h"
#include "engine/typing/typedown/typedown_wire.h"
#include "kernel/testing/test_kernel.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace typedown;
  static const TestKernel kernel;
  static TestTypedown td;
  if (size < 2) return 0;
  const std::span<const uint8_t> message(bytes + 2, size - 2);
  const uint32_t version = bytes[1] % (kVersion + 1);
  TIGReply reply;
  (void)ReadList({bytes[0] % 2 == 0 ? kPlaceList : kStepList, version, message}, &reply);

  constexpr uint32_t kRequests[] = {kInitialise, kSearchPlaces, kSearchWithin, kRestorePlace};
  if (td.client == nullptr) td.Open("USN");
  ByteWriter places;
  WriteSearchRequest(kSearchPlaces, {.limit = 25, .text = "1239"}, places);
  if (td.server.Send(kSearchPlaces, places.View(), kVersion) != 0) std::abort();
  const uint32_t code = kRequests[bytes[0] % std::size(kRequests)];
  const KXStatus status = td.server.Send(code, message, version);
  if (code == kInitialise) td.client.reset();
  if (status != 0 || code == kInitialise) return 0;

  // Whatever the server sends, the client can read.
  if (ReadList({code == kSearchWithin ? kStepList : kPlaceList, version, td.server.answer},
               &reply) != 0) {
    std::abort();
  }
  return 0;
}
