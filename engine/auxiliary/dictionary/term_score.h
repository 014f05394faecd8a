// How well the terms that the dictionary found fit the names at which it found them.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/auxiliary/dictionary/dictionary_wire.h"
#include "engine/indexes/house_numbers/house_numbers.h"

namespace single_line {

// The letters and digits of a text: equal for what differs only in case, accents, blanks and signs.
std::string ForComparing(std::string_view text);

// 100 less 20 for each difference, down to 20. Letters and digits that are often read for each
// other, as O and 0, give half of it back.
unsigned BKGTermScore(std::string_view term, std::string_view name, unsigned differences);

// Words of the term that the name lacks, and which the dictionary has taken for typing mistakes:
// the "3 xy" of "Hauptstr. 3 xy". Empty for most terms.
std::string_view BKGPassedOver(const house_numbers::Habits& habits, std::string_view term,
                               const BKSTermMatch& match, LL2Data& data);

struct TermScores {
  unsigned sum = 0;
  bool by_other_name = false;
};

// Marks in the record the name that each term has matched.
TermScores BKGMatchTermToElements(const house_numbers::Habits& habits, std::span<const Item> terms,
                                  std::span<const BKSTermMatch> matches,
                                  const BKGInitRequest& settings, LL2Data& data);

// Whether the record's street may be the one that was typed, though so much is wrong that no search
// found it: some word stands for each part of its name, in full, short or misspelt.
bool MayBeMisspeltStreet(const house_numbers::Habits& habits, std::string_view typed,
                         const LL2Data& data);

}  // namespace single_line
