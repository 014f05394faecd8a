// A finished match in the forms that the framework carries to the caller.
#pragma once

#include "engine/verification/client/search/match.h"

namespace search_client {

// Only interactive searches have a status.
void SLCBuildMatchInformation(std::optional<protocol::ResultStatus> status, SLCMatch& match);

// The five numbers of each line: 1 a whole token or 2 a part; 1 of the address or 2 of a name;
// 1 before what matched or 2 behind it; whether it is a "care of"; whether it is the letter of a
// house number.
void ListUnusedInput(SLCMatch& match);

}  // namespace search_client
