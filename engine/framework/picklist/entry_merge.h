// Entries that say the same as others become one. The matches found fall with them.
#pragma once

#include "engine/framework/picklist/list_context.h"

namespace framework {

// Of sorted neighbours of which one is a chosen member of a range and says all that the other does,
// that one stays and keeps the other as its duplicate.
void MergeRangeDuplicates(const ListContext& context, UFPicklist& list);

// Of entries with equal texts the first stays and gets the positions of the others. A woman who is
// listed under two titles keeps the later one, for both periods.
void MergeEqualAddresses(UFPicklist& list);

// Adds the texts and runs of a level to a key, which is equal for addresses that are written alike.
void AppendToKey(uint16_t object, const LL2Level& level, std::string& key);

}  // namespace framework
