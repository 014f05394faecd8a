// The names that a row holds above its town. One of them is the street, what stands before it the
// house, and what follows it a village; others are notes. A note begins behind the last words that
// are understood, and all that follows it belongs to it, its numbers too: "blue door 3". Where the
// row itself does not tell, the other rows are asked, and only here.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/part_numbers.h"

namespace lldbuild {

class ListNames;
struct ListedAddress;

class RowNames {
 public:
  // What speaks for a name to be the street, the weakest first.
  enum class Sign : uint8_t {
    kGoesOn,  // behind "Mill Road" in "5 Mill Road Nether End"
    kHouse,   // in a column for houses, or in quotes
    kNone,
    kBehindNumberAndComma,  // "39, Castlegate"
    kType,                  // "Castle Street"
    kBehindNumber,          // "39 Castlegate"
    kColumn                 // in a column for streets, alone
  };

  // All of them are the caller's, who reads the row.
  RowNames(const CountryWords& words, const ListNames& list, ListedAddress& address);

  void Add(std::string_view name, Sign sign);
  // The number belongs to the name that was added last: "Q 7", or "1 The Mews", where the number of
  // the house is another one.
  void AddToLast(std::string_view number, Sign sign);
  // The name that was added last has no number of its own.
  void TakeLastForBuilding() { names_.back().sign = Sign::kNone; }
  // Forgets all but the first ones, as what held the others was a note.
  void KeepFirst(size_t count) { names_.resize(count); }
  size_t Size() const { return names_.size(); }
  bool HasStreet() const;
  bool LastFollowsNumber() const;
  std::string_view Last() const;
  // Puts them into the address, when all of its numbers are there.
  void Sort();
  // Says in the address if its house, without a number, may be a street or a village as well.
  void DoubtHouse(bool has_column);
  // Or if its number may count something else, by the word before it: "CA 14 Mill Road" is an
  // allotment, and "Job 14 Mill Road" no house either.
  // So does a second one with a street: "14 Mill Road, Nether End, 3 High Street", unlike the flat
  // of "14 Mill Road, Nether End, 2/1".
  void DoubtNumber(std::string_view before, bool has_street);
  // Or if the unit has a street of its own: "7 Mill Lane / Shop 19 High Street".
  void DoubtUnit(const house_numbers::Number& unit, std::string_view street);
  // What is no part of the address is lost, and leaves a doubt if it is another one: "14 Mill Road
  // / 3 High Street".
  void LoseNote(std::string_view note);

  // Whether a name with a number may be that of a building in a street: "1 The Mews", but not "14
  // High Street".
  bool MayBeBuilding(std::string_view name) const;
  // "Rose Cottage", "Lord Nelson" and "RR 2", but not "Nether End"
  bool NamesHouse(std::string_view name) const;
  // "Rose Cottage", "Garage 4" and "rear of 19", but not "Garage" alone
  bool NamesBuilding(std::string_view name) const;
  // Whether the words of a name before a number tell that it is a street: "Kampweg", "Am Markt"
  bool IsStreet(std::string_view name) const;
  // Whether the words before a street tell of another one: "Sohn wohnt Hauptstr." and "hinter
  // Gartenweg", but "Zur alten Mühle" and "Im langen Weg" are whole.
  bool FollowsNote(std::string_view street) const;
  // Where a street begins that stands before its number, behind something else: "Neubau Am Markt",
  // if other rows have an "Am Markt", and "Heim Abendruh Zi. 12 Hauptstraße".
  size_t StartOfStreet(std::string_view name) const;
  // How many other rows have such a street.
  bool KnowsStreet(std::string_view name) const;
  int RowsOfStreet(std::string_view name) const;
  bool KnowsPlace(std::string_view name) const;
  // Where the name of a street ends that other words follow: behind its type, or before the "blue"
  // of "Kingsway blue door", but "Church fold" is whole.
  size_t EndOfStreet(std::string_view text) const;
  // Whether anything tells that such a street ends before what stands behind it: "Newton Gate Stamp
  // Book" may have a note.
  bool KnowsEndOf(std::string_view street, std::string_view behind) const;

  // Whether a text behind a name is none: it is written otherwise than the name and the town.
  bool IsRemark(std::string_view text, std::string_view before) const;
  // What stands before the words of a note, such as "closed". The address loses the others.
  std::string_view WithoutRemark(std::string_view text, ColumnUse use);
  // Where the note begins to which the number belongs, of what has not been taken yet: "Mill Lane |
  // blue door 3", "RING BELL 2" and "3 bedrooms". The text's size for a number of the address.
  size_t StartOfNote(std::string_view text, size_t from, const house_numbers::Number& number,
                     const PartNumbers& numbers, bool has_house, ColumnUse use) const;

 private:
  struct Name {
    std::string text;
    Sign sign;
    bool goes_on;       // behind another name
    bool is_in_column;  // for houses, or in quotes, and whole
    bool is_cut;        // had a note behind it
  };

  bool IsSurelyBuilding(std::string_view name) const;
  bool IsSentence(std::string_view name) const;
  std::string WithoutDirection(std::string_view name) const;
  bool IsNoHouse(std::string_view name) const;
  bool MayBeDistrict(std::string_view name) const;
  void PutHouseFirst();
  void SortFromStreet(size_t street);
  size_t FindStreet() const;
  size_t StartOfRemark(std::string_view text) const;
  size_t StartOfRemarkBehindHouse(std::string_view text) const;
  bool IsBuilding(const Name& name) const;
  void SortBuildings(std::span<const Name> names);
  void LoseBuilding(const std::string& name, size_t count);
  void DoubtShort(std::string_view name);
  bool IsRoomOfOwner(std::string_view house) const;
  bool HasLostName() const;
  bool TakeOwnerForHouse();
  void DoubtPlace();
  void DoubtThing();
  void DoubtNumbers();
  void DoubtName(const std::string& house);
  void DoubtStreet();
  void DoubtWords(const std::string& street);
  void DoubtDescription(const std::string& street);
  void DoubtOtherStreets(const std::string& street);
  void DoubtNumberOfStreet(const std::string& street);
  void DoubtCounted(std::string_view street);
  bool IsNote(const Name& name, const Name* street) const;
  bool IsVillage(const Name& name) const;
  bool IsMerePlace(const Name& name) const;
  bool IsPartBehindStreet(std::string_view name) const;
  bool IsHouseBehindStreet(const Name& name) const;
  bool EndsBesideHouse(std::string_view name) const;

  const ListCountry& country_;
  const CountryWords& words_;
  const StreetNames& streets_;
  const ListNames& list_;
  ListedAddress& address_;
  std::vector<Name> names_;
  bool is_cut_ = false;     // whether the text had a note
  bool may_go_on_ = false;  // whether that is written like a name: the "Beds" of "27 Sand Beds"
};

}  // namespace lldbuild
