// What there is to choose from in the server's file: countries, their layouts, and a layout's
// lines.
#pragma once

#include "apps/zelpaste/logic/state.h"

void LSTBuildCountryList(LSTState& state);
// The layouts that the editor has set up for the chosen country.
void LSTBuildLayoutList(LSTState& state);
void LSTBuildPasteLineList(LSTState& state);

namespace zelpaste {

// Of the chosen country. A failure is only logged: lines then have plain names, and none is judged.
void LoadDataSetSettings(LSTState& state);

// The lines of the chosen layout that do, or do not, paste into a list box.
std::vector<LSTPasteLine> PasteLinesWhere(const LSTState& state, bool converted);

}  // namespace zelpaste
