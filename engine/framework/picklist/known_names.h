// What a text says again of the names that a list's entries have in common.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "engine/framework/picklist/list_context.h"
#include "engine/indexes/house_numbers/house_numbers.h"

namespace framework {

// The text without what all of the list has in common: "200 Apt 5" for "200 Main St Apt 5" in the
// list of that street, and nothing for "main". None where it names nothing of it. Its last word may
// be the beginning of a name, unless only whole names are wanted. A blank at the end says that more
// was typed behind: the b of "12 b Main St" begins no other name.
std::optional<std::string> WithoutKnownNames(const ListContext& context, const UFPicklist& list,
                                             const LL2Data& address, std::string_view text,
                                             bool whole_names = false);

}  // namespace framework
