// One search for one text, and the conversation with the matching engine.
#pragma once

#include <string_view>

#include "engine/verification/client/search/instance.h"

namespace search_client {

// The engine makes its instance from them, and keeps it as long as the connection.
[[nodiscard]] KXStatus SendSettings(SLCInstance& instance);

// Forgets the last search first. After a failure there are no matches.
[[nodiscard]] KXStatus SearchText(SLCInstance& instance, std::string_view text,
                                  tokeniser::CountryName country);

// Asks where the postcode of an address stands in the data; the answer is in search.looked_up.
[[nodiscard]] KXStatus SLCSendLookup(SLCInstance& instance, const LL2Data& data);

}  // namespace search_client
