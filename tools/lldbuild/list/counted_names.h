// What people call by a name and a number that are no house's: boxes and routes of the post, plots
// and roads. They write a sign between both, or not.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "tools/lldbuild/list/country_words.h"

namespace lldbuild {

// The "R.R. #2" of "9 Mill Road R.R. #2 Ashby"
struct Route {
  size_t start, end;
  std::string name;  // "RR 2"
};
// The first one of a text; "School Rd #3" has none.
std::optional<Route> FindRoute(std::string_view text, const CountryWords& words);

// How many names a text has, if each has a number: 2 for "Site 5 Box 12", and 0 for "Mill Road 5".
int CountNames(std::string_view text);

// "PO Box 12", "Postfach 12" and "SH 3" for "PO Box No. 12", "Postfach-Nr.: 12" and "SH3"
std::string WithoutNumberSigns(std::string_view text, const CountryWords& words);

}  // namespace lldbuild
