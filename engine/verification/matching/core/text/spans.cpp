/*
 * Answers yes-or-no questions about a stretch of a token, given as half-open offsets into its
 * text. Most tests first let LeftOverText cut off the remains of partly matched words and then
 * look for a kind of character; the last two look at the raw stretch. The descriptor tests split
 * the stretch at a street descriptor and put the pieces to SLGSpanHasSignificantText. Some leave
 * the instance unused because all share the signature of SpanTest.
 */
#include "engine/verification/matching/core/text/spans.h"

#include <algorithm>
#include <optional>

#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

using kernel::IsAlnum;

namespace {

// The characters of the span, without the ends of the words that reach into it from either side.
std::string_view LeftOverText(const SLGToken& token, size_t from, size_t to) {
  const std::string_view text = token.text;
  auto is_letter = [&](size_t at) { return at < text.size() && kernel::IsAnyLetter(text[at]); };
  // With "High" matched in "Highfield", the stretch begins behind a letter and "field" is dropped.
  // Only letters are: the 12 of "A12" stays when the A has matched.
  if (from > 0 && is_letter(from - 1)) {
    while (from < to && is_letter(from)) ++from;
  }
  if (is_letter(to)) {
    while (from < to && is_letter(to - 1)) --to;
  }
  return from < to ? text.substr(from, to - from) : std::string_view();
}

struct Offsets {
  size_t from, to;
};

// The first street descriptor that is a word of the span.
std::optional<Offsets> FindDescriptorWord(const SLGInstance& instance, const SLGToken& token,
                                          size_t from, size_t to) {
  // Cutting only the end keeps the offsets those of the whole token, while nothing behind the
  // stretch can be matched.
  const std::string_view text = std::string_view(token.text).substr(0, to);
  for (size_t at = from; at < text.size(); ++at) {
    // The start of the stretch is tried whatever stands before it; later places must follow a
    // blank.
    if (at > from && !kernel::IsSpace(text[at - 1])) continue;
    if (auto word =
            SLGWordListMatchPrefix(instance.tables.shared->streetDesc.plain, text.substr(at))) {
      return Offsets{at, at + word->length};
    }
  }
  return std::nullopt;
}

}  // namespace

bool SLGSpanHasEquivalenceWord(const SLGInstance&, const SLGToken& token, size_t from, size_t to) {
  return token.postcode == PostcodeMark::kNone && kernel::HasAlnum(LeftOverText(token, from, to));
}

bool SLGSpanHasSignificantText(const SLGInstance& instance, const SLGToken& token, size_t from,
                               size_t to) {
  const std::string& skipped = instance.Settings().skipChars;
  return token.postcode == PostcodeMark::kNone &&
         std::ranges::any_of(LeftOverText(token, from, to), [&](char c) {
           return IsAlnum(c) && skipped.find(c) == std::string::npos;
         });
}

bool SLGSpanHasUnknownWord(const SLGInstance&, const SLGToken& token, size_t from, size_t to) {
  // Only digits count: a left-over "Mill" gives false, "12" gives true.
  return !token.IsPostcode() && kernel::HasDigit(LeftOverText(token, from, to));
}

bool SLGSpanHasLetterWord(const SLGInstance&, const SLGToken& token, size_t from, size_t to) {
  return kernel::HasLetter(LeftOverText(token, from, to));
}

bool SLGSpanHasTextAroundDescriptor(const SLGInstance& instance, const SLGToken& token, size_t from,
                                    size_t to) {
  const std::optional<Offsets> descriptor = FindDescriptorWord(instance, token, from, to);
  if (!descriptor) return SLGSpanHasSignificantText(instance, token, from, to);
  return SLGSpanHasSignificantText(instance, token, from, descriptor->from) ||
         SLGSpanHasSignificantText(instance, token, descriptor->to, to);
}

bool SLGSpanHasTextAfterDescriptors(const SLGInstance& instance, const SLGToken& token, size_t from,
                                    size_t to) {
  std::optional<Offsets> last;
  // Each search starts beyond the last descriptor, so the loop ends. Earlier descriptors lie in
  // the text before the last one and may count as significant there.
  while (auto next = FindDescriptorWord(instance, token, last ? last->to + 1 : from, to)) {
    last = next;
  }
  return last && SLGSpanHasSignificantText(instance, token, from, last->from);
}

bool SLGSpanEndsWithNumber(const SLGInstance&, const SLGToken& token, size_t from, size_t to) {
  while (from < to && !IsAlnum(token.text[to - 1])) --to;
  // Walks back through the last word only: "Flat 12B," passes the comma and the B and finds the 2,
  // while "12 High" stops at the blank.
  for (; from < to && IsAlnum(token.text[to - 1]); --to) {
    if (kernel::IsDigit(token.text[to - 1])) return true;
  }
  return false;
}

// An empty stretch gives true.
bool SLGTokenSpanHasNoLetters(const SLGInstance&, const SLGToken& token, size_t from, size_t to) {
  return !kernel::HasLetter(std::string_view(token.text).substr(from, to - from));
}
