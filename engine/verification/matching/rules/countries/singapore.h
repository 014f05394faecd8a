// In Singapore floor and unit are written "#05-12". The data do not know them, so what was typed
// for them is kept.
#pragma once

#include <string>

struct SLGInstance;
struct SLGMatch;

// Moves a floor and unit from the start of left-over text into the match: "05/12 BLK 7" gives the
// match "#05-12" and leaves "BLK 7". Any other text stays as it is.
void SLGCountrySGPInsertFloorUnit(const SLGInstance& instance, SLGMatch& match, std::string& text);
