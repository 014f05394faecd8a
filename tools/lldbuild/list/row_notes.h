// Which texts of a row say something besides its address. A note begins behind the last words that
// are understood, and all that follows it belongs to it, its numbers too: "blue door 3".
#pragma once

#include <string>
#include <string_view>

#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/part_numbers.h"
#include "tools/lldbuild/list/row_names.h"

namespace lldbuild {

class ListNames;
struct ListedAddress;

class RowNotes {
 public:
  // All of them are the caller's, who reads the row.
  RowNotes(const ListCountry& country, const CountryWords& words, const ListNames& list,
           const RowNames& names, ListedAddress& address);

  // Whether a text behind a name is none: it is written otherwise than the name and the town.
  bool IsRemark(std::string_view text, std::string_view before) const;
  // What stands before the words of a note, such as "closed". The address loses the others.
  std::string_view WithoutRemark(std::string_view text, ColumnUse use);
  // Where the note begins to which the number belongs, of what has not been taken yet: "Mill Lane |
  // blue door 3", "RING BELL 2" and "3 bedrooms". The text's size for a number of the address.
  size_t StartOfNote(std::string_view text, size_t from, const house_numbers::Number& number,
                     const PartNumbers& numbers, bool has_house) const;
  // Where the name of a street ends that other words follow: behind its type, or before the "blue"
  // of "Kingsway blue door", but "Church fold" is whole.
  size_t EndOfStreet(std::string_view text) const;
  // Whether anything tells that such a street ends there: "Newton Gate Stamp Book" may have a note.
  bool KnowsEndOf(std::string_view street) const;

 private:
  bool HasAddress() const;

  const ListCountry& country_;
  const CountryWords& words_;
  const StreetNames& streets_;
  const house_numbers::Habits& habits_;
  const ListNames& list_;
  const RowNames& names_;
  ListedAddress& address_;
};

}  // namespace lldbuild
