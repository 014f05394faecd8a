// The library's log, which goes to the callback of this process or nowhere.
#pragma once

#include "platform/desktop/hook_exports.h"

namespace hook {

void SetLogCallback(KXHookLogCallback callback);
[[gnu::format(printf, 2, 3)]] void Log(int level, const char* format, ...);

inline const char* Shown(const char* text) { return text != nullptr ? text : "(null)"; }

}  // namespace hook
