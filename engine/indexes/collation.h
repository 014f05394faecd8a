// The order of the keys in the typedown and key-finder indexes: by TIXCollationWeights, so that
// case, accents, blanks and punctuation make no difference.
#pragma once

#include <string>
#include <string_view>

// 0 when the search text is a beginning of the key, else negative when it sorts before the key and
// positive when after. *exact says whether it is the whole key.
int TIXCollateCompare(std::string_view search, std::string_view key, bool* exact = nullptr);
inline constexpr auto& KFSCompareKey = TIXCollateCompare;

namespace indexes {

// The weights of the characters that count. Texts are ordered as these bytes are.
std::string SortKey(std::string_view text);

// The order of whole texts: negative when `a` comes first, 0 when they count as the same.
int CompareKeys(std::string_view a, std::string_view b);

}  // namespace indexes
