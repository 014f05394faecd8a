#include "engine/datafiles/records/data_ref.h"

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"

namespace {

bool IsMerged(const LL2Level& level) {
  return (level.wAdsFlags & datafiles::kLevelMerged) != 0 && level.dwMergedDplPos != 0;
}

// The lowest positions are kept: those of the base data, which its companions need.
void AddPosition(LL2DataRef& reference, size_t& count, uint32_t position) {
  auto begin = reference.positions.begin();
  auto end = begin + static_cast<ptrdiff_t>(count);
  auto place = std::lower_bound(begin, end, position);
  if (position == 0 || (place != end && *place == position)) return;
  if (count + 1 < reference.positions.size()) {
    ++count;
  } else if (place == end) {
    return;
  } else {
    --end;
  }
  std::copy_backward(place, end, end + 1);
  *place = position;
}

// Whether the address proper, names aside, is one that the base data know.
bool IsBaseAddress(const LL2Data& data) {
  const LL2Level* deepest = datafiles::DeepestLevel(data, [](uint16_t object, const LL2Level&) {
    return object != datafiles::kPlaceholder && object != datafiles::kName;
  });
  return deepest != nullptr && (deepest->dwPos < data.position_limit || IsMerged(*deepest));
}

// The key of an additional set stands in a level without position; base data only have the
// country's own texts.
const LL2Tag* FindKey(const LL2Data& data) {
  const LL2Object* country = data.FindObject(datafiles::kCountry);
  if (country == nullptr) return nullptr;
  for (const LL2Level& level : country->levels) {
    if (level.dwPos == 0 && level.FindTag(1) != nullptr) return level.FindTag(1);
  }
  const LL2Tag* key = LL2FindTag(data, {datafiles::kCountry, kAnyElement, 1});
  return key != nullptr ? key : LL2FindTag(data, {datafiles::kCountry, kAnyElement, 0});
}

}  // namespace

void LL2BuildDataRef(const LL2Data& data, LL2DataRef& reference) {
  // Positions of an additional set are those of its own file, whatever sets are open beside it.
  auto in_file = [&](uint32_t position) {
    bool own = data.position_base != 0 && position >= data.position_base;
    return own ? position - (data.position_base - data.position_limit) : position;
  };
  reference = {};
  if (!IsBaseAddress(data)) reference.data_set = data.data_set;
  reference.position_limit = data.position_limit;

  size_t count = 0;
  uint32_t highest = 0;
  datafiles::ForEachLevel(data, [&](uint16_t, const LL2Level& level) {
    if ((level.wAdsFlags & datafiles::kLevelBaseEnd) != 0) reference.base_end = true;
    if ((level.wAdsFlags & datafiles::kLevelAdditionalEnd) != 0) reference.additional_end = true;
    highest = std::max(highest, level.dwPos);
    AddPosition(reference, count, in_file(level.dwPos));
    if (!IsMerged(level)) return;
    AddPosition(reference, count, level.dwMergedDplPos);
    reference.merged = reference.base_end = true;
    if (level.dwMergedRangeOffset != datafiles::kNoMember) {
      reference.range_offset = static_cast<int32_t>(level.dwMergedRangeOffset);
    }
  });
  const LL2Range* range = LL2GetRangeOfData(data);
  if (reference.range_offset < 0 && range != nullptr) {
    reference.range_offset = static_cast<int32_t>(datafiles::ChosenMember(*range));
  }
  if (const LL2Tag* key = FindKey(data)) reference.key = key->sTagData.substr(0, 3);
  if (data.FindObject(datafiles::kName) != nullptr) reference.alternative_limit = in_file(highest);
}
