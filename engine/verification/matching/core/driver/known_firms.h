// Typed names by which the data have a firm or building, though they were not looked for as such.
#pragma once

#include <vector>

struct SLGInstance;

namespace protocol {
struct UnusedItem;
}

namespace matching {

// Whether a name that the best match lacks may be no person's, as the data have a firm or building
// that is called so: "Tesco", or the Seaview of "Kim Other, Seaview". "J Rose" is a person,
// whatever else is called Rose.
bool HasFirmAsPerson(SLGInstance& instance);

// Marks what is left over of places: the "Sample Bakery" of "40 High Street, Anytown, Sample
// Bakery".
void MarkKnownFirms(SLGInstance& instance, std::vector<protocol::UnusedItem>& unused);

}  // namespace matching
