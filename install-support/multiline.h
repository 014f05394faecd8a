// Values of several lines, changed one line at a time. Lines and values may have any length.
#pragma once

#include "install-support/frame.h"

namespace install_support {

// As a compare length: two lines match when they are equal.
inline constexpr size_t kWholeLine = std::string::npos;
// As a compare length: two lines match when they are of one country.
inline constexpr size_t kCodeLength = 3;

// Whether the first characters are the same without regard to case. A line that is shorter matches
// only its equal.
bool LinesMatch(std::string_view a, std::string_view b, size_t compare_length);

// The work, trace and log lines of KXIsi_IniSetString.
[[nodiscard]] KXStatus SetValueText(KXIni* settings, const char* section, const char* keyword,
                                    const char* text);

// Puts the line in place of the first that matches, which becomes `old_line`, or else last; empty
// lines go. A keyword that is absent starts with the lines of `alternative`, which may be null and
// is never changed. An empty line does nothing.
[[nodiscard]] KXStatus UpdateMultilineEx(KXIni& settings, const char* section, const char* keyword,
                                         const char* alternative, const std::string& line,
                                         size_t compare_length, std::string* old_line = nullptr);

// Drops every line that matches. The keyword is there afterwards, if only with an empty value.
[[nodiscard]] KXStatus RemoveMultiline(KXIni& settings, const char* section, const char* keyword,
                                       const std::string& line, size_t compare_length);

}  // namespace install_support
