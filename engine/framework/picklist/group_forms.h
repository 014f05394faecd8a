// The two forms in which premises are grouped, and what they share with the grouping of names. Only
// this folder includes it. Their caller corrects the count of matches.
#pragma once

#include "engine/framework/picklist/list_context.h"

namespace framework {

void GroupByPremises(const ListContext& context, UFPicklist& list);
void CreateHierarchicalPicklist(const ListContext& context, UFPicklist& list);
// Below an address that is a delivery point: adds that address itself, unless the list has it.
void AddAddressSteppedInto(UFPicklist& list);

inline bool IsAddressEntry(const UFMatch& held) {
  return !held.Is(entry::kSpecial) && held.ptData != nullptr;
}

// The child is formatted anew when it is shown, without what its head says.
inline UFMatch& Adopt(UFMatch& head, std::unique_ptr<UFMatch> child) {
  head.heads_group = true;
  ForgetText(*child);
  UFMatch& adopted = head.children.Add(std::move(child));
  ++head.children.dwMatches;
  head.children.Filled(Extent::kWhole);
  return adopted;
}

}  // namespace framework
