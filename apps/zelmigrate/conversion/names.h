// The old layouts' name definitions. Between "PERS~" and "~" stand T (title), F (forename), 1 and 2
// (initials) and S (surname); an initial or the surname may bring a character to be written behind
// it. So "PERS~T 1.2.S~" printed "Mr A.B.Sample", and becomes N23 N21 N22 N11 with "." as the
// layout's character after an initial.
#pragma once

#include <string>
#include <string_view>

#include "apps/zelmigrate/conversion/layout.h"

namespace migration {

inline constexpr std::string_view kNameStart = "PERS~";
inline constexpr char kNameEnd = '~';

// The new elements, with blanks between them.
std::string MIGConvertName(Layout& layout, std::string_view definition);

// The layout asks for a whole forename. False, with a warning, when it has the initial already.
bool UseForename(Layout& layout);

}  // namespace migration
