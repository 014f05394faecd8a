// Where to look in a set for an address, and the records that are there. Addresses come as
// references to their places in the address tree; which of these count depends on the set.
#pragma once

#include "engine/datafiles/records/reused_list.h"
#include "engine/format/addenza/address_key.h"
#include "engine/format/addenza/resources/resource.h"
#include "engine/format/addenza/set_files/set_file.h"
#include "engine/transport/housekeeping/data_sets.h"

using WD2RefEntries = datafiles::ReusedList<WD2RefEntry>;

// Replaces the entries. Those that would hold the same are there once.
void WD2CollectRefs(const addenza::SetFile& file, const HKHDataSet& data_set,
                    const addenza::AddressKey& address, WD2RefEntries& entries);
