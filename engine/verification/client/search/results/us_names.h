// Certified addresses of the United States come in capitals, with codes for state and county. They
// get their names here, and mixed case by the data set's word lists: "ISLE OF PALMS" becomes
// "Isle of Palms", "MCDONALD" "McDonald" and "21ST" "21st".
#pragma once

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/client/search/client_settings.h"

namespace search_client {

void SLCTranslateUSNames(const ClientSettings& settings, LL2Data& data);

// The language is a dialling code in three digits; "044" has a few rules of its own.
std::string SLCUSCaseProcessing(const settings::ClientRecord& record, std::string_view language,
                                std::string_view text, const DDFElementCode& element);

}  // namespace search_client
