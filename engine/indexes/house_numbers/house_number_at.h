// The number of a house with all that belongs to it: "12b", "13 bis", "5-7", "200 1/2" and a Dutch
// "2-6". What stands elsewhere in the text does not matter. Nobody outside this folder includes it.
#pragma once

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/text_words.h"

namespace house_numbers {

struct HouseNumber {
  Number number;  // which counts nothing where its ending is none of a house: "12High"
  size_t end;     // in the text
};

// The word begins with a digit.
HouseNumber HouseNumberAt(const TextWords& words, const TextWords::Word& word);

}  // namespace house_numbers
