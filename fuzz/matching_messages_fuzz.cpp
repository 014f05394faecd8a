// The messages between search client and matching engine. The first byte chooses the message, the
// second what both sides have agreed on. What can be read must be read again once it is written.
#include <cstdlib>

#include "engine/verification/client/protocol/create_message.h"
#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/client/protocol/search_message.h"

namespace {

void RoundTrip(ByteReader bytes, auto read, auto write) {
  if (read(bytes) != 0) return;
  ByteWriter written;
  write(written);
  ByteReader again(written.View());
  if (read(again) != 0 || again.Remaining() != 0) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ByteReader bytes(data, size);
  const uint8_t message = bytes.U8() % 3, choice = bytes.U8();
  const protocol::Agreement agreed = {static_cast<DataSetKind>(choice % 32), (choice & 32) != 0,
                                      std::vector<size_t>(choice / 64, 2)};
  if (message == 0) {
    protocol::CreateMessage create;
    RoundTrip(
        bytes, [&](ByteReader& in) { return create.Read(in); },
        [&](ByteWriter& out) { create.Write(out); });
    (void)SLHLookupSecondaryInfo(create.secondary_info, "U 1");
  } else if (message == 1) {
    protocol::SearchMessage search;
    RoundTrip(
        bytes, [&](ByteReader& in) { return search.Read(in, agreed); },
        [&](ByteWriter& out) { search.Write(out, agreed); });
  } else {
    protocol::ResultMessage result;
    RoundTrip(
        bytes, [&](ByteReader& in) { return result.Read(in, agreed, kMostTokens); },
        [&](ByteWriter& out) { result.Write(out, agreed); });
  }
  return 0;
}
