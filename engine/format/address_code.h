// The short code of an address that a postal authority prints or scans, as the data set writes it.
#pragma once

#include <string>

#include "engine/datafiles/records/code_text.h"
#include "engine/format/formatter.h"

namespace format {

struct AddressCodeRules {
  datafiles::CodeScheme scheme = datafiles::CodeScheme::kNone;
  uint32_t parameter = 0;
};
AddressCodeRules FindAddressCodeRules(const FMTInstance& instance);

// Empty where the address has none.
std::string AddressCode(const FMTInstance& instance, const UFElementData& data, uint16_t variant);

}  // namespace format
