/*
 * Finds, one call at a time, the next stretch of input text that a match does not account for.
 * Each call first steps past the stretch it gave last, then skips what the map covers, and finally
 * trims the new stretch and notes its neighbours. The cursor carries the position between calls,
 * while the map belongs to the caller, who may add entries to it in between.
 */
#include "engine/matching/rules/leftovers/retention_cursor.h"

#include <algorithm>

#include "engine/client/support/element_texts.h"
#include "engine/matching/core/text/text_tools.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// How many characters from there on are mapped, or repeat an element that their token has matched.
size_t SLGMapCoversPosition(const SLGInstance& instance, const SLGMatch& match, size_t token,
                            size_t at) {
  // Both ends of an entry's characters are inclusive, hence the 1: an entry for 0 to 3 covers four
  // characters from 0 and two from 2.
  for (const SLGMapEntry& entry : match.map) {
    if (entry.token == token && entry.characters.first <= at && at <= entry.characters.last) {
      return entry.characters.last + 1 - at;
    }
  }
  // The position is unmapped, but the token may name an element twice. With the first Main of
  // "Main, Main St" mapped, the second counts as covered too. "Mainland" would not, because a
  // letter follows the known text.
  const std::string_view rest = std::string_view(instance.request.tokens[token].text).substr(at);
  // This buffer is shared through the instance and overwritten here, so no caller may keep a text
  // in it across the call.
  std::string& known = instance.scratch.data_text;
  for (const SLGMapEntry& entry : match.map) {
    if (entry.token != token) continue;
    SLHGetElementText(match.data, entry.element, known);
    const bool is_repeated = !known.empty() && kernel::StartsWithNoCase(rest, known) &&
                             !IsAlnum(CharAt(rest, known.size()));
    if (is_repeated) return known.size();
  }
  return 0;
}

// On to the first character that is not covered; false when there is none.
bool SLGRetentionSkipMapped(const SLGInstance& instance, const SLGMatch& match,
                            SLGRetentionCursor& cursor) {
  const Tokens& tokens = instance.request.tokens;
  for (; cursor.token < tokens.size(); ++cursor.token, cursor.start = 0) {
    // Every turn either returns or moves on by at least one character, so the loop ends even when
    // entries overlap or run past the text.
    while (cursor.start < tokens[cursor.token].text.size()) {
      const size_t covered = SLGMapCoversPosition(instance, match, cursor.token, cursor.start);
      if (covered == 0) return true;
      cursor.start += covered;
    }
  }
  return false;
}

// Past a stretch that no rule has taken.
void SLGRetentionNextGap(const SLGMapEntry& right, SLGRetentionCursor& cursor) {
  // In "12 Rear Main" with 12 and Main mapped, a stretch at 3 is left for 8, where Main begins. If
  // the right neighbour is in a later token, the rest of this token belonged to the stretch, and
  // the walk goes on at the next token.
  const bool is_in_token = right.token == cursor.token && right.characters.first > cursor.start;
  cursor.start = is_in_token ? right.characters.first : 0;
  if (!is_in_token) ++cursor.token;
}

// Relies on the order of the map: left is overwritten by each entry in front of the cursor, and
// the first one behind it becomes right and ends the loop. Entries of tokens with an empty text
// are passed over.
void FindNeighbours(const Tokens& tokens, MapView map, SLGRetentionCursor& cursor) {
  cursor.left = cursor.right = std::nullopt;
  for (size_t i = 0; i < map.size() && !cursor.right; ++i) {
    const SLGMapEntry& entry = map[i];
    if (tokens[entry.token].text.empty()) continue;
    const bool is_behind = entry.token > cursor.token ||
                           (entry.token == cursor.token && entry.characters.first > cursor.start);
    (is_behind ? cursor.right : cursor.left) = i;
  }

  const SLGMapEntry* left = cursor.left ? &map[*cursor.left] : nullptr;
  const SLGMapEntry* right = cursor.right ? &map[*cursor.right] : nullptr;
  // A neighbour in the token before is adjacent only if it reaches that token's end: with a text
  // of 3 characters, its last must be 2. On the right, an entry in the next token must begin at 0.
  cursor.left_adjacent =
      left != nullptr && (left->token == cursor.token ||
                          (left->token + size_t{1} == cursor.token &&
                           left->characters.last + size_t{1} >= tokens[left->token].text.size()));
  cursor.right_adjacent =
      right != nullptr && (right->token == cursor.token ||
                           (right->token == cursor.token + 1 && right->characters.first == 0));
}

void SLGRetentionBuildText(const SLGInstance& instance, MapView map, SLGRetentionCursor& cursor) {
  const SLGToken& token = instance.request.tokens[cursor.token];
  // Must run before cursor.start moves below, since the neighbours are found from the start of the
  // stretch, punctuation included.
  FindNeighbours(instance.request.tokens, map, cursor);
  const bool is_american = instance.options.Is(DataSetKind::kUsa, DataSetKind::kCan);
  const bool ends_at_entry = cursor.right && map[*cursor.right].token == cursor.token;

  // The text of a box is only its number.
  const bool is_box = is_american && token.IsOnly(datafiles::kPoBox) && cursor.start == 0;
  std::string_view text = is_box ? token.filtered_text : token.text;
  if (ends_at_entry) text = text.substr(0, map[*cursor.right].characters.first);
  // In "12 (Rear) Main" with 12 and Main mapped, the text is cut at 10, the end moves back to 8
  // and the start goes from 2 to 4, which leaves "Rear". A leading # is kept, and for American
  // data an @ as well.
  const size_t end = kernel::SkipBackWhile(text, text.size(), [](char c) { return !IsAlnum(c); });
  const size_t start = SkipWhile(text, cursor.start, [&](char c) {
    return !IsAlnum(c) && c != '#' && !(is_american && c == '@');
  });
  if (start >= end) {
    cursor.text = " ";
    return;
  }

  // In 12B with 12 mapped, the text starts at 2 behind a digit and is glued. A text at the very
  // start of the token can only be glued to the entry behind it.
  cursor.glued = start > 0 ? !kernel::IsSpace(text[start - 1])
                           : ends_at_entry && !kernel::IsSpace(text.back());
  cursor.start = start;
  cursor.text = text.substr(start, end - start);
}

}  // namespace
}  // namespace matching

bool SLGTextNextUnmappedText(const SLGInstance& instance, const SLGMatch& match,
                             SLGRetentionCursor& cursor) {
  using namespace matching;
  // Only the first call skips this step. Once false has been returned the cursor may stand behind
  // the last token, so it must not be passed in again.
  if (std::exchange(cursor.started, true)) {
    if (!cursor.right) return false;
    const bool was_retained =
        cursor.start < instance.request.tokens[cursor.token].text.size() &&
        SLGMapCoversPosition(instance, match, cursor.token, cursor.start) != 0;
    // A stretch that the caller has mapped since is skipped as covered below. One that is still
    // unmapped has to be stepped over here, or the same stretch would be returned again.
    if (!was_retained) SLGRetentionNextGap(match.map[*cursor.right], cursor);
  }
  if (!SLGRetentionSkipMapped(instance, match, cursor)) return false;
  SLGRetentionBuildText(instance, match.map, cursor);
  return true;
}
