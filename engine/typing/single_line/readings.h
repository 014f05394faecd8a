// The ways in which a typed line may be meant. Each cuts the line somewhere, and may then change
// what it says; line_search.cpp tries one after the other until the line is found.
#pragma once

#include "engine/typing/single_line/task.h"

namespace single_line {

// A line that is cut between the names that the dictionary knows.
struct Cuts {
  [[nodiscard]] KXStatus Make(const Task& line);
  // With the last word apart, which no name shows. Leaves the readings empty where it is a name.
  [[nodiscard]] KXStatus MakeBeforeLastWord(const Task& line);

  Reading by_name;              // 12 | hihg street | anytown | ab1 2cd
  Reading before_places;        // 12 hihg street | anytown | ab1 2cd
  bool may_be_as_typed = true;  // all that stands between two commas may be one name
  bool ends_with_place = false;
};

// What a change of a reading begins with: the line as it is cut, and the search for that.
struct Source {
  const Task& line;
  const TermSearch& search;
  bool is_known;  // all names of the line have been found as they were typed
};

// What a way makes of the line: a reading without terms where it does not apply.
using Change = Reading (*)(const Source& source);

enum class Cut : uint8_t {
  kCommas,    // as it was typed: 12 hihg street anytown | ab1 2cd
  kNames,     // between all known names: 12 | hihg street | anytown | ab1 2cd
  kAnew,      // so too, but only after the change
  kPlaces,    // before the places at its end: 12 hihg street | anytown | ab1 2cd
  kLastWord,  // where no place is known, before the last word: 12 hihg street | anytwn
  kTown       // in the one way or the other
};

// What may differ from the data.
enum class Step : uint8_t {
  kAsTyped,
  kMisspelt,  // rows that follow each other are tried together, with one more difference each time
  kMissing,   // terms may be missing as well, but fewer than half
  kAnything   // all terms but one
};

struct Way {
  const char* name;
  Step step;
  Cut cut;
  Change change;                        // or none
  Found until;                          // when so much has been found, this way can add nothing
  bool needs_all = false;               // the words of the line, to add anything to what is known
  Found names_found = Found::kNothing;  // by a change, if what it has left is there as it was typed
};

// In the order in which they are tried.
std::span<const Way> WaysToRead();

}  // namespace single_line
