// The habits of a data set's country in writing addresses: its words, and where countries differ.
// They stand in the section [Words], so a further country needs settings and no code:
//
//   [Words]
//   Unit=Wohnung,Whg
//   Habits=NumberFollowsStreet
//   PostcodeLetters=D             ; "D-05999"
//
// A data set that was compiled before there was such a section has the words of the sample data set
// with its name.
#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/scans/match.h"
#include "engine/settings/vocabulary.h"

namespace settings {

struct Habits {
  enum class Hyphen : uint8_t { kRange, kUnitAndHouse, kAddition, kUnit };

  Habits() = default;
  Habits(const Habits&) = delete;
  Habits& operator=(const Habits&) = delete;

  Vocabulary words = {};
  // What data and people write either way, in capitals: SAINT and ST.
  std::vector<datafiles::Abbreviation> short_forms = {};
  std::vector<std::string> codes = {};  // of the country: "DEU" and "DE"
  std::string postcode_letters = {};    // the L of "L-9991"

  Hyphen hyphen = Hyphen::kRange;      // what "3-10" is most likely
  bool has_long_numbers = false;       // the house 41-45 in Queens is neither 43 nor 45
  bool has_bis = false;                // "12B" is short for 12 bis, "12T" for 12 ter
  bool has_directions = false;         // the N of "12 N Main St" belongs to the street
  bool has_french_streets = false;     // "5e" is a word in "5e Avenue", otherwise the house
  bool has_sides = false;              // "1. th": the door to the right on the first floor
  bool has_doors = false;              // "2º A": the A of "Calle Mayor 2A" may be such a door
  bool unit_goes_first = false;        // "2/25" is unit 2 of 25, and never house 2
  bool type_leads = false;             // a street begins with its type: "Rue Haute"
  bool number_follows_street = false;  // "Hauptstr. 5/3": house 5, and no 05999 in front

  std::deque<std::string> capitals = {};  // the texts of short_forms

  bool HasFrenchNames() const { return words.Has(WordKind::kOrdinalEnding, "er"); }
};

// Of the sample data set with that name, or of the British one: for who has no data set at hand.
const Habits& HabitsOf(std::string_view data_set);
// Whether the word is one of that kind in any sample data set: for who does not know the country.
bool IsKnownAnywhere(WordKind kind, std::string_view word);

}  // namespace settings
