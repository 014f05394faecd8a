// The settings UnusedTextInsertion and RetainUnused keep input that matched nothing by where it
// stands: between the input for two elements, or before that for the first. With the entry
// "B:P11,S11,10,1,P12,0", the B of "12B High Street" at number 12 becomes the element P12.
//
// The text is taken in pieces: the end of the first element's token, whole tokens, and the start of
// the second element's token. The match's map must be sorted; pieces for which it has no room are
// left.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// Bits of settings::UnusedText::flags.
struct UnusedTextFlags {
  static constexpr uint16_t kLastNumber = 0x1;  // of all before the element, only that is kept
  static constexpr uint16_t kWithinWord = 0x2;  // the text may begin right behind a number
  static constexpr uint16_t kWholeTokens = 0x4;
  static constexpr uint16_t kSingleLetter = 0x8;  // a letter that stands alone is all that is kept
  static constexpr uint16_t kUpToStreetType = 0x10;
  static constexpr uint16_t kOnlyWhenSure = 0x20;  // in matches of the highest confidence
};

}  // namespace matching

// Stores nothing when there are more pieces than the entry allows.
void SLGTextInsertUnmatched(SLGMatch& match, const SLGInstance& instance,
                            const settings::TextInsertion& entry);
// Takes as many pieces as the entry allows, unless the match has the target element.
void SLGTextRetainUnused(const settings::UnusedText& entry, const SLGInstance& instance,
                         SLGMatch& match);

// All entries of the one setting or the other, for the best match and its alternatives.
void SLGTextInsertUnmatchedAll(SLGInstance& instance);
void SLGTextRetainUnusedAll(SLGInstance& instance);
