// Entries that stand for a run of premises, and the way of a chosen premise down to the final
// address.
#pragma once

#include <functional>

#include "engine/framework/picklist/pick_list.h"

namespace framework {

// Adds an entry for each member to the entry's child list, but for those that it has already.
// Nothing for a range that was expanded before, is open, or has more than 9999 members.
void ExpandRangeEntry(UFMatch& entry);

// The member of the range at that position which an address is itself, or kNoMember.
uint32_t MemberItself(const LL2Data& address, uint32_t range_position);

// Appends copies of entries, so that the list has one for each of the ascending positions, also
// where these repeat.
void DuplicateForRepeatedPositions(UFPicklist& list, std::span<const uint32_t> positions);

// Gives the address the member that was chosen in the entry or on the way to it, and the numbers of
// the names that were matched there. Returns that member; empty for none.
std::string CarryDownStepChain(const UFMatch& entry, LL2Data& address);
// Only the numbers of the names.
void CarryMatchNumbers(const UFMatch& entry, LL2Data& address);

// The whole address of an entry that has one: its own, or for an entry of several positions what
// `fetch` gives for the first, with the differing postcodes of the others.
using FetchAddress = std::function<KXStatus(uint32_t position, LL2Data* address)>;
[[nodiscard]] KXStatus AddressOfEntry(const UFMatch& entry, const FetchAddress& fetch,
                                      LL2Data* address);

}  // namespace framework
