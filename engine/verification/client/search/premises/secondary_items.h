// Australian flats and levels, which the data often lacks. Before the search one of them is cut out
// of its token; afterwards those that were not matched are written into the address.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

// Tokens from `limit` on are places, unless the layout says otherwise.
void SLCParseSecondaryInfo(const ClientSettings& settings, TOKTokenBlock& block, size_t limit);

// Also gives the house number its unused letter. Returns whether there was anything of the kind,
// even if it had to stay unused.
bool SLCStoreSecondaryInfo(const ClientSettings& settings, const TOKTokenBlock& block,
                           SLCMatch& match);

}  // namespace search_client
