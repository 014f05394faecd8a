/*
 * Follows map entries back to the typed text and on to the levels of the record. An entry names a
 * token and a stretch of its characters, first and last included, and an element. Several
 * functions look at the neighbours of an entry to see where its text must stop, so the map has to
 * be in the order of the input.
 */
#include "engine/verification/matching/core/data/map_queries.h"

#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/instance.h"

namespace {

uint32_t PositionOfElement(const LL2Data& data, const DDFElementCode& element) {
  const LL2Level* own = datafiles::DeepestLevel(data, [&](uint16_t object, const LL2Level& level) {
    return matching::LevelHolds(object, level, element);
  });
  // 0 loses against any other position when the caller takes the greatest.
  return own != nullptr ? own->dwPos : 0;
}

// The input from one entry to another, with nothing between the texts of two tokens.
void CopyTextBetween(std::span<const SLGToken> tokens, const SLGMapEntry& left,
                     const SLGMapEntry& right, std::string& text) {
  text.clear();
  for (size_t token = left.token; token <= right.token; ++token) {
    const std::string_view whole = tokens[token].text;
    // Within one token both bounds apply: entries on characters 0 to 3 and 6 to 8 leave 4 and 5.
    // Entries that touch or overlap leave nothing.
    const size_t from = token == left.token ? left.characters.last + size_t{1} : 0;
    const size_t to = token == right.token ? right.characters.first : whole.size();
    if (from < to) text += whole.substr(from, to - from);
  }
}

}  // namespace

const SLGMapEntry* matching::CopyMappedText(std::span<const SLGToken> tokens, MapView map,
                                            const DDFElementCode& element, std::string& typed,
                                            std::string_view between) {
  typed.clear();
  for (size_t i = 0; i < map.size(); ++i) {
    const SLGMapEntry& entry = map[i];
    if (!matching::EntryIs(entry, element)) continue;

    const std::string& text = tokens[entry.token].text;
    // The piece may grow to the right, but not into what the next entry of the same token has
    // matched.
    size_t limit = text.size();
    if (i + 1 < map.size() && map[i + 1].token == entry.token && map[i + 1].characters.first > 0) {
      limit = std::min<size_t>(limit, map[i + 1].characters.first);
    }
    // Letters and digits behind the match belong to it: an entry for the 12 of "12A" gives "12A".
    size_t end = entry.characters.last + 1;
    while (end < limit && matching::IsAlnum(text[end])) ++end;
    if (entry.characters.first >= text.size()) continue;

    // So that "Passefield" is not found to be one letter from Elm.
    const bool follows_entry = i > 0 && map[i - 1].token == entry.token;
    // Growing to the left stops behind the previous entry of the same token.
    const size_t floor = follows_entry ? map[i - 1].characters.last + size_t{1} : 0;
    size_t start = entry.characters.first;
    // Only letters are joined on this side, so an entry for the B of "12B" does not draw in the
    // 12.
    while (start > floor && kernel::IsAnyLetter(text[start]) &&
           kernel::IsAnyLetter(text[start - 1])) {
      --start;
    }
    if (!typed.empty()) typed.append(between);
    typed.append(text, start, end - start);
  }
  // The entry is returned even if no text was copied, so null means not mapped, and an empty
  // `typed` does not.
  return FindEntry(map, element);
}

std::optional<matching::MappedText> SLGMapGetInputText(std::span<const SLGToken> tokens,
                                                       matching::MapView map,
                                                       const DDFElementCode& element) {
  matching::MappedText found;
  const SLGMapEntry* first = matching::CopyMappedText(tokens, map, element, found.text);
  if (first == nullptr) return std::nullopt;
  found.first_entry = first - map.data();
  for (const SLGMapEntry& entry : map) {
    // Each further entry overwrites the token, so the last one stays.
    if (matching::EntryIs(entry, element)) found.token = tokens[entry.token].index;
  }
  return found;
}

std::string SLGMapTextBefore(std::span<const SLGToken> tokens, matching::MapView map,
                             const DDFElementCode& element) {
  std::string before;
  // The search skips the first entry, because entry[-1] below needs one before it.
  const SLGMapEntry* entry = map.empty() ? nullptr : matching::FindEntry(map.subspan(1), element);
  if (entry != nullptr) CopyTextBetween(tokens, entry[-1], *entry, before);
  return before;
}

matching::DeepestItem SLGMapDeepestItem(const SLGInstance& instance, const LL2Data& data,
                                        matching::MapView map) {
  const bool notes_premises = instance.options.Country().units_are_named;
  matching::DeepestItem deepest;
  for (const SLGMapEntry& entry : map) {
    // The greatest position counts, whatever the order of the entries. An element that the record
    // lacks adds 0.
    deepest.position = std::max(deepest.position, PositionOfElement(data, entry.element));
    if (notes_premises && entry.element.object == datafiles::kPremise) {
      deepest.has_premise |= entry.element.level == 0;
      deepest.has_sub_premise |= entry.element.level == 1;
    }
  }
  return deepest;
}

uint16_t SLGMeasureSplitElementGaps(const SLGInstance& instance, matching::MapView map) {
  size_t sum = 0;
  for (auto entry = map.begin(); entry != map.end(); ++entry) {
    const DDFElementCode& element = entry->element;
    if (!DDFSearchElementList(instance.Settings().SubItemDistanceCount, element)) continue;
    // The next entry with a different sub-item counts; repeats of the same one are passed over.
    // Sub-items 0, 1 and 2 in that order give two gaps.
    const auto next = std::find_if(entry + 1, map.end(), [&](const SLGMapEntry& other) {
      return matching::EntryIs(other, matching::WholeElement(element)) &&
             other.element.item != element.item;
    });
    if (next == map.end()) continue;

    // The text is needed just for its length, so it goes into the instance's shared buffer and
    // overwrites what was there.
    std::string& between = instance.scratch.input_text;
    CopyTextBetween(instance.request.tokens, *entry, *next, between);
    const size_t gap = between.size();
    const size_t later = next->characters.Length();
    // A gap of 10 before a sub-item of 4 characters adds 6; a gap of 3 before the same one adds 3.
    sum += gap > later ? gap - later : gap;
  }
  return static_cast<uint16_t>(sum);
}
