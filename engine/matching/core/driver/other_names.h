// Slips that are none: the best match forgives a letter, but what was typed exists as well.
#pragma once

struct SLGInstance;

namespace matching {

// Whether the stages have met the very street or postcode that was typed elsewhere than at the best
// match. "3 Hill Street, Anytown" with the postcode of Mill Street is such an input: either may be
// meant. A further postcode of the best match's own street leads to the same door, and does not
// count.
bool SLGBestHasOtherName(SLGInstance& instance);

}  // namespace matching
