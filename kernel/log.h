// The kernel log, the component log with its levels and routes, the audit log, the system's event
// log and the record of a crash. Errors while writing a log are ignored: a search never fails for
// its log.
#pragma once

#include <string>

#include "kernel/types.h"

struct KXIni;

// Writes the text as it is: a line may be built in pieces.
void KXLogWrite(const char* text);
// With a line end when it lacks one.
void KXLogMessage(const char* text);
// Only with the setting LogTrace.
void KXLogTrace(const char* text);
// Receives the pieces in place of the console; null as text asks it to clear.
using KXLogCallback = void (*)(const char* text);
void KXSetLogCallback(KXLogCallback callback);

// Called by the kernel's start and last stop.
struct KXLogSettings {
  std::string file;  // a leading "+" appends
  bool errors = true, trace = true, tick = false, time = false, thread = false;
};
KXStatus KXLogOpen(const KXLogSettings& settings);
void KXLogClose();
bool KXLogErrors();
// The last words of a dying process, and everything written before them, reach the file, whoever
// holds the log's lock.
void KXLogFlushForExit(const char* text = nullptr);

// Components of the component log.
enum KXComponent : uint32_t {
  KXTCP = 1,
  KXTCPSocket = 2,
  KXTCPSend = 3,
  KXTCPReceive = 4,
  KXTCPHostNames = 5,
  KXCOMCONNSTATUS = 21,
  KXUPIDATA = 37,
  KXUPICONNECTION = 38,
  KXUPIRESOURCES = 39,
  KXUPISERVER = 40,
  KXUPISEARCH = 42,
  KXUPIMEMORY = 44,
  kComponentKeyFinder = 58,
  kComponentDeliveryPoint = 81,
  kComponentDeliveryPointLibrary = 83,
  kComponentAddressBook = 85,
  kComponentPasting = 88,
  kComponentSagora = 102,
  kComponentDictionary = 103,
  kComponentLineBuilder = 105,
  kComponentAddenza = 3800,
};

// One relaxed read: ask it before a text is put together.
bool KXComponentLogLevel(uint32_t component, uint32_t level);
bool KXComponentLogLevel(const char* component, uint32_t level);
KXStatus KXComponentSetLevel(uint32_t component, uint32_t level);
// Reads ComponentLog, AuditLog and AuditMode; none: from the kernel's configuration file.
KXStatus KXComponentLogConfig(KXIni* ini);
inline KXStatus KXComponentLogSettings(KXIni* ini) { return KXComponentLogConfig(ini); }
// One line to the routes of the tag's component, whatever the level.
void KXComponentLog(uint32_t tag, const char* text, const char* detail = nullptr);

KXStatus KXAuditLogStart(KXIni* ini);

void KXEventLogReport(const char* text, bool error);

// Writes program, version, signal and call stack to a file in the home directory when the program
// dies. For programs only: a library must not touch its host's handlers.
void KXInstallCrashRecord();

namespace kernel {

// Text from outside made harmless for a log: control bytes become ".".
std::string Printable(std::string_view text);

}  // namespace kernel
