// Whether a suppression set passes for its best match. Each kind of set has a test of its own,
// chosen by the set's code. Most grant a level by the rules that have held: the person, the family
// or the household is the one that the set lists. The client says how wide a level will do.
#pragma once

#include <vector>

#include "engine/format/extra_data.h"
#include "engine/verification/matching/core/types/instance.h"

// The records of one person or address of a set.
struct SLGSuppCacheItem {
  uint32_t position = 0;
  std::vector<AddenzaResultLine> lines;
};

namespace matching {

using SuppressionRecords = std::vector<SLGSuppCacheItem>;

// Fills in the verdict, whose rules are set, and perhaps a forwarding address. A set of an unknown
// code gets only its name among the items, and does not pass.
[[nodiscard]] KXStatus TestSuppressionSet(SLGInstance& instance, SLGSuppressionResult& result,
                                          const SuppressionRecords& records);

}  // namespace matching
