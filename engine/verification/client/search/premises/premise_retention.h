// Premise text that the data does not have, such as the floor and unit "#05-12" of Singapore. The
// data set's retention patterns cut it out before the search: a simple pattern keeps it aside, a
// splitting one makes tokens of it that can only be one element each. One pattern applies at most.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

[[nodiscard]] KXStatus SLCRetainPremises(SLCInstance& instance);

// Puts into the address what the search did not find in it.
void SLCRetainPremiseForSingapore(const SLCInstance& instance, SLCMatch& match);

}  // namespace search_client
