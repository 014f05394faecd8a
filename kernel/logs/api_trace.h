// The trace of calls from outside programs, switched on by the file kxapi.ini in the program or
// home directory or along PATH: in its section KXDefault, ApiFile names a file, ApiConsole and
// ApiLog send the lines to standard error and to the kernel log. When off, each call costs one
// test. Argument functions pass their value on, so a function reads its arguments through them.
#pragma once

#include "kernel/types.h"

void KXApiTraceFunction(const char* name);
int32_t KXApiArgIntIn(const char* name, int32_t value);
void KXApiArgIntOut(const char* name, int32_t* out, int32_t value);
void KXApiArgStrIn(const char* name, const char* text, char* buffer, size_t size);
void KXApiArgTextInNull(const char* name, const char* text, char* buffer, size_t size);
void KXApiArgStrOut(const char* name, char* out, const char* text, int32_t length);
void KXApiArgTextOutEx(const char* name, char* out, int32_t code_page, const char* text,
                       int32_t length);
int32_t KXApiReturn(int32_t value);
int32_t KXApiReturnLong(int32_t value);
void KXApiReturnVoid();
