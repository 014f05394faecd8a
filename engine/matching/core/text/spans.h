// Stretches of the input that no element has matched, and the questions that are asked of them.
//
// The letters of a word of which something has matched are not left over. "Hihg" matches High by
// its first three letters, and its "g" is a typing error, not an unknown word. But the B of "12B"
// is left over when 12 has matched.
#pragma once

#include <span>
#include <string>

#include "engine/matching/core/types/token.h"

struct SLGInstance;

namespace matching {

using TokensView = std::span<const SLGToken>;

// From an offset in one token up to, but without, an offset in the same or a later token.
struct InputSpan {
  size_t first_token = 0, from = 0;
  size_t last_token = 0, to = 0;
};

inline InputSpan SpanBefore(const SLGMapEntry& entry) {
  return {0, 0, entry.token, entry.characters.first};
}
inline InputSpan SpanBetween(const SLGMapEntry& left, const SLGMapEntry& right) {
  return {left.token, left.characters.last + size_t{1}, right.token, right.characters.first};
}
inline InputSpan SpanAfter(const SLGMapEntry& entry, TokensView tokens) {
  return {entry.token, entry.characters.last + size_t{1}, tokens.size() - 1,
          tokens.back().text.size()};
}

// What the span holds of one of its tokens.
std::string_view SpanTextIn(TokensView tokens, size_t token, const InputSpan& span);

// Looks at the characters of a token from an offset up to, but without, another.
using SpanTest = bool (*)(const SLGInstance&, const SLGToken&, size_t from, size_t to);

// Singapore retains a token that is only a floor or a unit, so it need not count as left over.
enum class FloorTokens { kTest, kPassOver };
bool IsFloorOrUnitToken(const SLGInstance& instance, const SLGToken& token);

}  // namespace matching

// Whether the test holds for the span's characters in some token that may be an element.
bool SLGForEachTokenSpan(const SLGInstance& instance, matching::TokensView tokens,
                         const matching::InputSpan& span, matching::SpanTest test,
                         matching::FloorTokens floors = matching::FloorTokens::kTest);

// Sets the text to the span's characters, with nothing between those of two tokens.
void SLGCopySpanText(matching::TokensView tokens, const matching::InputSpan& span,
                     std::string& text);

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
