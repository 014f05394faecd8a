// Scores a record of keys against the tokens that were typed for them. It is the scoring of a
// position in small: no weights, no mismatches, and no price for what is left over.
#pragma once

#include <span>

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// Scores `result.record`, and sets the figures and the sorted map. The states of the keys are
// cleared first; the match matrix is overwritten.
[[nodiscard]] KXStatus MapKeyTokens(SLGInstance& instance, SLGElementStateTable& states,
                                    TokenResult& result);

// Adds what the entry counts for to the figures.
void CountEntry(const SLGMapEntry& entry, TokenFigures& figures);

ObjectStates StatesOfObject(const SLGElementStateTable& table, uint16_t object);
void SetStatesOfObject(SLGElementStateTable& table, uint16_t object, const ObjectStates& states);
// The element is in the record no more.
void ForgetElement(ObjectStates& states, const DDFElementCode& element);

}  // namespace matching
