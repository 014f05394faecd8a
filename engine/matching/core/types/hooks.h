// The calls that lead against the order of the engine's layers, from the finders and the scoring to
// the driver and the country rules. They are declared here so that no header has to look downwards.
#pragma once

#include <string_view>

#include "kernel/types.h"

struct SLGInstance;

// Tells the client what the search is doing, and stops the search when the client has sent anything
// or has gone. Nothing is sent once the search has stopped.
void SLGCheckTermination(SLGInstance& instance, std::string_view progress);

// Stops the search when its time is over. The result is whether it has stopped, for any reason.
bool SLGSearchTimedOut(SLGInstance& instance);

// Whether the best match is so good that the running stage need not go on.
bool SLGIsSearchComplete(SLGInstance& instance);
