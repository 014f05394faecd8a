// Which part of the input that an entry does not account for is most likely its premise. Incomplete
// data know the street but not the house, so the typed house is kept with the entry.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/framework/base/entry_details.h"

namespace framework {

struct TypedInput {
  std::string_view text = {};
  uint32_t terms = 0;
  bool prefers_last_term = false;
  bool is_usa = false;
};
struct KeptInput {
  std::string text = {};  // empty: none; behind a byte 5 may stand its kind
  uint16_t score = 0;     // of the entry, now that the text counts as matched
};
KeptInput ChooseUnusedInput(std::span<const UFUnusedInput> unused, const TypedInput& input,
                            uint16_t score);

}  // namespace framework
