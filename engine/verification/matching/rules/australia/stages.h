// The Australian search does not run the stages of the settings but a sequence of its own, which
// asks for less at each stage and ends at the first that accepts an address.
//
//   0  exact       the typed locality and postcode
//   1  alias       the same streets, by their other names
//   2  bordering   the localities that list the typed one as their neighbour
//   3              their streets, by their other names
//   4  tolerant    typing errors, and stepping down from the place; the best candidate wins
//   5  group       with Certification: the identifier of a whole street or kind of box
//   6  locality    and that of a whole locality
//
// Stages 0 to 3 do not compare candidates. They accept the one that passes the stage's StopAt, and
// none when two do. So "230 Creek Road, Sampleton NSW 2998" finds nothing in stages 0 and 1, as
// Sampleton has no such street, and stage 2 accepts it in Exampleton next door.
#pragma once

#include "kernel/types.h"

struct SLGInstance;

// Settings with fewer stages end the sequence early.
[[nodiscard]] KXStatus SLGAusSearchStages(SLGInstance& instance);

// Whether the running stage need not go on.
bool SLGCountryAUSMayStopSearch(const SLGInstance& instance);
