// A map says which characters of the input matched which element of a record. What it leaves out is
// the input that a step hands on to the search below it, and that a candidate pays for.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "kernel/element_code.h"

struct SLGToken;

namespace matching {

// From the first to the last, both included.
struct Span {
  uint8_t first = 0, last = 0;

  int Length() const { return last - first + 1; }
  bool Overlaps(const Span& other) const { return first <= other.last && other.first <= last; }
  friend bool operator==(const Span&, const Span&) = default;
};

}  // namespace matching

struct SLGMapEntry {
  uint8_t token = 0;  // index into the address, name or key tokens, by the map
  uint8_t coverage_class = 0;
  int16_t score = 0;               // 0 to 100
  matching::Span characters = {};  // of the token's text
  matching::Span input_span = {};  // units of the token
  matching::Span data_span = {};   // units of the element's text
  DDFElementCode element = {};     // its item is kAnyElement for the element as a whole
  uint16_t name_number = 0;        // which of the element's names matched, from 0
  uint16_t pass = 0;
  bool equivalent_form = false;   // a number matched with another form: "Flat 3" for "3"
  bool unmatched_number = false;  // the element has a number that was not typed
};

namespace matching {

using Map = std::vector<SLGMapEntry>;
using MapView = std::span<const SLGMapEntry>;

inline bool Encloses(const SLGMapEntry& outer, const SLGMapEntry& inner) {
  return outer.token == inner.token && outer.characters.first <= inner.characters.first &&
         outer.characters.last >= inner.characters.last;
}
// Whether the entry is for that object, level and tag. A wanted item of 0 to 5 must agree too, the
// element as a whole counting as item 0; any other stands for all.
constexpr bool EntryIs(const SLGMapEntry& entry, const DDFElementCode& wanted) {
  constexpr uint16_t kHighestItem = 5;
  const DDFElementCode& own = entry.element;
  if (own.object != wanted.object || own.level != wanted.level || own.tag != wanted.tag) {
    return false;
  }
  return wanted.item > kHighestItem || wanted.item == (own.item == kAnyElement ? 0 : own.item);
}

// The first entry for the element, or for any element of the object; null without one.
const SLGMapEntry* FindEntry(MapView map, const DDFElementCode& element);
const SLGMapEntry* FindEntryOfObject(MapView map, uint16_t object);

// What decides between entries of one token.
enum class MapOrder { kByToken, kByCharacter, kByObject };

}  // namespace matching

// By token; entries that the order does not tell apart stay as they are.
void SLGSortMap(std::span<SLGMapEntry> map,
                matching::MapOrder order = matching::MapOrder::kByCharacter);

inline bool SLGMapHasElement(matching::MapView map, const DDFElementCode& element) {
  return matching::FindEntry(map, element) != nullptr;
}
void SLGMapRemoveElement(matching::Map& map, const DDFElementCode& element);

// The pass of the element's first entry.
std::optional<uint16_t> SLGMapFindSecondWord(matching::MapView map, const DDFElementCode& element);
// Whether the element has a number that was not typed.
bool SLGMapFindAttribute(matching::MapView map, const DDFElementCode& element);
