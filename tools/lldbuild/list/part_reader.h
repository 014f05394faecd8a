// The parts of a row above its town, one after the other. Two readers know how a country writes a
// house, "14 High Street" or "Hauptstr. 14"; here is what both have in common.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>

#include "tools/lldbuild/list/building_reader.h"
#include "tools/lldbuild/list/house_and_units.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/part_numbers.h"
#include "tools/lldbuild/list/row_names.h"

namespace lldbuild {

class PartReader {
 public:
  // All of them are the caller's, who reads the row.
  PartReader(std::span<const ListPart> parts, const CountryWords& words, const ListNames& list,
             ListedAddress& address);
  virtual ~PartReader() = default;

  void Read();

 protected:
  using Sign = RowNames::Sign;

  // What is left of a part without others than its address.
  virtual void ReadPart(const std::string& text, const ListPart& part) = 0;

  void AddName(std::string_view name, Sign sign);
  // Several texts in the column for the street tell by themselves which one it is.
  Sign SignOfColumn() const { return roads_ == 1 ? Sign::kColumn : Sign::kNone; }
  // Whether the part has the street alone, as its house has a column too.
  bool HasOwnHouse(ColumnUse use) const { return use == ColumnUse::kRoad && has_own_house_; }
  bool HasNumberBeside(const ListPart& part) const;

  const std::span<const ListPart> parts_;
  const ListCountry& country_;
  const CountryWords& words_;
  const StreetNames& streets_;
  ListedAddress& address_;
  RowNames names_;
  HouseAndUnits house_;
  const bool has_own_house_;    // in a column
  const std::ptrdiff_t roads_;  // texts in the column for the street

 private:
  std::string_view WithoutOthers(const ListPart& part);
  bool HasWord(std::string_view text) const;
  bool IsOfNote(std::string_view text, bool follows_note) const;
  bool IsNoteBehindBox(std::string_view text) const;
  bool IsSurelyAddress(std::string_view text) const;
  bool MayBeRoad(std::string_view name) const;
};

void ReadNumberFirst(std::span<const ListPart> parts, const CountryWords& words,
                     const ListNames& list, ListedAddress& address);
void ReadStreetFirst(std::span<const ListPart> parts, const CountryWords& words,
                     const ListNames& list, ListedAddress& address);

}  // namespace lldbuild
