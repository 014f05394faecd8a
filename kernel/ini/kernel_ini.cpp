// The kernel's own configuration: the stack of loaded texts behind the KXKernelIni functions.
#include <mutex>
#include <utility>
#include <vector>

#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/thread.h"

namespace {

// The top serves every call. A file is there for as long as it has a use.
struct Stack {
  KXLock lock;
  std::vector<KXIni> states{1};  // the lowest has no text
};

Stack& Configurations() { return kernel::OfProcess<Stack>(); }

template <typename Use>
auto WithTop(Use use) {
  Stack& stack = Configurations();
  std::lock_guard guard(stack.lock);
  return use(stack.states.back());
}

}  // namespace

KXStatus KXKernelIniOpen(const char* name) {
  const bool none = name == nullptr || *name == 0;
  const std::string full_name = none ? "" : kernel::IniFileName(name);
  const bool serves = WithTop([&](KXIni& top) {
    if (!top.text || top.kernel_file != full_name) return false;
    ++top.kernel_uses;
    return true;
  });
  if (serves) return 0;
  KXIni ini;
  KXStatus status = KXIniOpen(ini, full_name.c_str());
  if (status == 0) kernel::KernelIniPush(std::move(ini), full_name);
  return status;
}

void KXKernelIniClose() {
  Stack& stack = Configurations();
  std::lock_guard guard(stack.lock);
  KXIni& top = stack.states.back();
  if (top.kernel_uses > 0 && --top.kernel_uses == 0) stack.states.pop_back();
}

void KXKernelIniReset() {
  Stack& stack = Configurations();
  std::lock_guard guard(stack.lock);
  stack.states.assign(1, KXIni());
}

void KXIniPushEnv(KXIni& save) {
  WithTop([&](const KXIni& top) { save = top; });
}

int KXKernelIniGetStr(const char* section, const char* key, const char* fallback, char* out,
                      size_t size) {
  return WithTop([&](KXIni& top) { return KXIniGetStr(top, section, key, fallback, out, size); });
}

int32_t KXKernelIniGetLong(const char* section, const char* key, int32_t fallback) {
  return WithTop([&](KXIni& top) { return KXIniGetLong(top, section, key, fallback); });
}

bool KXKernelIniGetBool(const char* section, const char* key, bool fallback) {
  return WithTop([&](KXIni& top) { return KXIniGetBool(top, section, key, fallback); });
}

bool KXKernelIniHasSection(const char* name) {
  return WithTop([&](KXIni& top) { return KXIniHasSection(top, name); });
}

namespace kernel {

void KernelIniPush(KXIni ini, std::string_view full_name) {
  ini.kernel_file = full_name;
  ini.kernel_uses = 1;
  Stack& stack = Configurations();
  std::lock_guard guard(stack.lock);
  stack.states.push_back(std::move(ini));
}

}  // namespace kernel
