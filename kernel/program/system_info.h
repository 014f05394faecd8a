// What the program can say of itself: libraries, builds, data, directories, as lines
// "name:<tab>value". Modules add their own through KXChainSystemInfo or a counter.
#pragma once

#include <atomic>
#include <string>

#include "kernel/program/chains.h"
#include "kernel/types.h"

struct KXList;

// Adds a library to the list once, by name; the list survives a kernel stop.
KXStatus KXRegisterLibrary(const char* name, const char* version, const char* revision);

// Fills the program's table of build marks, ended by null; it has room for 127. Given before the
// start. A mark is a text "<CR LF>:RESDEFMARK:name version(revision):build<CR LF>".
using KXBuildMarkFiller = void (*)(const char** table);
void KXSetBuildMarkFiller(KXBuildMarkFiller filler);

// A counter shown among the system information, with its own lines or with its value.
struct KXCounterNode {
  std::atomic<const char*> name = nullptr;
  std::atomic<void (*)(KXList* lines)> callback = nullptr;
  std::atomic<int64_t> value = 0;
  KXHookNode<KXCounterNode*> link;
};
// None as name unlinks the counter.
void KXCounterRegister(KXCounterNode& node, const char* name,
                       void (*callback)(KXList* lines) = nullptr);

// A new text list, which the caller destroys; null without memory.
KXList* KXSystemInfoList();

namespace kernel {

// "program version revision, kernel"; empty while the kernel is not started.
std::string VersionLine();
// Called by KXKernelReset.
void FillBuildMarks();

}  // namespace kernel
