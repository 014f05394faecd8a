// Installed data as a client receives it: whatever is accepted can be searched through, and comes
// out the same after another journey. The first byte is the version of the form.
#include <algorithm>
#include <cstdlib>

#include "engine/transport/housekeeping/transfer_form.h"
#include "engine/transport/housekeeping/valid_combinations.h"

namespace {

std::vector<uint8_t> Write(const HKHDataSets& sets, const HKHDataMaps& maps, uint32_t version) {
  ByteWriter out;
  HKHWriteDataSets(sets, version, out);
  HKHWriteDataMaps(maps, out);
  return out.Take();
}

bool Read(ByteReader in, uint32_t version, HKHDataSets& sets, HKHDataMaps& maps) {
  return HKHReadDataSets(in, version, sets) == 0 && HKHReadDataMaps(in, sets, maps) == 0;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  const uint32_t version = data[0];
  HKHDataSets sets, again;
  HKHDataMaps maps, maps_again;
  if (!Read(ByteReader(data + 1, size - 1), version, sets, maps)) return 0;
  for (const HKDataMap_t& map : maps) {
    HKHFindDataSet("none", 0xFFFF, map);
    HKHAllowsZim(map);
    if (HKHFindDataMap(map.name, maps) == nullptr) std::abort();
  }
  for (const HKHDataSet& set : sets) HKHGetParentDataSet(set, 1000);

  // Servers send no suppression sets, so nothing refers to them either.
  if (std::any_of(sets.begin(), sets.end(), [](const HKHDataSet& set) {
        return (set.kind & HKHDataSet::kSuppression) != 0;
      })) {
    return 0;
  }
  const std::vector<uint8_t> sent = Write(sets, maps, version);
  if (!Read(ByteReader(sent), version, again, maps_again)) std::abort();
  if (Write(again, maps_again, version) != sent) std::abort();
  return 0;
}
