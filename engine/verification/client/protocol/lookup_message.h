// Message 2804 and its reply 2855: where a postcode stands in the address tree.
#pragma once

#include <string>
#include <vector>

#include "engine/verification/client/protocol/message_codes.h"
#include "kernel/bytes.h"
#include "kernel/types.h"

namespace protocol {

// Two texts: the first and the second level of the postcode, such as a ZIP and its +4 code.
struct LookupMessage {
  std::string postcode, extension;

  void Write(ByteWriter& bytes) const;
  [[nodiscard]] KXStatus Read(ByteReader& bytes);
};

// A u16 count of u32 positions. A list that was found ends with a 0, which is one of them.
struct LookupReply {
  std::vector<uint32_t> positions;

  void Write(ByteWriter& bytes) const;
  [[nodiscard]] KXStatus Read(ByteReader& bytes);
};

}  // namespace protocol
