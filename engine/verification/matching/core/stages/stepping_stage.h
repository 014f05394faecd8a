// The stage TD does what a person does at the typedown prompt. It looks a token up as a place or a
// postcode, and below each entry that it finds it lists the streets, organisations or boxes that
// begin with the text of the tokens before it. For "12 Churchil Way, Anytown" that is Anytown, and
// there "12 Churchil Way", "12 Churc" and "Churchil" in turn. All that is listed becomes a step. So
// it forgives any error behind the first letters of a street, and none in the place.
#pragma once

#include <string_view>

#include "kernel/types.h"

struct SLGInstance;

[[nodiscard]] KXStatus SLGTypedownStepSearch(SLGInstance& instance);

namespace matching {

// One step into an entry of the instance's last look-up in the typedown index.
struct IndexStep {
  uint16_t object = 0;         // what was looked up: the place or the postcode
  std::string_view looked_up;  // and by which text
  int32_t entry = 0;
  std::string_view entry_text;
  uint32_t kind = 0;  // typedown::kStreets, kOrganisations or kBoxes
};

}  // namespace matching

// Scores as steps the names below the entry that begin with the text; *found is whether there were
// any, if too many to list. Gives matching::kStopSearch when the time is over.
[[nodiscard]] KXStatus SLGTypedownStepScore(SLGInstance& instance, const matching::IndexStep& step,
                                            std::string_view text, uint32_t limit, bool* found);
// The same with a progress text; a text that finds nothing is tried again with its first letters.
[[nodiscard]] KXStatus SLGTypedownStepWithText(SLGInstance& instance,
                                               const matching::IndexStep& step,
                                               std::string_view text);
