// What the end of a search says about its matches as a whole.
#pragma once

struct SLGInstance;

// Makes place partials of the matches that hold nothing but places.
void SLGResultMarkPlaceOnly(SLGInstance& instance);
// Sets `search.result_status` and the word scores of the matches.
void SLGResultSetMatchStatus(SLGInstance& instance);
