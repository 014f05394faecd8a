// What a New Zealand match takes over from the input, by the client's options. Where a mapping or a
// text is missing, nothing is changed.
#pragma once

struct SLGInstance;
struct SLGMatch;

// RetainInputSuburb: the suburb becomes what was typed between the street and the town. The result
// is whether it has.
bool SLGNzCorrectTown(const SLGInstance& instance, SLGMatch& match);
// The flat is written as the 2 of "2/14": when it was typed so, or always with ConvertUnitFormat.
void SLGNzCorrectPremiseRange(const SLGInstance& instance, SLGMatch& match);
// Puts the words back into the tokens that the client's filters have replaced, and moves the maps
// of all matches along.
void SLGNzRestoreInputWords(SLGInstance& instance);
