// How far apart two texts are, with wildcards.
#pragma once

#include <cstdint>
#include <string_view>

// The characters to insert, delete or replace, whatever their case. In either text "*" takes any
// run of the other, and "?" the character at the same place. Of `a` the first 255 count.
uint16_t BKSEditDistance(std::string_view a, std::string_view b);
