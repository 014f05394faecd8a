#include "engine/verification/matching/scoring/position/element_order.h"

#include <algorithm>
#include <optional>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using matching::MapView;
using matching::SameElement;

namespace {

constexpr uint16_t kOutOfOrderDeficit = 10;

std::optional<size_t> PlaceInOrder(const settings::ElementOrder& order,
                                   const DDFElementCode& element) {
  for (size_t place = 0; place < order.size(); ++place) {
    const DDFElementCode& listed = order[place].element;
    if (SameElement(listed, element) &&
        (listed.item == kAnyElement || listed.item == matching::ItemNumber(element))) {
      return place;
    }
  }
  return std::nullopt;
}

enum class WordPairRole { kNone, kFirst, kSecond };

WordPairRole SLGFindElementWordPair(const SLGInstance& instance, const DDFElementCode& element) {
  for (const settings::ElementWord& word : instance.options.element_words) {
    if (SameElement(word.first, element)) return WordPairRole::kFirst;
    if (SameElement(word.second, element)) return WordPairRole::kSecond;
  }
  return WordPairRole::kNone;
}

// The element that was typed so many elements further in the direction; null beyond the input.
const DDFElementCode* NeighbouringElement(MapView map, size_t index, int direction, int distance) {
  for (size_t next = index + direction; next < map.size(); next += direction) {
    const bool repeats =
        distance > 1 && SameElement(map[next].element, map[next - direction].element);
    if (!repeats && --distance == 0) return &map[next].element;
  }
  return nullptr;
}

// Either of the two streets may follow the number.
bool StandsInFor(const DDFElementCode* typed, const DDFElementCode& expected) {
  return typed != nullptr && typed->object == expected.object &&
         (expected.object == datafiles::kStreet || typed->level == expected.level);
}

// Whether the address ends with its flat, behind the town: "25 High Street, Anytown, Flat 2".
bool EndsWithFlat(const SLGInstance& instance, MapView rest) {
  const SLGMapEntry& first = rest.front();
  const std::string_view text = instance.request.tokens[first.token].text;
  const bool has_word = !kernel::IsDigit(kernel::CharAt(text, first.characters.first));
  return has_word && std::ranges::all_of(rest, [](const SLGMapEntry& entry) {
           return entry.element.object == datafiles::kPremise && entry.element.level > 0;
         });
}

}  // namespace

matching::OutOfOrder SLGMapCountOutOfOrder(const SLGInstance& instance, MapView map,
                                           uint32_t& match_flags, matching::MaskKind kind) {
  const settings::ElementOrder& order = instance.options.batch_order;
  const SLGMapEntry* first_place = matching::FindEntryOfObject(map, datafiles::kPlace);
  matching::OutOfOrder result;
  size_t highest = 0;
  bool begins_with_places = true;
  for (size_t i = 0; i < map.size(); ++i) {
    const DDFElementCode& element = map[i].element;
    const std::optional<size_t> place = PlaceInOrder(order, element);
    if (!place || element.object == datafiles::kPostcode) continue;
    begins_with_places &= element.object == datafiles::kPlace;
    if (begins_with_places) continue;
    if (*place >= highest) {
      highest = *place;
      continue;
    }
    if (EndsWithFlat(instance, map.subspan(i))) break;
    if (order[*place].element.item == kAnyElement && SameElement(element, map[i - 1].element)) {
      continue;
    }

    // "12 High Street, Sample Shoes, Anytown"
    const bool is_firm_apart =
        element.object == datafiles::kOrganisation && map[i].token != map[i - 1].token;
    if (is_firm_apart || SLGIsListedElementWord(instance, map, i)) {
      ++result.overrides;
    } else if (SLGAddMatchFlag(instance, match_flags, MatchFlags::kOutOfOrder, kOutOfOrderDeficit,
                               kind) != 0) {
      result.charged += element.object != datafiles::kPlace || &map[i] == first_place;
    }
  }
  return result;
}

bool SLGCheckElementOrder(const SLGInstance& instance, const LL2Data& record, MapView map,
                          size_t index, int direction) {
  const DDFElementCode& element = map[index].element;
  if (index > 0 && SameElement(element, map[index - 1].element)) {
    return map[index - 1].element.item >= element.item;
  }
  const settings::ElementOrder& order = instance.options.batch_order;
  const std::optional<size_t> place = PlaceInOrder(order, element);
  if (!place) return false;

  const WordPairRole role = SLGFindElementWordPair(instance, element);
  for (size_t next = *place + direction; next < order.size(); next += direction) {
    const DDFElementCode& expected = order[next].element;
    const std::optional<std::string_view> text =
        SLGFindElement(record, expected, {.non_empty = true});
    if (!text &&
        (SLGHasElement(record, expected) || !SLGHasElement(record, expected, {.ranges = true}))) {
      continue;
    }

    const DDFElementCode* beyond = NeighbouringElement(map, index, direction, 2);
    const bool is_in_order =
        StandsInFor(NeighbouringElement(map, index, direction, 1), expected) ||
        role == WordPairRole::kSecond ||
        (role == WordPairRole::kFirst && beyond != nullptr && SameElement(*beyond, expected));
    if (is_in_order) return false;
    // An element that has only alternative names is not part of the address as it is written.
    if (!text || !text->starts_with(datafiles::kNextGroup)) return true;
  }
  return false;
}

bool SLGIsListedElementWord(const SLGInstance& instance, MapView map, size_t index) {
  const SLGMapEntry& entry = map[index];
  if (index == 0) return false;
  if (entry.token >= instance.request.tokens.size()) return false;
  const std::string_view text = instance.request.tokens[entry.token].text;
  const size_t first = std::min<size_t>(entry.characters.first, text.size());
  const std::string_view typed = text.substr(first);

  // One word for a unit stands for all: what is listed for "Unit" goes for "Suite", "Workshop" and
  // "#", too.
  const auto begins_with = [&](std::string_view word) {
    if (kernel::StartsWithNoCase(typed, word)) return true;
    const bool has_word = kernel::IsAnyLetter(kernel::CharAt(typed, 0)) &&
                          kernel::IsAnyLetter(kernel::CharAt(typed, 1));
    return house_numbers::NamesUnit(*instance.options.habits, word) &&
           (has_word || kernel::Trim(text.substr(0, first)).ends_with('#'));
  };
  return std::ranges::any_of(
      instance.options.element_words, [&](const settings::ElementWord& word) {
        return SameElement(word.second, entry.element) &&
               SameElement(word.first, map[index - 1].element) && begins_with(word.word) &&
               !(word.flag && entry.equivalent_form);
      });
}
