// The engine that finds addresses by a telephone number or another key. The key finder's client
// knows nothing of the search framework; this small engine stands between the two.
#pragma once

#include "engine/framework/base/engine_client.h"

namespace catalogue {

[[nodiscard]] KXStatus KeyFinderDispatch(UFEngineInformation& request);
[[nodiscard]] KXStatus KeyFinderDispatch(UFEngineCreate& request);

}  // namespace catalogue
