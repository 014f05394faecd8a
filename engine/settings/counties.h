// Counties stand in many addresses whose data have none. Nobody else says what is one.
#pragma once

#include <string_view>

#include "engine/settings/vocabulary.h"

namespace settings {

// "Cork" for "Co. Cork", "Co.Cork" and "County Cork".
std::string_view WithoutCounty(std::string_view name);

// Whether a text is called like a county: "Norfolk" and "Hants" are listed, "Co. Durham" and
// "Aberdeenshire" say so themselves.
bool NamesCounty(const Vocabulary& words, std::string_view text);

}  // namespace settings
