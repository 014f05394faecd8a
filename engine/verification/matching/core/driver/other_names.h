// Slips that are none: the best match forgives a letter, but what was typed exists as well.
#pragma once

#include <cstdint>

struct SLGInstance;

namespace matching {

// Whether what was typed, and is not quite the best match's, is the name of another place, of
// another street in its town, or of a street or a postcode that the stages have met elsewhere. "3
// Hill Street, Anytown" with the postcode of Mill Street is such an input, and so is Harrow with a
// postcode of Harlow: either may be meant. A further postcode of the best match's own street leads
// to the same door, and does not count.
bool SLGBestHasOtherName(SLGInstance& instance);

// Whether only a house number speaks for the best match, in a street that is not the typed one,
// while the stages have met that as well. "35 Eden Walk" is not 35 Eden Street then: Eden Walk has
// no such number. A postcode, a firm or the name of a building would speak for the match.
//
// The typed one may be no street but a village: "16, Samplesbridge" is not 16 Sample Road. Gives
// the bit of that object, or 0.
uint32_t SLGBestIsInOtherStreet(SLGInstance& instance);

}  // namespace matching
