// The stage CSM, for the United States. It goes straight to the typed ZIP code and lists the
// streets there that begin with some words of the input. For "12 Old Mill Rd" it tries "12",
// "12 Old", "Old Mill Rd", "Old Mill", "Mill" and "Mill Rd", so it needs no commas. Without a ZIP
// code, or with that of another city, it does the same below the typed city.
//
// Two kinds of address are accepted as they were typed, without asking the data: one in a street of
// the early-warning files, and one with a ZIP code that a single firm has to itself.
#pragma once

#include <optional>
#include <string_view>

#include "kernel/types.h"

struct SLGInstance;

namespace matching {

// Outcome of the stage: the input is the match, and no later stage may look for a better one.
inline constexpr KXStatus kAcceptedAsTyped = 1;

}  // namespace matching

// Does nothing for other countries.
[[nodiscard]] KXStatus SLGCsmSearch(SLGInstance& instance);

// Takes the next word off the text. A number belongs to the word before it ("Route 66"), and a
// closing s is dropped, since "Mills Ln" is often typed for Mill Ln.
std::optional<std::string_view> SLGCsmNextWord(std::string_view& text);
