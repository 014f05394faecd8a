/*
 * Checks order and byte count through the public calls, and what Recycle leaves of a buffer.
 */
#include "engine/transport/message_store.h"

#include <gtest/gtest.h>

namespace transport {
namespace {

TEST(MessageStore, KeepsTheOrderWhileItGrowsAndWraps) {
  MessageStore store;
  StoredMessage taken;
  uint8_t appended = 0;
  uint8_t expected = 0;
  // Each round leaves one more waiting: 30 rounds peak at 32, and 30 remain for Clear.
  while (appended < 90) {
    for (int i = 0; i < 3; ++i, ++appended) store.Append({appended, 0, {&appended, 1}});
    for (int i = 0; i < 2; ++i, ++expected) {
      store.Take(taken);
      ASSERT_EQ(taken.code, expected);
      ASSERT_EQ(taken.bytes, std::vector<uint8_t>{expected});
    }
  }
  store.Clear();
  EXPECT_EQ(store.Next(), nullptr);
  EXPECT_EQ(store.Bytes(), 0U);
}

TEST(MessageStore, LetsLargeBuffersGoAndKeepsSmallOnes) {
  for (const size_t size : {100, 500000}) {
    StoredMessage message{.bytes = std::vector<uint8_t>(size)};
    MessageStore::Recycle(message);
    EXPECT_TRUE(message.bytes.empty());
    // 100 is within the 4096 that may be kept; 500000 is not, so an empty vector replaces it.
    EXPECT_EQ(message.bytes.capacity(), size == 100 ? size : 0);
  }
}

}  // namespace
}  // namespace transport
