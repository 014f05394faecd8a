// The short forms of states, provinces and counties, by which people end an address.
#pragma once

#include <string>
#include <string_view>

struct DDFCommonRecord;

namespace tokeniser {

// The code of today for "B.C.", "N.-B." and, of those that are still written, "PEI".
std::string RegionCode(std::string_view text);

// Whether the text shortens each word of a region's name ("Alta.", "Qué", "W. Va.") or has their
// initials ("P.Q.", of the Province of Quebec).
bool ShortensRegion(std::string_view text, std::string_view name);

// The code of the state or province that the text stands for: it is a code, or with a point a
// shortened name. Empty for any other text; else a part of `common`.
std::string_view FindShortRegion(const DDFCommonRecord& common, std::string_view text);

}  // namespace tokeniser
