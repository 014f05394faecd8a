// The number of a row's house, and those of the flats within it. People write them in so many ways
// that two numbers may be neighbours as well; what was guessed is said in the address.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "tools/lldbuild/list/country_words.h"

namespace lldbuild {

struct ListPart;
struct ListedAddress;

// Whether the house has a column of its own. Beside a street with its number that may hold
// anything: "Lindenstr. 16 | Kessel 2".
bool HasHouseColumn(std::span<const ListPart> parts, const ListCountry& country);

class HouseAndUnits {
 public:
  HouseAndUnits(const CountryWords& words, ListedAddress& address);

  void AddUnit(const house_numbers::Number& unit);
  // The 3 of "Flats 1 to 3", whose 1 was added as a unit; one of "1 & 3" is a guess.
  void AddLastUnit(const house_numbers::Number& last, bool is_guess);
  // The number of a house. Behind the street it is a flat, if the street has a number already.
  void AddHouse(std::string number, bool is_behind_street);
  // The 14 of "2/14", whose 2 was added as a unit.
  void AddBehindStroke(const house_numbers::Number& number);
  bool IsBehindStroke() const { return is_behind_stroke_; }
  // The 16 of "14 to 16"; one of "14 & 16" is a guess.
  void AddLastHouse(const std::string& number, bool is_guess);
  // The unit that was added last is the house: the 5020 of "5020 - 48 Street".
  void TakeUnitForHouse();
  // So does the 3 of "Flat 5/3" belong to the flat. Returns whether there is such a number.
  bool TakeHouseForUnit();

  // Forgets all but the first ones, as the others were a note's.
  void KeepUnits(size_t count);
  size_t CountUnits() const { return units_.size(); }

  // Of "12/14" and "12, 14" the first may be a flat, but hardly where the next house has the
  // second.
  bool MayBeNeighbours(std::string_view first, std::string_view second) const;

  // Names the units in the address, when all of it has been read. The house may have a column of
  // its own.
  void Finish(bool has_own_house);

  // As it is written, but "5 a" and "5/a" are 5a, and "5 - 7" is 5-7.
  static std::string TextOf(const house_numbers::Number& number);
  // The same, and notes the guess that "2 & 4" is one house.
  std::string HouseOf(const house_numbers::Number& number);

 private:
  void JoinHouses(std::string_view both, const std::string& range);
  void JoinNeighbours(bool has_own_house);
  void JoinStroke();

  struct Unit {
    std::string type, value;  // "Flat" and "2"
    bool may_be_house;        // a mere number
  };

  const ListCountry& country_;
  const CountryWords& words_;
  ListedAddress& address_;
  std::vector<Unit> units_;
  std::string stroke_;             // "2/14 to ", until it is known what it is
  bool is_behind_stroke_ = false;  // whether the house may be a part of the last unit
  bool flat_follows_ = false;      // whether it is the unit, and the unit the house
};

}  // namespace lldbuild
