// The kernel's functions as outside programs see them in the suite's libraries. They trace their
// calls and never throw. Null or zero-sized buffers receive nothing. A shared library takes them in
// when it is linked with -u KXBeginInstance, because nothing in it calls them.
#pragma once

#include "kernel/types.h"

#define KX_EXPORT extern "C" __attribute__((visibility("default")))

KX_EXPORT KXStatus KXBeginInstance();
KX_EXPORT KXStatus KXEndInstance();
KX_EXPORT KXStatus KXInitialise(int32_t keep_open);
KX_EXPORT KXStatus KXErrorMessage(int32_t code, char* out, int32_t size);
KX_EXPORT int32_t KXErrorLevel(int32_t code);
KX_EXPORT KXStatus KXErrorHistory(int32_t all, int32_t line, char* out, int32_t size);
KX_EXPORT KXStatus KXVersionInfo(char* out, int32_t size);
KX_EXPORT KXStatus KXDataInfo(char* out, int32_t size);
KX_EXPORT KXStatus KXSystemInfo(int32_t line, char* out, int32_t size);
KX_EXPORT KXStatus KXSetStrMode(int32_t mode);
