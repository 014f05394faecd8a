// Rows put into one field what belongs into two, and the other way round. Here their parts become
// those that can be read.
#pragma once

#include <vector>

#include "tools/lldbuild/list/building_reader.h"
#include "tools/lldbuild/list/country_words.h"

namespace lldbuild {

// "Postfach" and "1234" in the columns for a street and its house
void JoinBox(std::vector<ListPart>& parts, const CountryWords& words);

// "Am Markt 5" for "Am Markt, 5", and "Rear of 14" for "Rear of | 14"
void JoinHouse(std::vector<ListPart>& parts, const CountryWords& words);
// "Site 5", "Box 12" and "RR 2" tell one house together.
void JoinRoute(std::vector<ListPart>& parts, const CountryWords& words);

// "6 Victoria Road" and "Roche" in the columns for a house and its street are lines of an address.
// So are "Rose Court" and "Mill Road" in those for a street and its village.
void ReadAsLines(std::vector<ListPart>& parts, const CountryWords& words);

// "Flat 2, Vine Lodge" for "Flat 2 Vine Lodge" and "Flat 2, round side", and "12 Mill
// Road, Top Floor" for "12 Mill Road Top Floor"
void PartFlats(std::vector<ListPart>& parts, const CountryWords& words);

}  // namespace lldbuild
