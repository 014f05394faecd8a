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

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/rules/leftovers/text_blocks.h"

// For a match that has just been stored; the states are those of its scoring. Sets its retained
// items and, with Certification, the results of the three rules of reliability. These may ask with
// the test K which of its elements were typed as something else.
void SLGTextEvaluateReliability(SLGInstance& instance, SLGMatch& match,
                                const SLGElementStateTable& states);

// Notes in the match where its street and hamlet were typed, and whether its postcode is exempt.
matching::TextBlocks SLGTextClassifyUnmapped(const SLGInstance& instance, SLGMatch& match);

namespace matching {

// Settle the blocks that say by their words what they are, and split them where a phrase or a
// number begins or ends. In "Résidence Les Pins, 12 bis rue de la Paix" RESIDENCE begins a phrase
// that is no postal element, and RUE one that is a street; the number beside that street is then
// the house number, and BIS its suffix.
void SettleDescriptorPhrases(const SLGInstance& instance, TextBlocks& blocks);
void SettleHouseNumber(const SLGInstance& instance, TextBlocks& blocks);

}  // namespace matching
