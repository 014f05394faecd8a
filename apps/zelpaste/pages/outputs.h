// The forms that list what the wizard's line can give, and set that beside the list box's entries.
#pragma once

#include "apps/zelpaste/pages/session.h"

// Asks for a depth and walks the data. Gives 0 when ghOutputText has been filled anew,
// Window::kCancelled, kTooManyOutputs or an error.
[[nodiscard]] KXStatus LSTGenerate(LSTState& state);

[[nodiscard]] KXStatus LSTRunCompareForm(LSTState& state);

namespace zelpaste {

inline constexpr char kNoOutputsYet[] = "Press Generate to list the outputs.";
inline constexpr char kCannotGenerate[] = "Unable to generate output for this pasteline";

// LSTGenerate, and a box that says why when there are no new outputs.
bool GenerateOrExplain(LSTState& state, const char* when_too_many = kCannotGenerate);

}  // namespace zelpaste
