// The engine's decisions about a search, which hold names and addresses, and therefore go to a file
// enciphered with AES-256-GCM. Without a key nothing is written and searches go on.
//
// The file: 8 bytes "KXELG001", then records, each written at once: u32 length of the enciphered
// text, 12 nonce bytes, the enciphered text, 16 tag bytes. The text of a record is time stamp,
// blank, handle, blank, text.
#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "kernel/types.h"

struct KXIni;

// 1 search trace, 2 tokens, results and scores, 4 scripts; exactly 8: no typedown listing.
extern std::atomic<uint32_t> KXTraceFlags;

// The first registration opens the file that its settings name, the last end closes it. A log that
// cannot be written is reported once, and registering still succeeds, with handle 0.
struct KXELGRegister {
  KXIni* settings;      // none: the kernel's configuration file
  uint32_t handle = 0;  // 0: writing to it does nothing
};
struct KXELGEnd {
  uint32_t handle = 0;
};
[[nodiscard]] KXStatus KXELG_Request(KXELGRegister& request);
[[nodiscard]] KXStatus KXELG_Request(KXELGEnd& request);
// Goes to the kernel log, in clear, when the setting EngineLogFile is there and empty.
void KXELG_Log(uint32_t handle, const char* text);

// Reads a log back; the key is the 64 hexadecimal digits of the key file. -1037 at the first record
// that is damaged or was written with another key.
[[nodiscard]] KXStatus KXELG_Read(const char* file, const char* key,
                                  const std::function<void(const char*)>& line);

// Trace texts on their way from an engine server to its client.
inline constexpr uint32_t kTraceMessage = 2856;
struct KXELGTrace {
  char text[1024] = {};
  uint32_t used = 0;
  void* connection = nullptr;
};
// Sends and empties the buffer when the text does not fit; -13004 when that fails.
KXStatus KXELG_TraceAppend(KXELGTrace& trace, const char* text);
// Sends the text with its NUL; the caller empties the buffer. Without a connection it is dropped.
KXStatus KXELG_SendTrace(KXELGTrace& trace);
// Installed by the transport.
using KXELGSender = KXStatus (*)(void* connection, uint32_t code, uint32_t flags, const void* data,
                                 uint32_t length);
void KXELG_SetSender(KXELGSender sender);
