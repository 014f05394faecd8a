// What the program can say of itself: libraries, builds, data, directories, as lines
// "name:<tab>value".
#pragma once

#include "kernel/chains.h"
#include "kernel/types.h"

struct KXList;

// Adds a library to the list once, by name; the list survives a kernel stop.
KXStatus KXRegisterLibrary(const char* name, const char* version, const char* revision);

// The program's table of build marks, ended by null; given before the start.
using KXBuildMarkFiller = void (*)(const char** table);
void KXSetBuildMarkFiller(KXBuildMarkFiller filler);
char* KXRevisionMarkText(uint32_t number, char* buffer, size_t size);

// A counter shown among the system information, with its own lines or with its value.
struct KXCounterNode {
  const char* name = nullptr;
  void (*callback)(KXList* lines) = nullptr;
  std::atomic<int64_t> value = 0;
};
void KXCounterRegister(KXCounterNode& node, const char* name,
                       void (*callback)(KXList* lines) = nullptr);

// A new text list; the caller destroys it.
KXList* KXSystemInfoList();
