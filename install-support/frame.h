// What every export of zelinstall shares: its lines in the log and the API trace, the checks of its
// arguments, and the way to the server's configuration file. The log's wording is irregular, and
// stays so: people search for it.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "install-support/zelinstall.h"
#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/logs/api_trace.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace install_support {

using Lines = std::vector<std::string>;

// One line of the log, like printf. Never fails: a change that was saved must not be reported as
// failed for want of memory for its log line.
[[gnu::format(printf, 1, 2)]] void Log(const char* format, ...) noexcept;

// Runs the body under the function's name in the API trace, and traces what it returns.
template <typename Body>
KXStatus Traced(const char* function, Body&& body) {
  return kernel::AtDoor([&] {
    KXApiTraceFunction(function);
    return KXApiReturnLong(kernel::AtDoor(body));
  });
}

// Runs the body between the log lines "> function (subject)" and "< function = result".
template <typename Body>
KXStatus Logged(const char* function, const char* subject, Body&& body) {
  Log("> %s (%s)", function, kernel::OrEmpty(subject));
  const KXStatus status = kernel::AtDoor(body);
  Log("< %s = %d", function, status);
  return status;
}

template <typename Body>
KXStatus TracedAndLogged(const char* function, const char* subject, Body&& body) {
  return Traced(function, [&] { return Logged(function, subject, body); });
}

// A text that goes in, traced under its name. Null is empty.
std::string TextArgument(const char* name, const char* text);

// Reports and returns kNotPossible unless the caller kept the rule.
[[nodiscard]] KXStatus Require(bool is_kept, const char* rule);
inline bool IsGiven(const char* text) { return text != nullptr && *text != '\0'; }
// To the kernel no section means the one that it used last.
[[nodiscard]] inline KXStatus RequireSection(const char* section) {
  return Require(IsGiven(section), "No section");
}

// The lines of a text, empty ones included; an empty text is one empty line.
Lines LinesOf(std::string_view text);

// Makes the language whose dialling code the text holds the kernel's.
[[nodiscard]] KXStatus SelectLanguage(const char* language);

// Gives the codes that only this library has their texts.
[[nodiscard]] KXStatus RegisterOwnCodes();

// Who only looks for a file must not report that it is missing, so the kernel leaves that to those
// who need it.
[[nodiscard]] inline KXStatus ReportedIfMissing(KXStatus status, const std::string& path) {
  return status == kFileNotFound ? KXReportError(status, path) : status;
}

// KXIniOpen, for which an empty name would be an empty file.
[[nodiscard]] KXStatus OpenSettings(const std::string& path, KXIni& settings);
// The name of kxwserve.ini in a folder.
[[nodiscard]] KXStatus ConfigurationIn(const std::string& folder, std::string* path);
// OpenSettings with kConfigurationNotFound for a file that is not there.
[[nodiscard]] KXStatus OpenConfiguration(const std::string& path, KXIni& configuration);

// Opens a settings file by one of these two functions, has it changed and replaces it as a whole. A
// step that fails leaves nothing behind, and other programs wait with their changes.
using OpenFunction = KXStatus (*)(const std::string& path, KXIni& settings);
[[nodiscard]] KXStatus ChangeFile(const std::string& path, OpenFunction open,
                                  const std::function<KXStatus(KXIni& settings)>& change);

}  // namespace install_support
