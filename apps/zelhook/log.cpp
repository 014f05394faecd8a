#include "apps/zelhook/log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace hook {
namespace {

std::atomic<KXHookLogCallback> log_callback = nullptr;

}  // namespace

void SetLogCallback(KXHookLogCallback callback) { log_callback = callback; }

void Log(int level, const char* format, ...) {
  const KXHookLogCallback callback = log_callback;
  if (callback == nullptr) return;

  char* text = nullptr;
  va_list arguments;
  va_start(arguments, format);
  const bool is_made = vasprintf(&text, format, arguments) >= 0;
  va_end(arguments);

  // Callers learn of a failed replay by this call, so it is made even without memory.
  callback(is_made ? text : format, level);
  if (is_made) std::free(text);
}

}  // namespace hook
