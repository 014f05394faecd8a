/*
 * Keeps waiting messages in a ring of slots whose buffers outlive them: Take swaps the reader's
 * emptied buffer for the filled one, so both go round again.
 */
#include "engine/transport/message_store.h"

#include <algorithm>
#include <utility>

namespace transport {

namespace {

constexpr size_t kKeptBuffer = 4096;

}  // namespace

void MessageStore::Append(const COMMessage& message) {
  if (count_ == ring_.size()) {
    // A full ring may wrap. With the oldest at the front, resize adds the free slots behind the
    // newest, not amid the order.
    std::rotate(ring_.begin(), ring_.begin() + static_cast<ptrdiff_t>(first_), ring_.end());
    first_ = 0;
    ring_.resize(std::max<size_t>(4, ring_.size() * 2));
  }
  StoredMessage& place = ring_[(first_ + count_) % ring_.size()];
  place.bytes.assign(message.bytes.begin(), message.bytes.end());
  place.code = message.code;
  place.parameter = message.parameter;
  bytes_ += message.bytes.size();
  ++count_;
}

void MessageStore::Take(StoredMessage& message) {
  Recycle(message);
  std::swap(message, ring_[first_]);
  // The slot now holds the reader's emptied buffer, so Drop subtracts nothing for this message.
  bytes_ -= message.bytes.size();
  Drop();
}

void MessageStore::Drop() {
  bytes_ -= ring_[first_].bytes.size();
  Recycle(ring_[first_]);
  first_ = (first_ + 1) % ring_.size();
  --count_;
}

void MessageStore::Clear() {
  while (count_ > 0) Drop();
}

void MessageStore::Recycle(StoredMessage& message) {
  if (message.bytes.capacity() > kKeptBuffer) {
    message.bytes = std::vector<uint8_t>();
  } else {
    message.bytes.clear();
  }
}

}  // namespace transport
