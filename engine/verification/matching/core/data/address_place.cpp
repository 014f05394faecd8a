#include "engine/verification/matching/core/data/address_place.h"

#include "engine/datafiles/records/range.h"

matching::AddressPlace matching::PlaceOfAddress(const LL2Data& record) {
  const LL2Level* deepest = nullptr;
  for (const LL2Object& object : record.objects) {
    if (object.type > datafiles::kCountry) continue;
    for (const LL2Level& level : object.levels) {
      if (deepest == nullptr || level.dwPos > deepest->dwPos) deepest = &level;
    }
  }
  if (deepest == nullptr) return {};
  if ((deepest->wAdsFlags & datafiles::kLevelMerged) != 0) {
    return {deepest->dwMergedDplPos, deepest->dwMergedRangeOffset};
  }
  return {deepest->dwPos, datafiles::ChosenMember(deepest->range)};
}
