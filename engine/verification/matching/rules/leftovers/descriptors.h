// Settles the blocks that say by their words what they are. In "Résidence Les Pins, 12 bis rue de
// la Paix" RESIDENCE begins a phrase that is no postal element, and RUE one that is a street; the
// number beside that street is then the house number, and BIS its suffix.
#pragma once

#include "engine/verification/matching/rules/leftovers/text_blocks.h"

struct SLGInstance;

namespace matching {

// Both split blocks where a phrase or a number begins or ends.
void SettleDescriptorPhrases(const SLGInstance& instance, TextBlocks& blocks);
void SettleHouseNumber(const SLGInstance& instance, TextBlocks& blocks);

}  // namespace matching
