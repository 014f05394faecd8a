// The words of the sample data sets, which the build takes from their settings and puts into the
// engine (tools/lldbuild/known_countries.cpp).
#pragma once

#include <span>

namespace settings {

struct KnownCountry {
  const char *data_set, *settings;  // the sections that Habits is made of
};
std::span<const KnownCountry> KnownCountries();

}  // namespace settings
