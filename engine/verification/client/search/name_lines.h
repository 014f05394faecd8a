// Lists have a field for the name, and people also write the flat or the firm there: "J Specimen,
// Flat 9". Whatever can't be a person is searched for like the rest of the address, so that an
// answer without it is not sure.
#pragma once

#include <string_view>

#include "engine/verification/client/search/instance.h"

namespace search_client {

// Whether nobody is called so.
bool NamesFirmOrBuilding(const ClientSettings& settings, std::string_view text);

// Whether no title, given name or initial says that it is a person: "Sample", but not "J Sample".
bool MayNameFirm(const ClientSettings& settings, std::string_view text);

// Parts that flat from the person. The token of each is no longer one of names. A text that is
// tried as a firm may be one wherever it stands.
void TakeAddressFromNames(SLCInstance& instance);

}  // namespace search_client
