// Messages that wait for their reader, oldest first. Buffers are used again, so that a connection
// in steady use needs no memory; large ones are let go, so that an idle one holds little. Not
// locked.
#pragma once

#include <vector>

#include "engine/transport/transport.h"

namespace transport {

struct StoredMessage {
  uint32_t code = 0;
  uint32_t parameter = 0;
  std::vector<uint8_t> bytes = {};

  COMMessage View() const { return {code, parameter, bytes}; }
};

class MessageStore {
 public:
  void Append(const COMMessage& message);
  // None when empty.
  const StoredMessage* Next() const { return count_ == 0 ? nullptr : &ring_[first_]; }
  // Moves the next message, which must exist, into one that has been read.
  void Take(StoredMessage& message);
  void Drop();
  void Clear();
  // Memory that the waiting messages take.
  size_t Bytes() const { return bytes_ + count_ * sizeof(StoredMessage); }

  // Empties a message that has been read.
  static void Recycle(StoredMessage& message);

 private:
  std::vector<StoredMessage> ring_;
  size_t first_ = 0;
  size_t count_ = 0;
  size_t bytes_ = 0;
};

}  // namespace transport
