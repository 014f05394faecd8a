// Starts and stops the kernel and keeps what it knows of the running program. Starts nest: only the
// first does something and only the last stop undoes it. Texts, memory, lists and hooks work even
// after a start that failed, so that the program can say why.
#pragma once

#include <string>

#include "kernel/thread.h"
#include "kernel/types.h"

// Start flags.
inline constexpr uint32_t kStartKeepIni = 0x1;
inline constexpr uint32_t kStartShowLog = 0x2;
inline constexpr uint32_t kStartLogShowDefault = 0x4;
inline constexpr uint32_t kStartHotKey = 0x8;
inline constexpr uint32_t kStartNoRun = 0x20;
inline constexpr uint32_t kStartNoFileChecks = 0x80;
inline constexpr uint32_t kStartIgnoreEnvironment = 0x100;
inline constexpr uint32_t kStartIniOptional = 0x200;
inline constexpr uint32_t kStartStress = 0x2000;

// Before the start: base name of the default configuration file; only the first call counts.
void KXSetIniBaseName(const char* text);
void KXSetWindowedProgram();

[[nodiscard]] KXStatus KXKernelStart(const char* name, const char* version, const char* revision,
                                     uint32_t flags, const char* ini_file, const char* section);
// The same with the kernel's options read from the command line; -1030 for an unknown option, with
// the kernel started all the same. Own options: names run together, "-FILE:-Q".
[[nodiscard]] KXStatus KXKernelStartArgs(const char* name, const char* version,
                                         const char* revision, uint32_t flags, int argc,
                                         char** argv, const char* own_options = nullptr,
                                         const char* section = nullptr);
// Undoes one start; a negative status is shown to the user first.
void KXKernelStop(KXStatus status);
// Stops whatever the count; attached threads are logged, not fatal.
void KXKernelAbort(KXStatus status);
void KXKernelReset();
void KXKernelIdentify(const char* name, const char* version, const char* revision);
bool KXKernelMemoryReady();

struct KXProgramInfo {
  std::string name, version, revision;
  std::string hot_key;      // at most 20 characters
  std::string search_text;  // asked for on the command line, at most 100 characters
};
// A copy; the texts only change at start and through the setters.
KXProgramInfo KXGetProgramInfo();
void KXSetHotKey(const char* text);
void KXSetSearchText(const char* text);

uint32_t KXStartCount();  // 0: not started
uint32_t KXStartFlags();
void KXSetStartFlag(uint32_t bit, bool on);
// Directories end without a separator. The texts stay valid for ever, also over a new start.
const char* KXProgramDir();
const char* KXHomeDir();
const char* KXDataDir();
const char* KXKernelIniFile();
const char* KXKernelSection();   // KXDefault when the file has no section of the run-time name
const char* KXRunTimeSection();  // as named
const char* KXDefaultSection();
const char* KXBuildDatePicture();  // the setting BuildDate
uint16_t AppTraceLevel();
void KXGenReadTraceLevel(struct KXIni& ini);
void KXSetAppTraceLevel(uint16_t level);

namespace kernel {

// One more start, or one less, by an outside program that may come before the first real start: the
// kernel then stays from that start on until the hold is given back. Without a hold, releasing does
// nothing.
void HoldStarted();
void ReleaseStarted();

}  // namespace kernel
