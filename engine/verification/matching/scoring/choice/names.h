// Which of the people who live at a candidate was typed. Their names hang below the address in an
// additional set: the surname, and below it the forenames and title of each person.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// Chooses among the names below the position: those of the suppression set or, without one, those
// of all other sets. The best joins the candidate's record, match and states. Only the surname does
// when it is open who is meant (people.h), and nothing at a flat that was not typed; there the
// candidate of a suppression set loses its score. Nothing happens without name tokens.
[[nodiscard]] KXStatus AddBestName(SLGInstance& instance, const SLGSuppressionSet* set,
                                   uint32_t position, LL2Data& record, SLGMatch& match,
                                   SLGElementStateTable& states);

// Gives the final match what was typed beside the surname, as far as it has nothing of the data
// there. So a name that is left open comes back whole.
void KeepNameAsTyped(SLGInstance& instance, SLGMatch& match);

}  // namespace matching
