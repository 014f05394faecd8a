// What a field of a row holds, whatever its column is called: rows slip.
#pragma once

#include <span>
#include <string_view>

#include "tools/lldbuild/list/building_reader.h"

namespace lldbuild {

// A row whose fields are being read.
struct RowSoFar {
  const CountryWords& words;
  const ListNames& names;
  std::string_view postcode;        // of the column for it
  std::span<const ListPart> parts;  // of the fields before
  ListedAddress& address;
};

// A call is "DOG!". What stands among the places and names none is lost, and has no use left.
ColumnUse UseOfField(std::string_view cell, ColumnUse use, bool is_call, const RowSoFar& row);

// "The Nest" for "'The Nest'" and "(The Nest)", but not for "'t Hof".
std::string_view WithoutQuotes(std::string_view name);

}  // namespace lldbuild
