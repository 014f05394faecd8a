// How well the terms that the dictionary found fit the names at which it found them.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/typing/single_line/dictionary_wire.h"

namespace single_line {

// 100 less 20 for each difference, down to 20. Letters and digits that are often read for each
// other, as O and 0, give half of it back.
unsigned BKGTermScore(std::string_view term, std::string_view name, unsigned differences);

struct TermScores {
  unsigned sum = 0;
  bool by_other_name = false;
  bool lacks_name = false;  // "24 Lane" has found Oak Lane
  // "Rue Arthur" is found in Rue Port Arthur, but may as well begin Rue Arthur Rimbaud.
  bool may_go_on = false;
};

// Marks in the record the name that each term has matched.
TermScores BKGMatchTermToElements(const house_numbers::Habits& habits, std::span<const Item> terms,
                                  std::span<const BKSTermMatch> matches,
                                  const BKGInitRequest& settings, LL2Data& data);

}  // namespace single_line
