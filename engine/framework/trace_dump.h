// The whole state of a search as an HTML page, for developers. The setting AppTraceLevel asks for
// it.
#pragma once

#include <cstdint>

struct UFInstance;

namespace framework {

inline constexpr uint16_t kStepDump = 3;    // after each move of a search
inline constexpr uint16_t kDetailDump = 4;  // within a move

// Costs one test while the trace level is below `level`.
void TraceDump(const UFInstance& instance, const char* tag, uint16_t level = kStepDump);

}  // namespace framework
