// Refining on the client: the entries of a list that fit a typed text are copied into its
// refinement, with the premise that the text chooses in a range, and scored anew.
#pragma once

#include "engine/framework/picklist/list_context.h"

namespace framework {

// Adds what fits of the entries of `list`, of their merged duplicates and of the premises below
// their ranges to `refined`, whose matched elements are left out of the comparison. The caller
// sorts and formats it, and sets its counts.
[[nodiscard]] KXStatus RefineEntries(const ListContext& context, const UFPicklist& list,
                                     std::string_view text, UFPicklist& refined);

// "12", "12A" or "5-7" when further words follow it; else empty.
std::string_view LeadingPremise(std::string_view data_set, std::string_view text);

}  // namespace framework
