// Judges what a configuration says in place of the data sets' own settings, in sections such as
// [Override.PickList]. What the settings mean is not known here.
#pragma once

#include "engine/transport/housekeeping/data_sets.h"

namespace housekeeping {

// -4886 when an engine's server could not read the settings of one of these maps any more, with
// which it can do so now. What the data themselves have wrong is nobody's fault here.
[[nodiscard]] KXStatus CheckOverrides(const HKHDataMaps& maps, const KXIni& edited,
                                      const KXIni& current);

// The same for the lines of AddressBook, without which no single-line search begins.
[[nodiscard]] KXStatus CheckBooks(KXIni edited, KXIni current);

}  // namespace housekeeping
