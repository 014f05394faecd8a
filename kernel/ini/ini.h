// Configuration texts: [sections] of key=value lines, further lines of a value beginning with "+"
// (ini_lines.h). Reading one never changes it.
//
// A KXIni is a view: it shares its text with its copies and with whoever opened it, and keeps a
// current section, a key prefix and a mode of its own. Edits made through one view are seen by all.
// Threads read the same text safely as long as each has its own view.
//
// A key is looked up in the section given (none or "": the current one) and then in [KXDefault]; in
// each first with the prefix in front, then, without a prefix or with mode 4, as it stands.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/types.h"

struct KXList;

namespace kernel {
class IniText;  // the shared text with its index
}

inline constexpr uint32_t kIniNoDefault = 1;  // no fall-back to KXDefault
inline constexpr uint32_t kIniExactSections = 2;
inline constexpr uint32_t kIniPlainKeysToo = 4;

struct KXIni {
  std::shared_ptr<kernel::IniText> text;
  std::string section;
  std::string prefix;
  uint32_t mode = 0;
  // The value last read or written. It is known by name, so edits through another view cannot make
  // it another one.
  std::string value_section, value_key;
  // Of the kernel's own configuration: the file, and how many have opened it.
  std::string kernel_file;
  uint32_t kernel_uses = 0;
};

// A name without a directory is looked for in the current, the home and the program directory. None
// as name gives an empty text that counts as present. After a failure KXIniClose is harmless.
[[nodiscard]] KXStatus KXIniOpen(KXIni& ini, const char* name);
[[nodiscard]] KXStatus KXIniRead(KXIni& ini, KXFileHandle file);
// The settings block at the end of a data file.
[[nodiscard]] KXStatus KXFileLoadIni(KXFileHandle file, KXIni& ini);
void KXIniClose(KXIni& ini);
// Replaces the file as a whole or leaves it as it was.
[[nodiscard]] KXStatus KXIniSave(KXIni& ini, const char* name);
// Gives the view a text of its own.
[[nodiscard]] KXStatus KXIniCopyText(KXIni& ini);

// 1 when found; the value's first line or the default, cut at the size.
int KXIniGetStr(KXIni& ini, const char* section, const char* key, const char* fallback, char* out,
                size_t size);
int32_t KXIniGetLong(KXIni& ini, const char* section, const char* key, int32_t fallback);
bool KXIniGetBool(KXIni& ini, const char* section, const char* key, bool fallback);
// Warns in the log about a value that is neither true nor false and gives the default.
bool KXIniGetBoolChecked(KXIni& ini, const char* section, const char* key, bool fallback);

uint32_t KXIniSetMode(KXIni& ini, uint32_t bits);
void KXIniSetKeyPrefix(KXIni& ini, const char* prefix);

// Replaces a value with all its lines; none as value deletes it. Line ends in what is written
// become blanks. -1000 for a key that would not be read as one again.
[[nodiscard]] KXStatus KXIniSetStr(KXIni& ini, const char* section, const char* key,
                                   const char* value);
[[nodiscard]] KXStatus KXIniSetLong(KXIni& ini, const char* section, const char* key,
                                    int32_t value);
[[nodiscard]] KXStatus KXIniSetBool(KXIni& ini, const char* section, const char* key, bool value);
// One more line behind the value last read or written.
[[nodiscard]] KXStatus KXIniAddNext(KXIni& ini, const char* text);
[[nodiscard]] KXStatus KXIniAddSection(KXIni& ini, const char* name, const char* text);
void KXIniDeleteSection(KXIni& ini, const char* name);
// The section's lines, each ended by a line feed, in kernel memory; null when there is no such
// section.
char* KXIniGetSectionText(KXIni& ini, const char* name);
bool KXIniHasSection(KXIni& ini, const char* name);
void KXIniCurrentSection(KXIni& ini, const char* section);

// The kernel's own configuration: a stack of loaded texts whose top serves every call below.
// Prefix, mode and position are process-wide: for several calls in a row take a view with
// KXIniPushEnv.
[[nodiscard]] KXStatus KXKernelIniOpen(const char* name);
void KXKernelIniClose();
void KXKernelIniReset();  // drops every text: the kernel has stopped
void KXIniPushEnv(KXIni& save);
int KXKernelIniGetStr(const char* section, const char* key, const char* fallback, char* out,
                      size_t size);
int32_t KXKernelIniGetLong(const char* section, const char* key, int32_t fallback);
bool KXKernelIniGetBool(const char* section, const char* key, bool fallback);
bool KXKernelIniHasSection(const char* name);

namespace kernel {

// The full name under which KXIniOpen finds a file and KXIniSave writes it; that of the current
// directory when there is none yet.
std::string IniFileName(const char* name);
// Makes a text the top of the kernel's configuration, as KXKernelIniOpen does with the named file;
// KXKernelIniClose drops it. For texts that do not come from an ini file, or not yet.
void KernelIniPush(KXIni ini, std::string_view full_name);

// A view on a text given as it is: for settings that arrive by message and for tests.
KXIni IniFromText(std::string_view text);
// A view on a copy of the text, for edits that others must not see.
KXIni IniCopy(const KXIni& ini);
// The whole text, lines ended by a line feed.
std::string IniToText(const KXIni& ini);
// The bytes of a file from which the same text is read.
std::string IniFileText(const KXIni& ini);
// Tells the whole text from others. It is worked out once for a text that nobody changes.
uint64_t IniFingerprint(const KXIni& ini);

// Replaces a value by these lines; without any the key goes.
[[nodiscard]] KXStatus IniSetLines(KXIni& ini, const char* section, const char* key,
                                   const std::vector<std::string>& lines);
// Takes no longer for thousands of keys than for one.
[[nodiscard]] KXStatus IniDeleteKeys(KXIni& ini, const char* section,
                                     const std::vector<std::string>& keys);

// The first line of a value of any length, and whether the key is there.
std::string IniValue(KXIni& ini, const char* section, const char* key,
                     std::string_view fallback = {}, bool* found = nullptr);
// All lines of a value; empty when the key is absent.
std::vector<std::string> IniLines(KXIni& ini, const char* section, const char* key);
std::vector<std::string> IniSections(const KXIni& ini);
std::vector<std::string> IniKeys(const KXIni& ini, const char* section);

}  // namespace kernel
