// The word lists of the engines, made from the vocabulary of the settings, where each word stands
// once with its short forms.
#pragma once

#include "tools/lldbuild/input/settings_text.h"

namespace lldbuild {

// Adds a row for each word of [Words] to Filters, StreetDesc, Equivalences, Qualifier and
// Abbreviations, unless they have one by hand, and tells verification where the house's number
// stands.
void AddWordLists(SettingsText& settings);

}  // namespace lldbuild
