// How alike two names are, whatever they name.
#pragma once

#include <string_view>

namespace lldbuild {

// How differently they are written, in hundredths. Vowels, H and W are confused and forgotten
// sooner than other letters, and whether a letter is doubled says nothing: "Kenysham" and
// "Keynsham" differ by 6, "Castle Moor" and "Castle More" by 12, "Ashby" and "Ashton" by 38.
int DifferenceOf(std::string_view name, std::string_view other);
// Whether one is short for the other, of which it has all words: "Goolwa Bch" and "S/Bridge". A
// single word must show that it is short: "MR", "N'hampton" and "Hudds.", but not "Bath".
bool IsShortFor(std::string_view typed, std::string_view meant);
// Whether it is the other name without some of its letters, but with the first.
bool IsPartOf(std::string_view typed, std::string_view whole);

}  // namespace lldbuild
