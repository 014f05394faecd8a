// The many ways in which people write the numbers of houses and flats, made into the few that
// house_numbers.h reads.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "tools/lldbuild/list/country_words.h"

namespace lldbuild {

// "Flat 2, 12a-12c High St" for "Flat No.2, 12 a/c High St"
std::string WithUsualNumbers(std::string_view text, const CountryWords& words);

// How much greater the second number is: 2 for neighbours. Numbers that no house has do no harm.
int64_t StepBetween(std::string_view first, std::string_view second);

// Houses from here on hardly have so many flats.
inline constexpr long kSurelyHouse = 100;
// Whether a flat of that number is less likely than another house of the street: "120, 124".
bool MayStandBeside(std::string_view first, std::string_view second);

// The "to" of "14 to 16" and the signs of "2 & 4" and "14 - 16". Only the last may be one house.
bool JoinsNumbers(std::string_view between, const CountryWords& words);

}  // namespace lldbuild
