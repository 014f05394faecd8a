// What a text says again of the names that a list's entries have in common.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "engine/framework/picklist/list_context.h"
#include "engine/indexes/house_numbers/house_numbers.h"

namespace framework {

// The text with blanks for what fits these elements of the address, so that only what else was
// typed is left: the 12 of "12 high str". None where nothing fits.
std::optional<std::string> WithoutNamesOf(const ListContext& context, const LL2Data& address,
                                          std::span<const DDFElementCode> elements,
                                          const house_numbers::TypedNumbers& typed,
                                          bool whole_names);

}  // namespace framework
