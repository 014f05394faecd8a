// Other ways to write a name that was typed, for a text with which no name of the data begins.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/records/brenvik_record.h"

namespace typedown {

// The likeliest first:
//   station rd     Station Road      as the filters of the data set have it
//   west street    W St, west St     the first word may be one that stays
//   webster ro     webster Rd        the last word may still be being typed
//   saint albans   St albans         and the other way round
std::vector<std::string> OtherSpellings(const DDFBrenvikRecord& filters, std::string_view typed);

}  // namespace typedown
