// The short forms of states and provinces, by which North Americans end an address.
#pragma once

#include <string_view>

struct DDFCommonRecord;

namespace tokeniser {

// Whether a word is a code ("NY", "N.Y.", "N.-B."), or the beginning or the initials of a name with
// a point behind them: "Calif.", "Qué.", "P.Q.".
bool IsShortRegion(const DDFCommonRecord& common, std::string_view word);

}  // namespace tokeniser
