// Text files from elsewhere come in Windows-1252 or, from newer editors, in UTF-8.
#pragma once

#include <string>

namespace kernel {

// The text of such a file in Windows-1252, without a byte-order mark.
std::string PlainText(std::string content);

}  // namespace kernel
