// HTML pages that show an engine's state to a developer, written when AppTraceLevel admits them.
// Inserted texts are escaped. Every writer accepts handle -1 and does nothing.
#pragma once

#include "kernel/types.h"

// 0 and a handle when the level is admitted and the file could be made.
[[nodiscard]] KXStatus KXDumpOpen(const char* name, uint16_t level, const char* tag,
                                  const char* caller, uint32_t count, KXFileHandle* handle);
void KXDumpText(KXFileHandle handle, const char* markup);
// One value each, by a format with one placeholder.
void KXDumpStr(KXFileHandle handle, const char* format, const char* text);
void KXDumpLong(KXFileHandle handle, const char* format, int32_t value);
void KXDumpInt(KXFileHandle handle, const char* format, int value);
void KXDumpWord(KXFileHandle handle, const char* format, uint16_t value);
void KXDumpPtr(KXFileHandle handle, const char* format, const void* value);
void KXDumpChar(KXFileHandle handle, const char* format, char value);
void KXDumpBool(KXFileHandle handle, const char* format, bool value);
void KXDumpTableBegin(KXFileHandle handle);
void KXDumpRowBegin(KXFileHandle handle);
void KXDumpRowEnd(KXFileHandle handle);
void KXDumpTableEnd(KXFileHandle handle);
// Also closes the file.
void KXDumpPageEnd(KXFileHandle handle);
