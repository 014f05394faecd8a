// Firms and buildings in a list's field for names.
#pragma once

struct SLGInstance;

namespace matching {

// Whether a name that the best match lacks may be no person's, as the data have a firm or building
// that is called so: "Tesco", or the Seaview of "Kim Other, Seaview". "J Rose" is a person,
// whatever else is called Rose.
bool HasFirmAsPerson(SLGInstance& instance);

}  // namespace matching
