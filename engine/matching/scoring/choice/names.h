// Which of the people who live at a candidate was typed. Their names hang below the address in an
// additional set: the surname, and below it the forenames and title of each person.
#pragma once

#include "engine/matching/core/types/instance.h"

// Chooses among the names below the position: those of the suppression set or, without one, those
// of all other sets. The states of the names become those of the best; its score is 0 without one.
[[nodiscard]] KXStatus SLGNameScorePosition(SLGInstance& instance, const SLGSuppressionSet* set,
                                            SLGElementStateTable& states, SLGNameResult& best,
                                            uint32_t position);

namespace matching {

// The same, and the best name joins the candidate's record and match. Nothing without name tokens.
[[nodiscard]] KXStatus AddBestName(SLGInstance& instance, const SLGSuppressionSet* set,
                                   uint32_t position, LL2Data& record, SLGMatch& match,
                                   SLGElementStateTable& states);

}  // namespace matching
