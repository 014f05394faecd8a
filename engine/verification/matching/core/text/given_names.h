// The given names of those after whom streets are named, as scoring compares them: see
// engine/indexes/given_names.h.
#pragma once

#include <string>
#include <string_view>

namespace matching {

// Whether one or two letters stand before another word of the typed text.
bool HasShortWord(std::string_view typed);

// Writes the name with its given names as short as they were typed: "V Hugo" for Victor Hugo. False
// when none of them was shortened. The last word of a name is never taken for one.
bool ShortenGivenNames(std::string_view name, std::string_view typed, std::string& shortened);

// Writes the name without the words that were not typed, "Rue Hugo" for Rue Victor Hugo. The type
// in front, if it has one, stays. False when all were typed, or its last word was not or is shorter
// than four letters.
bool LeaveOutGivenNames(std::string_view name, bool has_type, std::string_view typed,
                        std::string& shortened);

}  // namespace matching
