// An address as a line of a set, whose form address_line.h describes.
#pragma once

#include <string>

#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

// Empty without a house, box or firm. What the data have no place for is noted in the address.
std::string SetLineOf(ListedAddress& address, const CountryWords& words);

}  // namespace lldbuild
