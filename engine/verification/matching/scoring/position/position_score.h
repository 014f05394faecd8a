// Scores one record against the input. Each element that matches earns up to 100 points and takes
// the characters that it matched, so "12 High Street, Anytown, AB1 2CD" scores 400 at that address.
// A premise of the record that was not typed costs 90.
#pragma once

#include "engine/verification/matching/core/types/match.h"
#include "engine/verification/matching/core/types/state_table.h"
#include "engine/verification/matching/scoring/elements/element_score.h"

namespace matching {

class SiblingStreets;

struct PositionScoring {
  uint32_t position = 0;
  // kPostcode for a record that was reached through its postcode, which then earns no points.
  uint16_t lead_object = kAnyObject;
  SearchType type = SearchType::kWhole;
  bool leaf = true;  // the record is an address; any other loses 90, unless it is a step
  bool is_step = false;
  bool keep_range_texts = false;
  SiblingStreets* siblings = nullptr;  // of a step that is one of many streets

  // Results.
  uint32_t matched_objects = 0;   // a bit for each object type of which something matched
  uint32_t dropped_ranges = 0;    // and for each that a range stands for in which no member matched
  bool unmatched_number = false;  // a matched element has a number that was not typed
  bool box_tried = false;
};

}  // namespace matching

// Sets the match's map and all its figures but name_score, confidence, deficit, order_overrides and
// is_box, and fills the states. In the record it notes which names and which members matched.
[[nodiscard]] KXStatus SLGScorePosition(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                                        SLGElementStateTable& states,
                                        matching::PositionScoring& scoring);

// Takes the points and counts of the street or the premise out of a match; its map stays. False
// when the map has no such entry.
bool SLGMatchWithdrawClass(SLGInstance& instance, SLGMatch& match, uint16_t object);
