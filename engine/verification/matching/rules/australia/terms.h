// The terms that the Australian stages offer to the dictionary. They are chosen once for all
// stages: of "Rose House, Unit 2, 14 High Street, Sampleton, NSW, 2998" all but the first two, as
// what stands before the last premise is looked for below the street.
#pragma once

#include "kernel/types.h"

struct SLGInstance;

// False when no token may be a place or a postcode, so that no stage is worth running.
bool SLGCountryAUSSelectTerms(SLGInstance& instance);

// Makes steps of the running stage's hits, and looks below them.
[[nodiscard]] KXStatus SLGCountryAUSDictionarySearch(SLGInstance& instance);
