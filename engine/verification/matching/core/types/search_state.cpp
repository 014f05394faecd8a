#include "engine/verification/matching/core/types/search_state.h"

void matching::SearchState::Reset() {
  static_cast<SearchValues&>(*this) = {};

  steps.Clear();
  step_positions.Clear();
  steps_noted = 0;
  permutations.clear();

  premise_stack.Clear();
  drilled.Clear();
  drilled_by_postcode.Clear();
  partials.premises.clear();
  partials.streets.clear();
  partials.places.clear();
  aus_lists.Clear();
  unmapped_elements.clear();
  agreed_places.clear();
  highrise_positions.clear();
  plus_fours.clear();
  set_aside.clear();

  SLGMatchClear(best);
  equivalent_streets.clear();
  alternatives.clear();
  set_bests.clear();
  suppression.Reset();
  name.Reset();
}
