// What stands above the town: flats, houses, streets and villages, in whatever fields they are.
//
//   Flat 2, 14    | High Street     flat 2, house 14         2/14   | High Street      the same
//   14 Flat 2     | High Street     the same                 12/14  | High Street      houses 12-14
//   Rose House, 14| High Street     a house with both        Flat 7 | 48 High Street   flat 7, 48
//   2/1, 14       | High Street     flat 2/1, house 14       Plot 7 | 48 High Street   "Plot 7", 48
//   Basement Flat 14 High Street    house 14                 5020 48 Street            in 48 Street
//
// and, where the number follows the street:
//
//   Hauptstr. 5, 12                 part 12 of number 5      Q 7, 24                   24 in Q 7
#pragma once

#include <span>
#include <string>

#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"

namespace lldbuild {

class ListNames;
struct ListedAddress;

// A text between commas.
struct ListPart {
  std::string text;
  ColumnUse use;
  bool goes_on = false;  // behind another one of its field
};

void ReadBuilding(std::span<const ListPart> parts, const CountryWords& words, const ListNames& list,
                  ListedAddress& address);

}  // namespace lldbuild
