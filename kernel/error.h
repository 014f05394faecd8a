// Errors of the calling thread: reporting, history, suppression, and the texts and levels of codes.
// A code is reported once, where it happens; callers pass it on. Showing it to a person is the work
// of the hooks that a desktop program installs here.
#pragma once

#include <new>
#include <string>

#include "kernel/types.h"

struct KXList;

// Kernel codes that callers test for. Every code and its text stand in error.cpp.
inline constexpr KXStatus kNotPossible = -1000;
inline constexpr KXStatus kFileNotFound = -1010;
inline constexpr KXStatus kConfigurationNotFound = -1011;
inline constexpr KXStatus kReadFailed = -1012;
inline constexpr KXStatus kWriteFailed = -1013;
inline constexpr KXStatus kFileInUse = -1016;
inline constexpr KXStatus kDataDateWrong = -1017;
inline constexpr KXStatus kTooManyFiles = -1018;
inline constexpr KXStatus kCannotCreate = -1019;
inline constexpr KXStatus kInvalidFileName = -1021;
inline constexpr KXStatus kDirectoryUnreadable = -1025;
inline constexpr KXStatus kInvalidDrive = -1027;
inline constexpr KXStatus kDirectoryNotFound = -1028;
inline constexpr KXStatus kUnknownOption = -1030;
inline constexpr KXStatus kConfigurationUnreadable = -1031;
inline constexpr KXStatus kUnknownHotKey = -1034;
inline constexpr KXStatus kDataFileDamaged = -1037;
inline constexpr KXStatus kNoSuchItem = -1040;
inline constexpr KXStatus kNoTextResource = -1078;
inline constexpr KXStatus kThreadNotStarted = -1080;
inline constexpr KXStatus kThreadStateFailed = -1081;
inline constexpr KXStatus kProgramNotStarted = -1090;
inline constexpr KXStatus kLibraryNotLoaded = -1091;
inline constexpr KXStatus kBufferTooLarge = -1094;

// Flag of KXReportError: the line is for the user too, and goes to the message hook when there is
// one.
inline constexpr uint32_t kShowToUser = 1;

// Records the code with its detail for the calling thread and returns the code unchanged. A code
// equal to the thread's last one is recorded again only with a detail or a flag. Before the kernel
// is started, and while the thread suppresses errors, nothing is recorded.
KXStatus KXReportError(KXStatus code, const char* detail = nullptr, uint32_t flags = 0);
inline KXStatus KXReportError(KXStatus code, const std::string& detail, uint32_t flags = 0) {
  return KXReportError(code, detail.c_str(), flags);
}

// While raised, the calling thread's errors are returned but not recorded. Calls nest.
void KXErrorSuppress();
void KXErrorRestore();

class KXErrorSuppression {
 public:
  KXErrorSuppression() { KXErrorSuppress(); }
  ~KXErrorSuppression() { KXErrorRestore(); }
  KXErrorSuppression(const KXErrorSuppression&) = delete;
  KXErrorSuppression& operator=(const KXErrorSuppression&) = delete;
};

// 1 records; 2 or 4 keep the history; 4 or 8 write to the log. New threads have 7.
void KXSetThreadErrorFlags(uint32_t flags);
[[nodiscard]] KXStatus KXLastError();

// The history as a new list of texts, oldest first, which the caller destroys. With `flags` the
// histories of all threads, the caller's first.
[[nodiscard]] KXStatus KXErrorHistoryList(uint32_t flags, KXList** list);

// Text of a code in the current or the given language; valid until the thread's next call.
const char* KXErrorText(KXStatus code);
const char* KXErrorTextLang(KXStatus code, uint16_t language);

// 0 for errors; success and warnings are above 0. Modules lift codes of theirs through
// KXChainLevel.
uint16_t KXStatusLevel(KXStatus code);

// Logs and shows the text and ends the process at once, without destructors.
[[noreturn]] void KXFatalError(const char* text);

using KXFatalExitHook = void (*)();
using KXMessageHook = void (*)(const char* text);
// Returns 1 when the person accepted the input.
using KXInputHook = int (*)(const char* title, const char* prompt, const char* initial,
                            char* buffer, size_t size);
void KXSetFatalExitHook(KXFatalExitHook hook);
void KXSetMessageHook(KXMessageHook hook);
void KXSetInputHook(KXInputHook hook);
KXMessageHook KXGetMessageHook();
KXInputHook KXGetInputHook();

// Names the module of the codes that the engine's servers and Addenza clients share (-2900 to
// -2914) in the system information.
KXStatus KXGenRegister();

// Names what is being allocated, should memory run out in this scope:
//   KXAllocating what("Failed to allocate instance");
class KXAllocating {
 public:
  explicit KXAllocating(const char* what);  // a constant
  ~KXAllocating();
  KXAllocating(const KXAllocating&) = delete;
  KXAllocating& operator=(const KXAllocating&) = delete;

 private:
  const char* what_;
  int exceptions_;
};

namespace kernel {

// Logs the text and shows it: through the message hook or, without one, on standard error.
void LogAndShow(const char* text);
// Back to the flags and the last code of a new thread. The history stays until the thread ends:
// outside callers attach and detach in every call and ask for it afterwards.
void ResetThreadErrors();

// Reports -1001 with the innermost KXAllocating text that the exception passed.
KXStatus ReportOutOfMemory();

// A module's door: runs the body, which returns a KXStatus, and turns std::bad_alloc into -1001.
template <typename Body>
[[nodiscard]] KXStatus AtDoor(Body&& body) {
  try {
    return body();
  } catch (const std::bad_alloc&) {
    return ReportOutOfMemory();
  }
}

}  // namespace kernel
