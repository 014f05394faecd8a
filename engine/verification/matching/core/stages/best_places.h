// Certified French searches look only in the places on which several tokens agree. For "96100,
// Villexemple" the search for places has found every commune of that name and every part of a
// commune with that postcode; both are kept, and a department or district that was typed too
// narrows each to the positions that lie within it.
#pragma once

struct SLGInstance;

// Fills SearchState::agreed_places from the tokens' place groups.
void SLGScoreFindBestPlacePositions(SLGInstance& instance);
