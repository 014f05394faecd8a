// Makes the matches that the framework reads from what the search left: the engine's block is
// decoded, and each match gets its letter, its final address and its information.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

// Can be repeated for another layout. After a failure there are no matches; an interactive search
// that ran out of time gives -8711, one that found too many -8712.
[[nodiscard]] KXStatus MakeMatches(SLCInstance& instance);

}  // namespace search_client
