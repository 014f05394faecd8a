// The words at both ends of a name.
#pragma once

#include <string_view>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace lldbuild {

inline std::string_view FirstWord(std::string_view name) {
  return name.substr(0, kernel::WordEnd(name, 0));
}
// "Mill" for "Mill Road", and nothing for "Castlegate"
inline std::string_view WithoutLastWord(std::string_view name) {
  return kernel::Trim(name.substr(0, kernel::WordStart(name, name.size())));
}

}  // namespace lldbuild
