/*
 * Reads the address from the deepest level whose object type is not beyond kCountry; without one,
 * the place keeps its defaults.
 */
#include "engine/verification/matching/core/data/address_place.h"

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"

matching::AddressPlace matching::PlaceOfAddress(const LL2Data& record) {
  const LL2Level* deepest = datafiles::DeepestLevel(
      record, [](uint16_t object, const LL2Level&) { return object <= datafiles::kCountry; });
  if (deepest == nullptr) return {};
  // A merged level names its position and member in the base data, which makes it equal to the
  // base record's run.
  if ((deepest->wAdsFlags & datafiles::kLevelMerged) != 0) {
    return {deepest->dwMergedDplPos, deepest->dwMergedRangeOffset};
  }
  return {deepest->dwPos, datafiles::ChosenMember(deepest->range)};
}
