// What the old layouts' element codes and extra data items are called now. A translation is a list
// with blanks between its elements; an empty one stands for one empty item.
#pragma once

#include <optional>
#include <string_view>

namespace migration {

inline constexpr size_t kOldCodeLength = 4;

// By the token's first four characters: "TOWN" and "Township" give "L21".
std::optional<std::string_view> NewAddressElements(std::string_view token);
// By the whole token: "GRID.Easting" gives "GBRGRD.RawEast", "GRID" that set's usual items.
std::optional<std::string_view> NewAddenzaItems(std::string_view token);

}  // namespace migration
