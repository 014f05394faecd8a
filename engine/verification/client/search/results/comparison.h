// How the address that was found relates to what was typed.
#pragma once

#include "engine/verification/client/search/client_settings.h"
#include "engine/verification/client/search/match.h"

namespace search_client {

void SLCSetMatchPostcodeText(DataSetKind kind, SLCMatch& match);

PostcodeAction SLCPostcodeStatus(DataSetKind kind, const SLCMatch& match, std::string_view typed);

// Says in the match flags whether the input was right, and whether the lines differ from it.
void SLCCompareOutputWithInput(const ClientSettings& settings, std::string_view input,
                               SLCMatch& match);

}  // namespace search_client
