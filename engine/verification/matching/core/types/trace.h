// The engine's account of a search, for whoever wants to know why an address was chosen. Who uses
// Write or Print tests first whether it is wanted, so that a search without tracing formats
// nothing; Tell tests that itself.
//
// Tracing never changes a result, and a trace that cannot be sent fails no search.
#pragma once

#include <cstdarg>
#include <string>
#include <string_view>

#include "kernel/logs/engine_log.h"

class COMConnection;

namespace matching {

class Trace {
 public:
  // Bits of KXTraceFlags.
  static constexpr uint32_t kSearch = 1, kDetail = 2, kScripts = 4;
  static constexpr uint32_t kClientOnly = 8;  // alone, it leaves the stages silent

  uint32_t Flags() const { return muted_ ? 0 : KXTraceFlags.load(std::memory_order_relaxed); }
  bool Any() const { return Flags() != 0; }
  bool On() const { return Any() && Flags() != kClientOnly; }
  bool Detail() const { return (Flags() & kDetail) != 0; }
  bool Scripts() const { return (Flags() & kScripts) != 0; }

  // Writing is const, as it says nothing about the state of the instance.
  void Write(std::string_view text) const;
  [[gnu::format(printf, 2, 3)]] void Print(const char* format, ...) const;
  // The same, for those who want the details. Nothing is formatted for others.
  [[gnu::format(printf, 2, 3)]] void Tell(const char* format, ...) const;
  // Sends what has been written and not yet sent.
  void Flush() const;

  void SendTo(COMConnection* client) { buffer_.connection = client; }
  // Everything written from now on is also appended to the text; null ends that.
  void CopyTo(std::string* text) { copy_ = text; }

  // While it lives, all the tests above say no.
  class Muted {
   public:
    explicit Muted(const Trace& trace) : trace_(trace), was_muted_(trace.muted_) {
      trace.muted_ = true;
    }
    ~Muted() { trace_.muted_ = was_muted_; }
    Muted(const Muted&) = delete;
    Muted& operator=(const Muted&) = delete;

   private:
    const Trace& trace_;
    bool was_muted_;
  };

 private:
  void Format(const char* format, va_list arguments) const;

  mutable KXELGTrace buffer_;
  mutable bool muted_ = false;
  std::string* copy_ = nullptr;
};

}  // namespace matching
