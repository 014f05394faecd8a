// A token as scoring reads it: a row of units, and for each equivalence the places where it stands.
// A unit is one letter, one whole number or one listed form, so "12 High St" has the six units 12,
// H, I, G, H and STREET. scoring/units fills the index once for each search.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/verification/matching/core/types/match_map.h"
#include "engine/verification/matching/core/types/objects.h"

namespace matching {

// Texts that mean the same have the same equivalence: "St" and "STREET", "7" and "007".
using Equivalence = uint64_t;
inline constexpr Equivalence kNoEquivalence = 0;
inline constexpr Equivalence kBaseCharacter = 2;  // whatever may stand between a range's ends
// All letters and signs have an equivalence below this.
inline constexpr Equivalence kSmallEquivalences = 40;

// How a unit stands in its word.
struct UnitClass {
  bool starts_word : 1 = false;
  bool ends_word : 1 = false;
  bool alone : 1 = false;  // a single letter that is a word of its own
  bool numeric : 1 = false;
};

struct InputUnit {
  Equivalence equivalence = kNoEquivalence;
  Span characters;
  UnitClass place;
  bool is_range = false;  // "12-16" is one unit, at which 12, 14 and 16 all stand
  // Its word was typed more than once in the address, and this is the first time.
  bool repeated = false, first_of_repeated = false;
};

// One place of an equivalence in the token.
struct Occurrence {
  Equivalence equivalence = kNoEquivalence;
  Equivalence second = kNoEquivalence;  // of the form that a number came with: the FLAT of "Flat 3"
  uint32_t spelling = 0;                // tells the forms of one equivalence apart
  uint16_t rule = 0;                    // the EquivalenceRule of its form, from 1
  uint8_t unit = 0;
  uint8_t part = 0;  // 0: the whole unit; otherwise a letter within a listed form, from 1
  Span characters;
  UnitClass place;
  bool range_end = false;     // typed as one of the two ends of a range
  bool may_be_house = true;   // the 3 of "Flat 3" is no house's number
  bool within_range = false;  // not typed itself: the 14 of "12-16"
};

struct UnitIndex {
  std::vector<InputUnit> units;
  std::vector<Span> words;  // the units of each stretch between blanks or ignored characters

  // By equivalence, then from left to right. Those of a small equivalence begin at its start.
  std::vector<Occurrence> occurrences;
  std::array<uint16_t, kSmallEquivalences + 1> starts = {};
  std::array<uint8_t, kLongestTokenText + 1> alphanumerics_before = {};  // each offset

  bool has_short_word = false;  // one or two letters before another word, as in "12 rue V Hugo"
  bool names_unit = false;  // a word says that a number is a unit's or a floor's, as in "Flat 2"
  uint64_t serial = 0;      // differs for each text that the instance has indexed

  std::span<const Occurrence> Of(Equivalence equivalence) const {
    const Occurrence* all = occurrences.data();
    if (equivalence < kSmallEquivalences) {
      return {all + starts[equivalence], all + starts[equivalence + 1]};
    }
    const Occurrence* end = all + occurrences.size();
    const Occurrence* first = all + starts[kSmallEquivalences];
    while (first != end && first->equivalence < equivalence) ++first;
    const Occurrence* last = first;
    while (last != end && last->equivalence == equivalence) ++last;
    return {first, last};
  }

  // The letters and digits that stand between two characters.
  int Between(uint8_t left, uint8_t right) const {
    return right > left ? alphanumerics_before[right] - alphanumerics_before[left + 1] : 0;
  }
};

}  // namespace matching
