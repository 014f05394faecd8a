// Scores a candidate, an address that the descent below a step has reached, and compares it with
// the best match so far.
#pragma once

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/match_map.h"
#include "engine/verification/matching/core/types/objects.h"
#include "kernel/types.h"

struct SLGInstance;
struct SLGSuppressionResult;

namespace matching {

struct Candidate {
  uint32_t position = 0;
  uint16_t lead_object = kAnyObject;  // see PositionScoring
  bool from_ambiguous_step = false;   // for SearchState::best_is_ambiguous
  bool name_matched = false;          // the scan found a typed name below it
  // A candidate with the last element of the best match is no equivalent of it; members of ranges
  // that are chosen in the record stay so.
  bool compare_records = false;
  bool by_precedence = false;  // between equals the caller's order of data sets decides
  SLGSuppressionResult* suppression = nullptr;  // the set for which it counts; null: the address
};

}  // namespace matching
