// The moves of a search on the framework's own lists, for the files that make them up and for
// restoring a search from a moniker. All work on the instance's current list, and need an engine.
#pragma once

#include <span>
#include <string_view>

#include "engine/framework/instance.h"

namespace framework {

// --- searching.cpp

// Hands a text to the engine, as a new search with the flags of the instance.
[[nodiscard]] KXStatus SearchByEngine(UFInstance& instance, const UFSearch& request);
// What UFRefine does.
[[nodiscard]] KXStatus Refine(UFInstance& instance, std::string_view text);
// Lets go of all lists and makes the empty base list the current one. Step levels stay.
void ReleaseLists(UFInstance& instance);
// Nothing without an engine.
void EndSearch(UFInstance& instance);

// --- stepping.cpp

// What UFStepIn does.
[[nodiscard]] KXStatus ufout_StepIn(UFInstance& instance, int32_t index, uint32_t under_step = 0);

// --- server_results.cpp

// Fill the current list with the entries at the positions, neither sorted nor with texts.
// One for each position, also where the ascending positions repeat.
[[nodiscard]] KXStatus FetchEntriesAt(UFInstance& instance, std::span<const uint32_t> positions);
// The one entry that the positions, and those of its parents, stand for; `instance.search.sSearch`
// is the text that was typed for it. Several that differ are grouped.
[[nodiscard]] KXStatus FetchEntryWithParents(UFInstance& instance,
                                             std::span<const uint32_t> positions,
                                             std::span<const uint32_t> parents);

// --- finishing.cpp

// Gives the entries of the current list, which lie below the address, their order and texts.
[[nodiscard]] KXStatus FinishList(UFInstance& instance, const LL2Data* above = nullptr);

}  // namespace framework
