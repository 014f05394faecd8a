// What the driver notes about the tokens, or changes in them, before the stages.
#pragma once

#include <span>
#include <string_view>

struct SLGInstance;
struct SLGToken;

// Notes whether the address has a CEDEX, and which tokens say only "the village itself".
void SLGCheckFrenchInput(SLGInstance& instance);
bool SLGHasCedexWord(std::span<const SLGToken> tokens);
void SLGMarkBourgTokens(std::span<SLGToken> tokens);

// Overseas, military and government postcodes, to which the French rules of reliability do not
// apply.
bool SLGIsExemptPostcode(std::string_view text);
