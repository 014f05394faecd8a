// Reads the settings of a data set as the engines will, so that a setting that they would refuse is
// found when the set is built and not when somebody searches.
#pragma once

#include <string_view>
#include <vector>

#include "tools/lldbuild/input/settings_text.h"

namespace lldbuild {

// Throws InputError with the place of the first such setting. Engines without a section of their
// own in the settings are not asked. Returns warnings of names that nobody reads: they are
// misspelt.
std::vector<InputError> CheckSettings(const SettingsText& settings);

}  // namespace lldbuild
