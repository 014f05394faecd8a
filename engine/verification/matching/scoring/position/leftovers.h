// What the input that matched nothing says against a candidate. It does not lower the score; it
// raises flags, and the deficit for these keeps a match from the highest confidence. For the record
// "12 High Street, Anytown":
//
//   12 High Street, Anytown, Nowhere    kUnusedText                                            20
//   12 High Street, Rear, Anytown       kUnusedText, which costs more between two matches      30
//   12B High Street, Anytown            the same, and the B is kept as a letter item           30
//   Flat 7, 12 High Street, Anytown     kUnusedText, kLeadingNumber and kTextBeforePremise     40
#pragma once

#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/core/types/match.h"

// Adds to the match's flags and letters by its sorted map, and gives the deficit. With `every_gap`
// numbers are also sought where NumberAssociation says that none of the premise's can stand.
uint16_t SLGScoreUnmatchedInput(const SLGInstance& instance, const LL2Data& record, SLGMatch& match,
                                matching::MaskKind kind = matching::MaskKind::kAddress,
                                bool every_gap = false);

// Letters are equal whatever their case. A list that is full takes no more.
void SLGAddLetterItem(std::vector<protocol::LetterItem>& letters, const protocol::LetterItem& item);
void SLGRemoveLetterItem(std::vector<protocol::LetterItem>& letters,
                         const protocol::LetterItem& item);
