// What the main window says of a state: its title, the hints of the status bar, and the like.
#pragma once

#include <string>
#include <vector>

#include "apps/zelfind/engine/univ_state.h"
#include "apps/zelfind/ui_settings.h"

namespace zelfind {

std::string Caption(const UiSettings& settings, const CUnivState& state,
                    const std::string& data_set_name);
std::string EngineName(int engine);
std::string MatchCount(int count);
std::string EmptyListText(const CUnivState& state, bool connected);

// What the flags of an entry say of the way in which it was found; empty when there is nothing to
// say. The country is that of the data set.
std::string StepHint(uint32_t entry_flags, const std::string& country);
// The flags of all entries that led to the final address.
uint32_t FlagsOfSteps(const CUnivState& state);
// For an entry that cannot be chosen.
std::string WhyNotChosen(uint32_t entry_flags);

// For each line of CUnivState::data_sets, the letters of its code that tell it from all others.
std::vector<std::string> DataSetKeys(const std::vector<std::string>& data_sets);

}  // namespace zelfind
