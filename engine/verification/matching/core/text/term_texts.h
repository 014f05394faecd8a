// The terms that a stage offers to the dictionary. A token's term starts as its filtered text
// without a care-of word and a house number, so "c/o 12 High Street" gives "High Street". A stage
// changes terms in place, as its Terms expression asks; the next one starts afresh.
#pragma once

#include <string_view>

struct SLGInstance;

// Before the first stage: builds the terms of the address tokens and notes whether one is a
// postcode.
void SLGTextPrepareTokens(SLGInstance& instance);
// After each stage: builds the terms anew.
void SLGTextRefreshTokens(SLGInstance& instance);

// What CS stands for: cleans the token's term by the rules of its country, which may also give it
// an extra term: "High Street" for "Rose House 25 High Street". The result is whether it has one.
bool SLGCountryReformatToken(SLGInstance& instance, size_t token);

// Without the "Nr" of "Nr Leeds".
std::string_view SLGTextStripLeadingNear(std::string_view text);

namespace matching {

// Without the word, when the text begins with it and goes on.
std::string_view SLGTextStripLeadingWord(std::string_view text, std::string_view word);

}  // namespace matching
