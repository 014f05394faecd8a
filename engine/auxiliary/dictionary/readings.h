// A typed line as one way reads it: cut into terms in one of a few ways, and perhaps changed.
// line_ways.cpp has the table of the ways, and looks for the line in each until it is found.
#pragma once

#include "engine/auxiliary/dictionary/task.h"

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

// Whether the last word may still be typed.
bool MayBeUnfinished(const Task& line);

// What a change of a reading begins with: the line as it is cut, and the search for that.
struct Source {
  const Task& line;
  const TermSearch& search;
  std::span<const uint16_t> unknown;  // terms that no name is like, letter by letter
  bool is_known;                      // all names of the line have been found as they were typed
};

// The changes. Each leaves a reading without terms where it does not apply.
using Change = KXStatus (*)(const Source& source, Reading* reading);

KXStatus WithDirectionBegun(const Source& source, Reading* reading);
KXStatus WithNameBegun(const Source& source, Reading* reading);
KXStatus WithNameBegunToo(const Source& source, Reading* reading);
KXStatus WithLoneNameBegun(const Source& source, Reading* reading);
KXStatus WithPlaceBegun(const Source& source, Reading* reading);
KXStatus WithPostcodeBegun(const Source& source, Reading* reading);
KXStatus WithLastLetterApart(const Source& source, Reading* reading);
KXStatus WithTownBegun(const Source& source, Reading* reading);
KXStatus WithTownMisspelt(const Source& source, Reading* reading);
KXStatus WithUnitBelow(const Source& source, Reading* reading);
KXStatus WithUnitFirst(const Source& source, Reading* reading);
KXStatus WithPostOfficeBox(const Source& source, Reading* reading);
KXStatus WithFloorAsAddition(const Source& source, Reading* reading);
KXStatus WithOtherOrdinal(const Source& source, Reading* reading);
KXStatus WithNumeralsInDigits(const Source& source, Reading* reading);
KXStatus WithCedexBelow(const Source& source, Reading* reading);
KXStatus WithNameJoined(const Source& source, Reading* reading);
KXStatus WithoutDoubtedPostcode(const Source& source, Reading* reading);
KXStatus WithoutDoubtedTerm(const Source& source, Reading* reading);
KXStatus WithUnknownBelow(const Source& source, Reading* reading);
KXStatus OnlyAsTyped(const Source& source, Reading* reading);

}  // namespace single_line
