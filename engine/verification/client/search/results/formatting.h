// Puts the records of a match on the lines of the active layout.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

// The address and the one that it forwards to, with their extra data. What did not fit shows in the
// match flags; meter numbers that were typed are held against those of the data.
[[nodiscard]] KXStatus FormatMatch(const SLCInstance& instance, SLCMatch& match);

}  // namespace search_client
