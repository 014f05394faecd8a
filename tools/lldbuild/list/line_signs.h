// The signs that part the texts on a line of an address: commas, strokes, dashes, full stops and
// quotes.
#pragma once

#include <string>
#include <string_view>

namespace lldbuild {

class CountryWords;

// With a comma for every sign that parts two texts: "12 Mill Lane - closed; Nether End" and "12
// Mill Lane. Blue door". One text stays whole: "14 - 16", "14 St. Clair Road" and, where streets
// are called after both their ends, "Yandina - Coolum Road".
std::string WithCommas(std::string_view line, const CountryWords& words);
// "19 Alma Terrace / 2 Bowling Green", but "2 / 14 High Street" has a flat.
bool HoldsTwoHouses(std::string_view line, const CountryWords& words);
// Takes the street's name in another language off "14 Mill Road / Bóthar an Mhuilinn", and returns
// it. Empty when there is none.
std::string TakeOtherName(std::string& line, const CountryWords& words);

}  // namespace lldbuild
