// Scans the tree below a step for the texts of the premise stack. Addresses on a path that some
// text fits become candidates; what fits but is no address, such as a block of flats, is noted as a
// partial match. The scan knows no typing errors: "Rose Cotage" is reached by its right word.
#pragma once

#include "engine/verification/matching/scoring/descent/drilling.h"

// Works out what the instance's scans need to know of its settings.
void SLGPrepareScans(SLGInstance& instance);

// `step` is the record at the descent's position. Gives matching::kStopSearch when the search
// stops.
[[nodiscard]] KXStatus SLGScanBelowForPremises(SLGInstance& instance,
                                               const matching::Descent& descent,
                                               const LL2Data& step);
