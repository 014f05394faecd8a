// What a match needs for its extra data items: the findings that built-in sets read from its
// record, and the references by which the server finds the rest.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

// Adds to the match's records the barcode text, the results of suppression sets and key finder, and
// in North America the check flags.
void AddFindings(const SLCInstance& instance, std::string_view barcode, SLCMatch& match);

// Of the address, and of the one that it forwards to.
void SLCBuildAddenzaReferences(const SLCInstance& instance, SLCMatch& match);

// Whether a forwarding address is no address of the data, but lines of text.
bool IsStoredText(const LL2Data& forwarding);

}  // namespace search_client
