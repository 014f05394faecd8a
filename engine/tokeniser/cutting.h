// Cuts the input at its commas into tokens, and puts its lines together again.
//
//   "Rose House, 25 High Street",-,Anytown
//
// has three lines and four pieces. The first two pieces are tokens of line 0, because the comma
// between them stands in quotes. The dash has no letter or digit: it is a filler, which is kept
// only so that the lines can be rebuilt. A piece that is longer than a token goes on in the next
// one. Pieces beyond the 32nd are passed over.
#pragma once

#include <string_view>

#include "engine/tokeniser/input_layout.h"
#include "engine/tokeniser/token_block.h"

namespace tokeniser {

// What becomes of a piece that is one letter, as in "12, A, High Street".
enum class LoneLetters { kStay, kJoinNumbers, kJoin };

// Starts the block anew.
void CutIntoTokens(std::string_view text, const InputLayout& layout, LoneLetters letters,
                   TOKTokenBlock& block);

}  // namespace tokeniser
