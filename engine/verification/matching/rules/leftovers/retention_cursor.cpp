/*
 * Walks through the stretches of input that the map does not cover, one for each call, with the
 * cursor as the only memory between calls. SLGTextNextUnmappedText lists the gaps anew each time
 * and SLGRetentionBuildText trims the next one to its text.
 */
#include "engine/verification/matching/rules/leftovers/retention_cursor.h"

#include <algorithm>
#include <tuple>

#include "engine/verification/matching/core/text/text_tools.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// False when the gap has no text.
bool SLGRetentionBuildText(const SLGInstance& instance, SLGRetentionCursor& cursor) {
  const SLGToken& token = instance.request.tokens[cursor.token];
  const bool has_own_levels = instance.options.Country().last_retained_level != 0;
  // The text of a box is only its number.
  const bool is_box =
      has_own_levels && token.IsOnly(datafiles::kPoBox) && cursor.gap.size() == token.text.size();
  const std::string_view text =
      is_box ? token.filtered_text : std::string_view(token.text).substr(0, cursor.gap.to);
  // Cuts punctuation and blanks off both ends, but lets "#" begin the text. A gap such as ", " has
  // nothing left, so `start` is not below `end`.
  const size_t end = kernel::SkipBackWhile(text, text.size(), [](char c) { return !IsAlnum(c); });
  const size_t start = SkipWhile(text, cursor.gap.from, [&](char c) {
    return !IsAlnum(c) && c != '#' && !(has_own_levels && c == '@');
  });
  if (start >= end) return false;

  // In "12B" the B follows a digit directly and is glued. Only text at the very start of the token
  // is checked against what stands behind it.
  cursor.glued = start > 0 ? !kernel::IsSpace(text[start - 1])
                           : text.size() < token.text.size() && !kernel::IsSpace(text.back());
  cursor.start = start;
  cursor.text = text.substr(start, end - start);
  return true;
}

}  // namespace
}  // namespace matching

bool SLGTextNextUnmappedText(const SLGInstance& instance, const SLGMatch& match,
                             SLGRetentionCursor& cursor) {
  using namespace matching;
  Gaps& gaps = instance.scratch.gaps;
  ListGaps(instance.request.tokens, match.map, gaps);
  for (const Gap& gap : gaps) {
    // Gaps up to the cursor's token and end are done. The position is stored before the text is
    // built, so empty gaps are not visited again.
    if (std::tuple<size_t, size_t>(gap.token, gap.to) <= std::tuple(cursor.token, cursor.next))
      continue;
    cursor.gap = gap;
    cursor.token = gap.token;
    cursor.next = gap.to;
    if (!SLGRetentionBuildText(instance, cursor)) continue;

    const std::span<const Gap> neighbours = GapsBefore(gaps, gap.right);
    cursor.left = gap.HasLeft() ? std::optional(gap.left()) : std::nullopt;
    cursor.right = gap.right < match.map.size() ? std::optional<size_t>(gap.right) : std::nullopt;
    // In "12 Top, Mews, Old High Street" only Top touches the 12 and only Old touches High.
    cursor.left_adjacent = cursor.left && &gap == &neighbours.front();
    cursor.right_adjacent = cursor.right && &gap == &neighbours.back();
    return true;
  }
  return false;
}
