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

// Where the first ending of a text begins that is meant, of "Wexcombe England" behind the town. The
// text's size if none is.
template <typename IsMeant>
size_t StartOfEnding(std::string_view text, IsMeant is_meant) {
  size_t at = kernel::WordEnd(text, 0);
  while (at < text.size() && !is_meant(text.substr(at + 1))) at = kernel::WordEnd(text, at + 1);
  return at;
}

}  // namespace lldbuild
