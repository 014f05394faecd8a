// The stage TDS looks one token up in the typedown index, as a rule the postcode, and makes steps
// of the positions that it finds. It is the quickest stage, and forgives nothing in that token.
#pragma once

#include "kernel/types.h"

struct SLGInstance;
struct SLGToken;

[[nodiscard]] KXStatus SLGTypedownSearch(SLGInstance& instance, const SLGToken& token);

// In place of the stages, for CleaningAction U: the postcode alone, when the data has it just once.
[[nodiscard]] KXStatus SLGTypedownListing(SLGInstance& instance);
