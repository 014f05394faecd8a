// The steps from a decoded match to its final address, in their order.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

// For a pick list it leaves out all that needs the lines of the address.
[[nodiscard]] KXStatus SLCFinishMatch(const SLCInstance& instance, SLCMatch& match);

}  // namespace search_client
