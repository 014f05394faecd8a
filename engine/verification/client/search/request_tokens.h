// From the tokeniser's first cut to the tokens of the request.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

// Runs the tokeniser's rules and the client's own, in the order that the country needs.
[[nodiscard]] KXStatus SLCPrepareTokens(SLCInstance& instance);

// Settles what each token may be and puts it into instance.request. False when there is nothing
// that the engine could search.
bool SLCEncodeTokens(SLCInstance& instance);

std::string SLCApplySubstitutions(const ClientSettings& settings, std::string_view text);

}  // namespace search_client
