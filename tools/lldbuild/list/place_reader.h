// Where an address lies: its town, county or province, and postcode, in columns of their own or at
// the end of its lines.
#pragma once

#include <vector>

#include "tools/lldbuild/list/building_reader.h"

namespace lldbuild {

// "Wexcombe" for "via Wexcombe", "Wexcombe (moved)" and "Wexcombe - closed 2019", but "Halle
// (Saale)" is a town. The address loses the others.
std::string_view PlaceWithoutNote(std::string_view place, const CountryWords& words,
                                  ListedAddress& address);

// Takes the texts that say it off the parts.
void ReadPlace(bool has_town_column, const CountryWords& words, const ListNames& list,
               std::vector<ListPart>& parts, ListedAddress& address);

}  // namespace lldbuild
