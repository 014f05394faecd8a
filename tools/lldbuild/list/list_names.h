// The names that the rows of a list have in common. A list is read twice: first to learn them, and
// then to tell by them what a text is that says nothing by itself. "Kingsway Gold" may be a street,
// or one with a note behind it; if another row has a Kingsway in that town, it is a note.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

class CountryWords;

class ListNames {
 public:
  // From an address of the first reading.
  void Learn(const ListedAddress& address);

  bool IsEmpty() const { return rows_ == 0; }
  // Whether it has so few rows that what only one of them has tells nothing.
  bool IsShort() const { return rows_ < 20; }
  // Whether rows have notes, so that what nothing supports may be one as well.
  bool HasNotes() const { return has_notes_; }
  // Whether many have only the digits of their postcode, and others lie near this one.
  bool HasHalfCodesNear(std::string_view postcode) const;
  // Whether hardly any of those who have an address there are firms.
  bool IsOfPersons() const { return persons_ > 10 * firms_; }
  // Whether most of the towns are written in small letters, which tell no note then.
  bool HasSmallTowns() const { return small_towns_ > other_towns_; }
  // Whether most are written in capitals, so that "ELY" is short for nothing.
  bool HasTownsInCapitals() const { return 2 * capital_towns_ > small_towns_ + other_towns_; }
  // How many rows have the postcode.
  int RowsOfCode(std::string_view postcode) const;
  // How much of a text is the name of a street that another row has in that town; 0 if none has.
  size_t EndOfStreet(std::string_view text, std::string_view town) const;
  bool HasStreet(std::string_view name) const;
  // How many rows have the street, anywhere or in that town.
  int RowsOfStreet(std::string_view name) const;
  int RowsOfStreet(std::string_view name, std::string_view town) const;
  // How many rows with such a postcode have the town.
  int RowsOfTown(std::string_view town, std::string_view postcode) const;
  // The town that many other rows have, of a text with more: of "Bristol VOID" the first word. All
  // of it if there is none.
  std::string_view TownWithin(std::string_view text, std::string_view postcode) const;
  // How many rows have that name behind their street, or behind a house without a number.
  int RowsBehindStreet(std::string_view name) const;
  // How many rows have it for their town, or in a column for villages.
  int RowsOfPlace(std::string_view name) const;
  // How many rows have that house in a column without use, such as one for rounds: "5 High Street".
  int RowsElsewhere(std::string_view house) const;
  // Whether another row of the town has that village.
  bool HasVillage(std::string_view town, std::string_view name) const;
  // Whether a village with such a postcode or in that town, or any town is called so.
  bool HasPlaceNear(const ListedAddress& address, std::string_view name) const;
  // Whether another row has that name below its street.
  bool HasBelowStreet(std::string_view name) const;
  // The villages among the names behind a street move to where they belong, and the others are
  // lost.
  void SortBehindStreet(const CountryWords& words, ListedAddress& address) const;

 private:
  bool IsVillage(std::string_view name, const ListedAddress& address) const;

  int rows_ = 0, persons_ = 0, firms_ = 0;
  int small_towns_ = 0, other_towns_ = 0, half_codes_ = 0;  // rows
  int capital_towns_ = 0;                                   // of the others
  int names_below_streets_ = 0, notes_below_streets_ = 0;
  bool has_notes_ = false;
  std::map<std::string, int> places_;    // towns, and villages that are surely ones
  std::map<std::string, int> villages_;  // by town and name
  std::map<std::string, int> codes_;
  std::map<std::string, int> elsewhere_;
  std::map<std::string, int> behind_street_;  // what may be one or a note, with its rows
  std::map<std::string, int> towns_;          // by area and name, with the number of rows
  std::map<std::string, int> streets_;        // by town and name, with the number of rows
  std::map<std::string, int> areas_;          // with the number of rows that have no village there
};

}  // namespace lldbuild
