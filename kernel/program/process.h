// Libraries loaded by name and programs started without a shell. Neither ever comes from the
// current directory.
#pragma once

#include <sys/types.h>

#include "kernel/types.h"

// False, with -1091 reported, when it cannot be loaded. "usps4cb32.dll" finds usps4cb32.so; a name
// with a directory is loaded from there only.
bool KXLoadLibrary(const char* name, void** handle);
void* KXLibraryBind(void* handle, const char* function);
void KXLibraryFree(void* handle);

struct tagTASKINFO {
  int bActive;
  pid_t hProcess;
};
// The arguments are split like a command line. Does not wait for the program.
[[nodiscard]] KXStatus KXTaskCreate(const char* program, const char* arguments, tagTASKINFO* task);
int KXTaskActive(tagTASKINFO* task);

namespace kernel {

// For libraries of other houses, which may be missing: false without a report when there is no such
// file. A name without an absolute path means the program's directory; the system's search path is
// never used.
bool LoadLibraryIfPresent(const char* name, void** handle);

}  // namespace kernel
