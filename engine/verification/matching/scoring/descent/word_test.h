// The Australian stages take a hit of the typedown index only when it is exact in the way that the
// running stage asks for: by the locality's own name or by a bordering one, and by the street's
// official name or by another.
#pragma once

#include <string_view>

#include "engine/verification/matching/core/types/search_state.h"

struct SLGInstance;

namespace matching {

struct TypedWords {
  uint16_t object = 0;           // of the place or postcode
  std::string_view word;         // as it was looked up
  std::string_view street = {};  // the text of the step below it
  bool number_skipped = false;   // the step has passed over a house number in it
};

}  // namespace matching

// What an Australian stage leaves out of account: the value for `search.stage_filter`.
matching::StageFilter SLGStageWordFilter(const SLGInstance& instance, uint16_t stage);

// Whether the word is a whole name of the position's record, and its street passes the stage's
// test.
[[nodiscard]] KXStatus SLGScoreRecordHasWord(SLGInstance& instance, uint32_t position,
                                             const matching::TypedWords& typed, bool* found);

// Whether a name of the value begins with the text or, with number_skipped, with what follows a
// word with a digit in it.
bool SLGTextEqualsValuePart(std::string_view text, std::string_view value, bool number_skipped,
                            uint16_t name_number);
