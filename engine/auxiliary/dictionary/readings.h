// A typed line as one way reads it: cut into terms in one of a few ways, and perhaps changed.
// line_ways.cpp has the table of the ways, and looks for the line in each until it is found.
#pragma once

#include <tuple>

#include "engine/auxiliary/dictionary/task.h"
#include "engine/indexes/dictionary/word_search.h"

namespace single_line {

struct Reading {
  // The line as it stands, or as it was cut before.
  static Reading Of(const Task& line);

  void Add(const Item& term, uint16_t item);
  Task TaskFor(const Task& line) const;
  // Whether the same is wanted of the terms.
  bool AsksAlike(const Reading& other) const {
    auto wants = [](const Reading& reading) {
      return std::tie(reading.below, reading.doubted, reading.is_begun, reading.only_if_all_fits,
                      reading.only_as_typed, reading.needs_house, reading.most_differences);
    };
    return wants(*this) == wants(other);
  }

  std::vector<Item> terms = {};      // none: the line cannot be read so
  std::vector<uint16_t> items = {};  // the request's item of each term; none: they are the same
  std::vector<uint16_t> below = {};  // terms that are only looked for below what the others name
  // A term that is left out because it may be wrong, and the streets that it names.
  const Item* doubted = nullptr;
  uint16_t item_of_doubted = 0;
  std::vector<std::string> streets_of_doubted = {};

  bool is_begun = false;          // the last term, which ends with "*"
  bool only_if_all_fits = false;  // else it adds nothing to what is known
  bool only_as_typed = false;     // a misspelt name is none of the line's
  bool needs_house = false;       // once something is known, only the house is better
  uint16_t most_differences = dictionary::kMostDifferences;
};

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
