/*
 * Checks sharing by key through the two SHRRequest calls: under threads, after failures, with
 * requests nested in a constructor, and with a separate object for each caller. Make and Destroy
 * serve most cases, and Thing counts its living instances, so that a lost or doubled destruction
 * shows in alive. Each test must release all it acquired, since slots and counters last for the
 * whole process.
 */
#include "kernel/shared_registry.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <memory>
#include <thread>

#include "kernel/error.h"

namespace {

struct Thing {
  static inline std::atomic<int> made = 0, alive = 0;
  Thing() {
    ++made;
    ++alive;
  }
  ~Thing() { --alive; }
};

KXStatus Make(void** slot_object, uint32_t count, SHRAcquire& request) {
  // Fails before anything is made, so alive must not change.
  if (request.argument != nullptr) return *static_cast<KXStatus*>(request.argument);
  if (count == 0) *slot_object = std::make_unique<Thing>().release();
  return 0;
}
void Destroy(void** slot_object, void*, uint32_t remaining) {
  // The temporary pointer owns the object only until the end of this statement, which deletes it.
  if (remaining == 0) std::unique_ptr<Thing>(static_cast<Thing*>(*slot_object));
}

SHRAcquire Request(const char* key) {
  SHRAcquire request;
  request.slot = 20;
  request.key = key;
  request.constructor = Make;
  request.destructor = Destroy;
  return request;
}
void Release(const SHRAcquire& acquired) {
  SHRRelease request{acquired.slot, acquired.key, acquired.object};
  EXPECT_EQ(SHRRequest(request), 0);
}

TEST(SharedRegistryThreads, MakeOneObjectForAllAndDestroyItOnce) {
  Thing::made = 0;
  std::array<std::thread, 8> threads;
  std::array<SHRAcquire, 8> requests;
  for (size_t i = 0; i < threads.size(); ++i) {
    threads[i] = std::thread([&request = requests[i]] {
      for (int round = 0; round < 100; ++round) {
        request = Request("shared");
        EXPECT_EQ(SHRRequest(request), 0);
        // The last round keeps its hold, so eight holders are left after the join, one for each
        // thread.
        if (round < 99) Release(request);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(Thing::alive, 1);
  for (const SHRAcquire& request : requests) {
    EXPECT_EQ(request.object, requests[0].object);
    EXPECT_EQ(Thing::alive, 1);
    Release(request);
  }
  EXPECT_EQ(Thing::alive, 0);
  // The entry has no holders by now, so this must be ignored and still return 0.
  Release(requests[0]);  // one too many
}

TEST(SharedRegistry, TriesAgainAfterAFailure) {
  KXStatus failure = kFileNotFound;
  SHRAcquire request = Request("failing");
  request.mustExist = true;
  // The unknown key is refused without an entry being made for it.
  EXPECT_EQ(SHRRequest(request), -3452);
  request.mustExist = false;
  request.argument = &failure;
  EXPECT_EQ(SHRRequest(request), kFileNotFound);
  request.argument = nullptr;
  // The failure left no holder, so Make gets count 0 and makes the object.
  EXPECT_EQ(SHRRequest(request), 0);
  // A failure of a later holder leaves the object to the first.
  SHRAcquire later = Request("failing");
  later.argument = &failure;
  EXPECT_EQ(SHRRequest(later), kFileNotFound);
  EXPECT_EQ(Thing::alive, 1);
  later.argument = nullptr;
  EXPECT_EQ(SHRRequest(later), 0);
  EXPECT_EQ(later.object, request.object);
  Release(later);
  Release(request);
  EXPECT_EQ(Thing::alive, 0);
}

TEST(SharedRegistry, LetsAConstructorUseItsSlot) {
  static SHRAcquire old;
  // The new object takes the old one's place, while many other keys come and go.
  auto replace = [](void** slot_object, uint32_t count, SHRAcquire& acquired) {
    if (acquired.key == "new") {
      // Drops the old object while "new" is still under construction. The slot stays in use
      // through that running call and so keeps its functions.
      Release(old);
      // 200 keys exceed the 64 that are kept, so idle entries are swept out repeatedly. The entry
      // of "new" has neither object nor holder yet and must survive this.
      for (int i = 0; i < 200; ++i) {
        SHRAcquire other = Request(std::to_string(i).c_str());
        EXPECT_EQ(SHRRequest(other), 0);
        Release(other);
      }
    }
    return Make(slot_object, count, acquired);
  };
  old = Request("old");
  old.constructor = replace;
  ASSERT_EQ(SHRRequest(old), 0);
  // Carries Make as its constructor, but the slot is in use by "old", so replace runs instead.
  SHRAcquire request = Request("new");
  ASSERT_EQ(SHRRequest(request), 0);
  // The old object is gone and the new one made, hence one and not two.
  EXPECT_EQ(Thing::alive, 1);
  EXPECT_NE(request.object, nullptr);
  Release(request);
  EXPECT_EQ(Thing::alive, 0);
}

TEST(SharedRegistry, HandsOutWhatTheConstructorMadeForTheCaller) {
  // Static, because lambdas that become plain function pointers cannot capture.
  static std::array<int, 2> own;
  static int released = 0;
  SHRAcquire first;
  first.slot = 21;
  first.constructor = [](void** slot_object, uint32_t count, SHRAcquire& request) {
    *slot_object = own.data();
    // The count of holders so far picks the element: 0 for the first caller, 1 for the second.
    request.object = &own.at(count);
    return 0;
  };
  // Runs at both releases, but only the one that hands back the second element counts.
  first.destructor = [](void**, void* object, uint32_t) { released += object == &own[1] ? 1 : 0; };
  SHRAcquire second = first;
  EXPECT_EQ(SHRRequest(first), 0);
  EXPECT_EQ(SHRRequest(second), 0);
  EXPECT_EQ(first.object, &own[0]);
  EXPECT_EQ(second.object, &own[1]);
  Release(second);
  EXPECT_EQ(released, 1);
  Release(first);
}

}  // namespace
