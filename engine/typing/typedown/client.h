// The door of the typedown engine, number 2: people type the beginning of a place or postcode, step
// into one, and type the beginning of a street, an organisation or a PO box there. From the street
// down the framework takes over.
#pragma once

#include "engine/framework/base/engine_client.h"

[[nodiscard]] KXStatus UTDDispatch(UFEngineInformation& request);
[[nodiscard]] KXStatus UTDDispatch(UFEngineCreate& request);

namespace typedown {

// Flag of a search: entries bring the state of which a moniker is made.
inline constexpr uint32_t kWantsStates = 0x200;

}  // namespace typedown
