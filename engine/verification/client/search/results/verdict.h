// The end of a search's trace: how sure the answer is, and what holds it back.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

void TraceVerdict(const SLCInstance& instance);

}  // namespace search_client
