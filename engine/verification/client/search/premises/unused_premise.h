// Where the data knows a street but not its houses, an unused number beside the street is taken for
// the premise.
#pragma once

#include "engine/verification/client/search/client_settings.h"
#include "engine/verification/client/search/match.h"

namespace search_client {

// Moves the text from the match's unused input to its retained_premise.
void SLCRetainUnusedPremise(const ClientSettings& settings, SLCMatch& match);

// The length of the entry that the text begins with, as a whole word and in any case.
std::optional<size_t> SLCFindResourcePrefix(const settings::Words& entries, std::string_view text);

}  // namespace search_client
