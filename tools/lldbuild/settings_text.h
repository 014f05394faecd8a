// The settings block of a data set, put together from files and from the lines of its input.
#pragma once

#include <string>
#include <string_view>

#include "kernel/ini.h"

namespace lldbuild {

// Puts single keys in the place of those in the settings, or beside them. Keys below
// "[Variation1,Variation2]" go to both sections.
void MergeSettings(std::string_view changes, KXIni& settings);

}  // namespace lldbuild
