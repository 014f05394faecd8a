// Text files from elsewhere come in Windows-1252 or, from newer editors, in UTF-8. Some old ones
// wrote UTF-16, which they called Unicode.
#pragma once

#include <string>
#include <string_view>

namespace kernel {

// Some editors begin a file in UTF-8 with this mark, which would hide the first thing in it.
std::string_view WithoutByteOrderMark(std::string_view content);

// UTF-16, which always has a mark, becomes UTF-8, mark and all; other files stay as they are.
std::string FromUtf16(std::string content);

// The text of such a file in Windows-1252, without a byte-order mark.
std::string PlainText(std::string content);

// The same for settings, which are UTF-8 only when the mark says so. A line with a character that
// Windows-1252 lacks keeps its bytes: it may name a folder.
std::string SettingsText(std::string content);

}  // namespace kernel
