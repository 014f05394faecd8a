// What the stages have left becomes an answer that promises no more than it holds.
#pragma once

struct SLGInstance;

namespace matching {

// Takes out of the best match what belongs to an address that was not typed, and lowers its
// confidence where another one may be meant. The doubts are a table in outcome.cpp.
void SettleOutcome(SLGInstance& instance);

}  // namespace matching
