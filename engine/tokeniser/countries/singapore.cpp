// Addresses in Singapore often name no town, so their last token may be the street or the building.
#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

KXStatus TOKDispatch(TOKRulesSGP& request) {
  constexpr uint32_t kAnythingButFirms =
      ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox, datafiles::kPlace);
  return kernel::AtDoor([&] {
    TOKTokenBlock& block = request.instance->block;
    for (size_t index = block.tokens.size(); index-- > 0;) {
      TOKToken& token = block.tokens[index];
      const bool is_postcode =
          token.Objects() == ObjectBit(datafiles::kPostcode) || block.postcode.token == index;
      if (token.consumed || is_postcode) continue;

      if (token.determined.IsUnrestricted() && !kernel::EqualNoCase(token.text, "Singapore")) {
        AddElements(token.determined, *request.instance->elements, kAnythingButFirms);
      }
      break;
    }
    return 0;
  });
}
