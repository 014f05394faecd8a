#include "engine/verification/matching/core/types/match_map.h"

#include <algorithm>

namespace matching {

const SLGMapEntry* FindEntry(MapView map, const DDFElementCode& element) {
  const auto found =
      std::ranges::find_if(map, [&](const SLGMapEntry& entry) { return EntryIs(entry, element); });
  return found != map.end() ? &*found : nullptr;
}

const SLGMapEntry* FindEntryOfObject(MapView map, uint16_t object) {
  const auto found = std::ranges::find_if(
      map, [&](const SLGMapEntry& entry) { return entry.element.object == object; });
  return found != map.end() ? &*found : nullptr;
}

}  // namespace matching

void SLGSortMap(std::span<SLGMapEntry> map, matching::MapOrder order) {
  using matching::MapOrder;
  const auto before = [order](const SLGMapEntry& a, const SLGMapEntry& b) {
    if (a.token != b.token) return a.token < b.token;
    if (order == MapOrder::kByCharacter) return a.characters.first < b.characters.first;
    return order == MapOrder::kByObject && a.element.object < b.element.object;
  };
  // By insertion: maps are short, and std::stable_sort would allocate for every candidate.
  for (auto entry = map.begin(); entry != map.end(); ++entry) {
    std::rotate(std::upper_bound(map.begin(), entry, *entry, before), entry, entry + 1);
  }
}

void SLGMapRemoveElement(matching::Map& map, const DDFElementCode& element) {
  std::erase_if(map, [&](const SLGMapEntry& entry) { return matching::EntryIs(entry, element); });
}

std::optional<uint16_t> SLGMapFindSecondWord(matching::MapView map, const DDFElementCode& element) {
  const SLGMapEntry* entry = matching::FindEntry(map, element);
  return entry != nullptr ? std::optional(entry->pass) : std::nullopt;
}

bool SLGMapFindAttribute(matching::MapView map, const DDFElementCode& element) {
  return std::ranges::any_of(map, [&](const SLGMapEntry& entry) {
    return entry.unmatched_number && matching::EntryIs(entry, element);
  });
}
