// Reads the tokens of a search as units, once, so that scoring finds where a unit of the data was
// typed without comparing any text.
#pragma once

struct SLGInstance;
struct SLGToken;

// Fills `token.units` from its text, of at most kLongestTokenText characters, and its masks. A
// token that can only be a PO box loses its blanks. Whoever changes a token's text calls this
// again.
void SLGTokenEquivalences(SLGInstance& instance, SLGToken& token);

// Marks the words that were typed more than once in the address, unless the settings switch that
// off. In "2 Church Lane, Church End" the street and the locality must not fight for one "Church".
void SLGListDuplicateInputWords(SLGInstance& instance);
