// The premise stack: the pieces of the input that a step has left over and that may name a premise,
// an organisation, a box or a person. They are what the scan below the step looks for.
#pragma once

#include <string_view>

#include "engine/verification/matching/core/types/step.h"
#include "kernel/types.h"

struct SLGInstance;

// Makes the stack anew from what the step's map leaves of the tokens, and from the name tokens.
[[nodiscard]] KXStatus SLGPremiseStackBuild(SLGInstance& instance, const matching::Step& step);

// A premise loses its care-of word and its leading zeros. A text without a digit goes before the
// numbers on its side of the street, or nowhere when the instance takes no such premises.
void SLGPremiseStackPush(SLGInstance& instance, std::string_view text, uint32_t objects,
                         bool after_street);
// Pushes each word of the text that has a digit.
void SLGPremiseStackPushNumbers(SLGInstance& instance, std::string_view text, uint32_t objects,
                                bool after_street);
// For the Dutch "Kerkstraat 12 bis 3", pushes "12 3".
void SLGPremiseStackPushNumberPair(SLGInstance& instance);
void SLGPremiseStackAddNameTokens(SLGInstance& instance);
// Leaves only the numbers of words such as "304-306", "25/2" and "19A", each as a word of its own.
// False when there were none.
bool SLGPremiseStackSplitNumbers(SLGInstance& instance);

bool SLGPremiseStackHasDigit(const SLGInstance& instance);
