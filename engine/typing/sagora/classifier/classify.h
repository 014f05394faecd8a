// Cuts a typed line into the elements of an address by the shapes of its words and a few tables.
// What is plain to see is taken first: postcode, state, box, unit and house number. Where the
// street ends and the town begins often is not, and each likely place gives a cut of its own.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/typing/sagora/classifier_api.h"

namespace classifier {

struct Piece {
  Type type = kUnrecognised;
  std::string text = {};
  size_t word = 0;  // the first of the input that it has
};
using Cut = std::vector<Piece>;  // in the order of the input; never empty

// At most eight, the likeliest first.
std::vector<Cut> Classify(std::string_view input, std::string_view data_set);

// That of the first piece that is no street.
Type PrincipalType(const Cut& cut);

}  // namespace classifier
