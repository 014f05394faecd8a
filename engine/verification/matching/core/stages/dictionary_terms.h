// Makes the terms of the dictionary from the tokens of the running stage.
#pragma once

#include "engine/verification/matching/core/stages/dictionaries.h"
#include "engine/verification/matching/core/types/token.h"

namespace matching {

struct TermCounts {
  size_t all = 0;
  size_t extra = 0;   // second tries for a token: one of the two is bound to be missing
  size_t places = 0;  // tokens that stand as the positions of their place
};

// Adds the terms of the stage's tokens, but for those in the mask, to the instance's term parts.
TermCounts AddTokenTerms(SLGInstance& instance, uint32_t left_out_tokens);

// Lets the positions of the token's chosen places stand in for the term's text.
void UsePlacePositions(const SLGToken& token, TermParts& term);

// How many terms a hit may lack: one of three or four, two of five or six, and so on.
uint16_t AllowedMissingTerms(const SLGInstance& instance, const TermCounts& counts);

// Tells the client and the trace.
void AnnounceTerms(SLGInstance& instance, std::span<const TermParts> terms);

}  // namespace matching

// Applies the change that the stage has for the token to its term. True when the positions of its
// place are to stand in for the text.
bool SLGBrenvikTermText(SLGInstance& instance, size_t token);
// Adds the elements that the token's term may match in the stage.
void SLGBrenvikTermFilter(SLGInstance& instance, size_t token, matching::TermParts& term);

// "123 North Main" becomes "123 N Main", as the data of the United States have it.
void SLGUsaAbbreviateDirection(const settings::Habits& habits, std::string& text);
