/*
 * Walks the tokens and the sorted map side by side and lists the stretches that no entry covers,
 * trimmed where they cut into a word. WordsOf then narrows a copy of one such gap to its
 * free-standing words.
 */
#include "engine/verification/matching/core/types/gaps.h"

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

matching::Gaps& matching::ListGaps(TokensView tokens, MapView map, Gaps& gaps) {
  gaps.clear();
  size_t next = 0;  // the first entry that is not passed yet
  for (size_t number = 0; number < tokens.size(); ++number) {
    const std::string_view text = tokens[number].text;
    const auto is_letter = [&](size_t at) {
      return at < text.size() && kernel::IsAnyLetter(text[at]);
    };
    // The ends of words that reach into the stretch from either side are no part of it.
    const auto add = [&](size_t from, size_t to) {
      to = std::min(to, text.size());
      if (from > 0 && is_letter(from - 1)) {
        while (from < to && is_letter(from)) ++from;
      } else if (is_letter(from)) {
        // Number and ending of "3rd Floor" are one word.
        const size_t digits = kernel::SkipBackWhile(text, from, kernel::IsDigit);
        // With the 3 of "3rd Floor" mapped, `from` is 1 and `digits` is 0; the step to 3 leaves "
        // Floor" without the "rd".
        if (house_numbers::StartsWithOrdinal(text.substr(digits))) from += 2;
      }
      if (is_letter(to)) {
        while (from < to && is_letter(to - 1)) --to;
      }
      if (from >= to) return;
      gaps.push_back({.token = static_cast<uint16_t>(number),
                      .from = static_cast<uint16_t>(from),
                      .to = static_cast<uint16_t>(to),
                      .right = static_cast<uint16_t>(next)});
    };

    size_t mapped = 0;  // up to there
    // `next` runs on across the tokens, so `right` is an index into the whole map even for a gap
    // at the end of a token.
    for (; next < map.size() && map[next].token <= number; ++next) {
      const SLGMapEntry& entry = map[next];
      add(mapped, entry.characters.first);
      // Entries may overlap, and a short one must not pull the mark back into text that a longer
      // one covers.
      mapped = std::max(mapped, entry.characters.last + size_t{1});
    }
    add(mapped, text.size());
  }
  return gaps;
}

matching::Gap matching::WordsOf(TokensView tokens, Gap gap, bool with_suffix) {
  const std::string_view text = tokens[gap.token].text;
  size_t from = gap.from, to = gap.to;
  const bool is_suffix = with_suffix && kernel::IsAlnum(kernel::CharAt(text, from));
  if (from > 0 && !is_suffix) from = kernel::WordEnd(text, from);
  if (to < text.size()) to = kernel::WordStart(text, to);
  gap.from = static_cast<uint16_t>(kernel::SkipBlanks(text, from));
  // When nothing is left, the end may fall before the start; the maximum makes that an empty gap,
  // where size() would otherwise wrap.
  gap.to = static_cast<uint16_t>(
      std::max<size_t>(gap.from, kernel::SkipBackWhile(text, to, kernel::IsSpace)));
  return gap;
}
