// Text files from elsewhere come in Windows-1252 or, from newer editors, in UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace kernel {

// Some editors begin a file in UTF-8 with this mark, which would hide the first section of
// settings.
std::string_view WithoutByteOrderMark(std::string_view content);

// The text of such a file in Windows-1252, without a byte-order mark.
std::string PlainText(std::string_view content);

}  // namespace kernel
