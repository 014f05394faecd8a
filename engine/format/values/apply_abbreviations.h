// Puts the texts of an abbreviation list into the value of an element: "High Street" becomes "High
// St", or the other way round where the data itself is abbreviated.
#pragma once

#include <string>
#include <string_view>

#include "engine/format/values/abbreviations.h"

namespace format {

struct AbbreviationUse {
  bool lengthen = false;  // the data has the short texts
  uint16_t variation = 0;
};

// The value still has datafiles::kNextItem between its sub-items.
void ApplyAbbreviations(const Abbreviations& list, const DDFElementCode& element,
                        const AbbreviationUse& use, std::string& value);

}  // namespace format
