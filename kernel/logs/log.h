// The kernel log, the component log with its levels and routes, the audit log, the system's event
// log and the record of a crash. Errors while writing a log are ignored: a search never fails for
// its log.
#pragma once

#include <string>
#include <string_view>

#include "kernel/types.h"

struct KXIni;

// Writes the text as it is: a line may be built in pieces.
void KXLogWrite(const char* text);
// With a line end when it lacks one.
void KXLogMessage(const char* text);
// A message, only with the setting LogTrace; from any thread but the starting one it carries the
// thread's number.
void KXLogTrace(const char* text);
// Receives the pieces, besides the log file, in place of the console; null as text asks it to
// clear. It is called in order and without a lock, by whichever thread is logging.
using KXLogCallback = void (*)(const char* text);
void KXSetLogCallback(KXLogCallback callback);

// Called by the kernel's start and last stop. While no log is open, only the callback receives
// texts.
struct KXLogSettings {
  std::string file = {};  // none: no file; a leading "+" appends
  bool console = true;  // standard error serves without file and callback: not in windowed programs
                        // and libraries
  bool errors = true, trace = true, tick = false, time = false, thread = false;
};
[[nodiscard]] KXStatus KXLogOpen(const KXLogSettings& settings);
void KXLogClose();
bool KXLogErrors();
// The process is dying: its last words reach the file, whoever holds the log's lock. The callback
// gets nothing more.
void KXLogFlushForExit();

// Components of the component log.
enum KXComponent : uint32_t {
  kComponentTcp = 1,
  kComponentTcpSocket = 2,
  kComponentTcpSend = 3,
  kComponentTcpReceive = 4,
  kComponentTcpHostNames = 5,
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

// From this level on the log may hold what people search for and which addresses they find. Level 2
// is for watching a server, and says nothing of them.
inline constexpr uint32_t kLogSearchTexts = 3;
// One relaxed read: ask it before a text is put together.
bool KXComponentLogLevel(uint32_t component, uint32_t level);
KXStatus KXComponentSetLevel(uint32_t component, uint32_t level);
// Reads ComponentLog, AuditLog and AuditMode; none: from the kernel's configuration file.
[[nodiscard]] KXStatus KXComponentLogConfig(KXIni* ini);
// One line to the routes of the tag's component, whatever the level.
void KXComponentLog(uint32_t tag, const char* text, const char* detail = nullptr);

// Lets component lines that have the audit route reach the file that AuditLog names, until the
// kernel stops. None: from the kernel's configuration file.
[[nodiscard]] KXStatus KXAuditLogStart(KXIni* ini);

void KXEventLogReport(const char* text, bool error);

// Writes program, version, signal and call stack to a file in the home directory when the program
// dies. For programs only: a library must not touch its host's handlers.
void KXInstallCrashRecord();

namespace kernel {

// Where a line goes besides the log itself.
inline constexpr uint32_t kToLog = 1;       // the log: file and callback, else the console
inline constexpr uint32_t kToConsole = 2;   // standard error
inline constexpr uint32_t kToCallback = 4;  // the callback without the file
// One line, with a line end when it lacks one.
void LogLine(std::string_view line, uint32_t routes);

// A view for reading the settings of logs, without prefix and mode: of those given or, for none, of
// the kernel's configuration file, where a missing file is an empty one.
[[nodiscard]] KXStatus LogSettings(const KXIni* given, KXIni* view);

// Text from outside made harmless for a log: control bytes become ".".
std::string Printable(std::string_view text);

}  // namespace kernel
