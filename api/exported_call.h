// What all exported functions do around their worker: trace the arguments, check them, and copy
// texts from and to the caller's memory.
#pragma once

#include <initializer_list>
#include <string>
#include <utility>

#include "kernel/error.h"
#include "kernel/logs/api_trace.h"
#include "kernel/shortages.h"

namespace api {

// Room of the caller for a text, and the text that is to go there.
struct Buffer {
  const char* name;  // of the argument, for error details
  char* target;
  int32_t length;
  std::string text = {};
};

// Every failed check is reported; the first one decides the result.
class ExportedCall {
 public:
  // How the refusal of a null buffer goes on behind its name; callers' logs know both wordings.
  static constexpr const char* kNullBuffer = "NULL buffer must have zero length";
  static constexpr const char* kNullBuffers = "NULL buffers must have zero length";

  // Traces and checks it.
  void Handle(int32_t handle);
  static void In(const char* display_name, int32_t value) { KXApiArgIntIn(display_name, value); }
  static std::string In(const char* display_name, const char* text);

  void CheckHandle(int32_t handle);
  void Check(bool holds, const char* name, const char* complaint);
  void NotNegative(int32_t value, const char* name);
  void NotNull(const Buffer& buffer, const char* complaint = kNullBuffers);
  // The next failed check decides the result, whatever came before.
  void LetNextCheckDecide() { next_decides_ = true; }
  bool IsGood() const { return status_ == 0; }

  // Only when all checks have held.
  template <typename Worker>
  void Run(Worker worker) {
    if (IsGood()) status_ = worker();
  }

  static void Out(const char* display_name, int32_t* target, int32_t value) {
    KXApiArgIntOut(display_name, target, value);
  }
  // A text that does not fit is cut, and that is reported if the buffer has a name.
  static void Out(const char* display_name, Buffer& buffer);

  KXStatus Status() const { return status_; }

 private:
  void Fail(KXStatus code, const char* name, const char* complaint);

  KXStatus status_ = 0;
  bool next_decides_ = false;
};

// Runs the body of an exported function, from which no exception gets to the caller. A call that
// fails for want of memory says so, whatever that became on its way up.
template <typename Body>
KXStatus Export(const char* function, Body body) noexcept {
  try {
    return kernel::AtDoor([&] {
      KXApiTraceFunction(function);
      ExportedCall call;
      const uint32_t shortages = kernel::MemoryShortages();
      body(call);
      const bool lacked_memory = call.Status() < 0 && kernel::MemoryShortages() != shortages;
      return KXApiReturn(lacked_memory ? kOutOfMemory : call.Status());
    });
  } catch (const std::exception& error) {
    return KXReportError(kNotPossible, error.what());
  }
}

// Whether a number lies in one of the ranges, which include their ends.
constexpr bool IsAmong(int32_t number, std::initializer_list<std::pair<int32_t, int32_t>> ranges) {
  for (const auto& [first, last] : ranges) {
    if (number >= first && number <= last) return true;
  }
  return false;
}

}  // namespace api
