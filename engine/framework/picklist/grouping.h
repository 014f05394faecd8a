// Gathers the entries of a list that belong together below one entry: flats below their building,
// persons below their address. Counts and the heads of the entries are kept right.
#pragma once

#include "engine/framework/picklist/list_context.h"

namespace framework {

// By premises or as a hierarchy, as the data set is configured; premises are followed by names.
void GroupPicklist(const ListContext& context, UFPicklist& list);
// The second form by itself. The caller corrects the count of matches.
void CreateHierarchicalPicklist(const ListContext& context, UFPicklist& list);

// Puts the persons of an address below one entry for it. In the list below such an address it adds
// the address itself, so that it can be taken without a person. Nothing without additional sets.
void GroupNames(const ListContext& context, UFPicklist& list);
// Only adds that address, unless the list has it.
void AddAddressSteppedInto(UFPicklist& list);

// Of entries with equal texts the first stays and gets the positions of the others. A woman who is
// listed under two titles keeps the later one, for both periods.
void MergeEqualAddresses(UFPicklist& list);

// Adds the texts and runs of a level to a key, which is equal for addresses that are written alike.
void AppendToKey(uint16_t object, const LL2Level& level, std::string& key);

}  // namespace framework
