// Finds out what the input is that a French match has not taken, since the post wants it kept: the
// data knows neither every house nor every residence. At Avenue de la Gare, without a house,
//
//   Résidence Les Pins, 99 bis avenue de la Gare, 96100 Villexemple
//
// leaves three blocks to retain: the residence as text, 99 as house number and "bis" as its suffix.
// Each block starts with all the elements that its token may be. Descriptor words settle some; the
// others lose what cannot stand beside those, what the match has found elsewhere, and what would be
// out of order. One that is left with a single element which the record lacks is retained as that.
#pragma once

#include "engine/verification/matching/rules/leftovers/text_blocks.h"

struct SLGInstance;
struct SLGMatch;

// Notes in the match where its street and hamlet were typed, and whether its postcode is exempt.
matching::TextBlocks SLGTextClassifyUnmapped(const SLGInstance& instance, SLGMatch& match);
