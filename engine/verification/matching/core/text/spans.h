// Questions that are asked of a stretch of a token that no element has matched, from an offset up
// to, but without, another. The letters of a word of which something has matched are not left over;
// see gaps.h.
#pragma once

#include "engine/verification/matching/core/types/gaps.h"

struct SLGInstance;

namespace matching {

using SpanTest = bool (*)(const SLGInstance&, const SLGToken&, size_t from, size_t to);

}  // namespace matching

// A letter or a digit is left over, in a token that is not marked as a postcode.
bool SLGSpanHasEquivalenceWord(const SLGInstance&, const SLGToken&, size_t from, size_t to);
// The same, and it is none of ScoreSkipChars.
bool SLGSpanHasSignificantText(const SLGInstance&, const SLGToken&, size_t from, size_t to);
// A number is left over, in a token that is no postcode.
bool SLGSpanHasUnknownWord(const SLGInstance&, const SLGToken&, size_t from, size_t to);
// A letter is left over.
bool SLGSpanHasLetterWord(const SLGInstance&, const SLGToken&, size_t from, size_t to);
// There is significant text besides the first street descriptor.
bool SLGSpanHasTextAroundDescriptor(const SLGInstance&, const SLGToken&, size_t from, size_t to);
// There is a street descriptor, and significant text before the last one.
bool SLGSpanHasTextAfterDescriptors(const SLGInstance&, const SLGToken&, size_t from, size_t to);
// The last word holds a digit.
bool SLGSpanEndsWithNumber(const SLGInstance&, const SLGToken&, size_t from, size_t to);
bool SLGTokenSpanHasNoLetters(const SLGInstance&, const SLGToken&, size_t from, size_t to);
