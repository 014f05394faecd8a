// What a row of a list says.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/notes.h"

namespace lldbuild {

// An element with several texts has commas between them.
struct ListedAddress {
  struct Loss {
    std::string text, reason;  // "key under the mat" and "it is a note"
  };

  std::string firm;
  std::string unit_type, unit;  // "Flat" and "2"
  std::string part;             // of a house, by name: "Garden Flat"
  std::string house, number;    // "Rose House" and "14"
  std::string plot;             // of a house that has no number yet: "Plot 7"
  std::string box_element, box;
  std::string round, street, locality, town, county, postcode;
  std::string district;       // of a postcode that lacks its end, "8051"
  std::string country;        // where it lies, if the list's data have no place for it
  std::string behind_street;  // names that are villages if the list knows them
  std::string below_street;   // such names in fields or between commas of their own
  std::string elsewhere;      // a house in a column that has none
  std::string told_country;   // that such a column names, and which may be the address's
  std::string owner;          // a building that a column without use names
  // Whether such a column surely names persons, or firms.
  bool is_persons = false, is_firms = false;
  std::string short_town;        // "TA" in a list that has other towns in full
  std::string street_end;        // a word behind the street that may belong to it
  std::string unknown;           // a lost name, which may have been the village's
  bool names_building = false;   // whether anything tells so of the house
  bool has_open_street = false;  // whose name may go on: "27 Sand" in "27 Sand Beds"
  bool has_new_number = false;   // "New address 14", and not that of another column
  bool has_note = false, has_note_below_street = false;
  std::string doubt;                 // why the row may mean another house as well
  std::vector<std::string> remarks;  // in columns without use
  std::vector<Loss> losses;          // what is not kept
  std::vector<std::string> guesses;  // what may mean something else: "12/14 to houses 12-14"

  // Which may have been the house's, unlike the year of "moved 2020".
  bool HasLostNumber() const {
    return std::ranges::any_of(losses, [](const Loss& loss) {
      return kernel::AnyWord(loss.text,
                             [](auto word) { return kernel::HasDigit(word) && !IsYear(word); });
    });
  }
  void Lose(std::string_view text, std::string_view reason) {
    losses.push_back({std::string(text), std::string(reason)});
  }
  void LoseNote(std::string_view text) {
    if (!kernel::HasAlnum(text)) return;
    has_note = true;
    Lose(text, "it is a note");
  }
};

// Unless the text has that part already.
inline void AppendPart(std::string& text, std::string_view added) {
  if (added.empty()) return;
  const bool is_known = std::ranges::any_of(kernel::Split(text, ','), [&](std::string_view part) {
    return kernel::EqualNoCase(kernel::Trim(part), added);
  });
  if (is_known) return;
  if (!text.empty()) text += ", ";
  text += added;
}

}  // namespace lldbuild
