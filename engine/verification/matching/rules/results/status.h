// What the end of a search says about its matches as a whole.
#pragma once

struct SLGInstance;
struct SLGMatch;

// Makes place partials of the matches that hold nothing but places.
void SLGResultMarkPlaceOnly(SLGInstance& instance);
// Sets `search.result_status` and the word scores of the matches.
void SLGResultSetMatchStatus(SLGInstance& instance);
// The average score of the input's units, of which those that matched nothing count 0. For a
// partial match the input before the first mapped element is left out: it could not have matched.
void SLGResultWordScore(const SLGInstance& instance, SLGMatch& match);
