// State that is still there while a thread or the process ends. Outside programs call the suite's
// libraries from their exit handlers and destructors, when ordinary static and thread_local objects
// are gone already. The type names the object: give each a struct of its own.
#pragma once

#include <memory>
#include <utility>

namespace kernel {

// Made at the first use and never destroyed.
template <typename T>
T& OfProcess() {
  static T& object = *std::make_unique<T>().release();
  return object;
}

// Made at the thread's first use and destroyed when it ends. Who comes later still gets a new one,
// which is never destroyed.
template <typename T>
T& OfThread() {
  constinit thread_local T* object = nullptr;
  struct AtThreadEnd {
    ~AtThreadEnd() { std::unique_ptr<T>(std::exchange(object, nullptr)).reset(); }
  };
  if (object == nullptr) {
    thread_local AtThreadEnd at_thread_end;
    object = std::make_unique<T>().release();
  }
  return *object;
}

}  // namespace kernel
