// Sagora finds an address from one line that needs no commas, while it is being typed: the library
// Classifier says what the words may be, and Tarquesh searches each of its cuts. The second
// engine only classifies, and gives the likeliest cut as its one result.
#pragma once

#include "engine/framework/base/engine_client.h"

namespace sagora {

inline constexpr KXStatus kKernelNotStarted = -8950;
inline constexpr KXStatus kEngineNotStarted = -8952;
inline constexpr KXStatus kWrongDataSet = -8953;
inline constexpr KXStatus kInvalidConstraint = -8956;

}  // namespace sagora

[[nodiscard]] KXStatus ITMDispatch(UFEngineInformation& request);  // for both engines
[[nodiscard]] KXStatus ITMDispatch(UFEngineCreate& request);
[[nodiscard]] KXStatus ITMClassifyDispatch(UFEngineCreate& request);
