/*
 * Finds premise entries that were matched to the number of a floor and either moves them to an
 * equal number elsewhere in the input or reports them. Both public functions rest on the same
 * test: the entry ends in a digit, a floor word belongs to it, and nothing in the map covers that
 * word.
 */
#include "engine/matching/scoring/position/floors.h"

#include <algorithm>

#include "engine/matching/core/text/word_lists.h"
#include "engine/matching/core/types/instance.h"
#include "engine/matching/scoring/elements/element_work.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace matching {
namespace {

// Both ends of a span are inclusive, so sharing a single character is an overlap.
bool IsMapped(MapView map, size_t token, Span characters) {
  return std::ranges::any_of(map, [&](const SLGMapEntry& entry) {
    return entry.token == token && entry.characters.first <= characters.last &&
           entry.characters.last >= characters.first;
  });
}

bool IsFloorNumber(const SLGInstance& instance, MapView map, const SLGMapEntry& entry) {
  const std::string_view text = instance.request.tokens[entry.token].text;
  if (entry.element.object != datafiles::kPremise ||
      !kernel::IsDigit(kernel::CharAt(text, entry.characters.last)))
    return false;
  const std::optional<Span> floor = FloorWordOf(instance, text, entry.characters);
  // Once the floor word is itself matched, the number is no longer taken to be misplaced.
  return floor && !IsMapped(map, entry.token, *floor);
}

// Whether the entry could be moved to another unit of the token.
bool MoveWithin(const SLGInstance& instance, MapView map, size_t token, SLGMapEntry& entry) {
  const Tokens& tokens = instance.request.tokens;
  // Only the first unit of the entry is compared, so callers pass entries of exactly one unit.
  const InputUnit& own = tokens[entry.token].units.units[entry.input_span.first];
  const std::vector<InputUnit>& units = tokens[token].units.units;
  for (size_t unit = 0; unit < units.size(); ++unit) {
    const Span place = units[unit].characters;
    // The entry's present place counts as mapped, so it cannot be moved onto itself.
    if (units[unit].equivalence != own.equivalence || IsMapped(map, token, place) ||
        FloorWordOf(instance, tokens[token].text, place))
      continue;
    entry.token = static_cast<uint8_t>(token);
    entry.characters = place;
    entry.input_span = {static_cast<uint8_t>(unit), static_cast<uint8_t>(unit)};
    return true;
  }
  return false;
}

}  // namespace

void MoveOffFloors(const SLGInstance& instance, Map& map) {
  bool has_moved = false;
  for (SLGMapEntry& entry : map) {
    if (!IsFloorNumber(instance, map, entry) || entry.input_span.Length() != 1) continue;
    for (size_t token = 0; token < instance.request.tokens.size(); ++token) {
      const bool may_be_it = TokenMayBe(instance.request.tokens[token], entry.element);
      if (!may_be_it || !MoveWithin(instance, map, token, entry)) continue;
      has_moved = true;
      break;
    }
  }
  // Sorting inside the loop would shift the entries under the iteration.
  if (has_moved) SLGSortMap(map);
}

bool TakesFloorForPremise(const SLGInstance& instance, MapView map) {
  return std::ranges::any_of(
      map, [&](const SLGMapEntry& entry) { return IsFloorNumber(instance, map, entry); });
}

}  // namespace matching
