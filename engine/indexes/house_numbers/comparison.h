// Whether an address has what a typed number names. The number is compared, not its text: "2/14",
// "Unit 2, 14" and "14 Unit 2" are the same, and so are "17a", "17-a" and "17 A". A table in
// comparison.cpp says which element may answer for which kind of number, and why. Nothing here
// allocates, as it runs for each address that a search looks at.
#pragma once

#include <span>

#include "engine/datafiles/scans/scan_hit.h"
#include "engine/indexes/house_numbers/house_numbers.h"

namespace house_numbers {

enum class Verdict : uint8_t {
  kSilent,   // the address has nothing of that kind
  kAnother,  // it says something else: 14 for 12, and 12B for 12A
  kPart,     // of what was typed: 12 for "12a", 5 for "5-7"
  kMore,     // 12A for "12"
  kWhole
};

struct Answer {
  Verdict verdict = Verdict::kSilent;
  LL2MatchItem item = {};  // the element, and the member of a run
  bool has_word = false;   // "Flat" for the typed "Flat", and not "Unit"
};

// All terms of a line, read together once for each search: of "2, 15 Old High Street" the house is
// the 15, which no term tells by itself.
class TypedLine;

Answer AnswerOf(const TypedLine& line, const Number& typed, const LL2Data& address,
                std::span<const LL2MatchItem> taken);
// Of the line's house. kAnother is the neighbour.
Verdict AnswerOfHouse(const TypedLine& line, const LL2Data& address);

}  // namespace house_numbers
