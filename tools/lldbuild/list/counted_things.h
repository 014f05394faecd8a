// Numbers in the fields of an address that are no house's, as they count something.
#pragma once

#include <string_view>

namespace lldbuild {

class CountryWords;
class ListNames;

// "2" for "2 (vacant)"
std::string_view WithoutBrackets(std::string_view text);
// "2 outdoor spas" and "25m pool" beside a house, but neither "2 ring twice" nor "2 a"
bool CountsThings(std::string_view cell, const CountryWords& words);
// "4 crates", "2 doors up from the inn" and gas bottles as "47s at the door", but neither "4 wants
// a bill", "4 butts close", "4 bis" nor "4 des Pins"
bool CountsSeveral(std::string_view text, const CountryWords& words, const ListNames& names);
// "10 m3 wood" and "45 min drive"
bool IsMeasure(std::string_view text);
// Where the house begins in "2 flats 45 High Street"; 0 without such a count.
size_t StartBehindCount(std::string_view text, const CountryWords& words);

}  // namespace lldbuild
