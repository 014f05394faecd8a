// From the typed text to its matches. While these leave something to be wished for, the text is
// searched again in the other ways that it may be meant.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

// Forgets the last search first. After a failure there are no matches.
[[nodiscard]] KXStatus SLCSearch(SLCInstance& instance, const UFEngineSearch& search);

}  // namespace search_client
