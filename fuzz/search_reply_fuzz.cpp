// Replies of the framework's server with any bytes.
#include "engine/framework/base/search_wire.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  framework::wire::Reply reply;
  (void)framework::wire::Read({bytes, size}, &reply);
  return 0;
}
