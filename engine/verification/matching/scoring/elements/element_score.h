// Fills the match matrix: which input each text of a record matches, and how well. The cells may
// still contradict each other; position scoring decides which of them are used.
#pragma once

#include <span>

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/matching/core/types/state_table.h"
#include "engine/verification/matching/core/types/token.h"
#include "kernel/types.h"

struct SLGInstance;
struct SLGWordMatch;

namespace matching {

// What the record is taken for. Each has its list of elements that are not scored.
enum class SearchType : uint8_t {
  kWhole = 0,           // DontScore
  kPremisePartial = 1,  // DontScorePremisePart
  kStreetPartial = 2,   // DontScoreStreetPart
  kPlacePartial = 3,    // DontScorePlacePart
};

struct ElementScoring {
  SearchType type = SearchType::kWhole;
  bool is_step = false;           // DontScoreStreet holds too
  bool keep_range_texts = false;  // members that are chosen stay so, and are not scored as such

  // Results.
  bool box_tried = false;  // a PO box of the record was found in a token, if not as all of it
  uint16_t unmatched = 0;  // premises that were not typed; an organisation, where it is the premise
};

}  // namespace matching

// Leaves the cells in `scratch.matrix`, unsorted, and sets the state of each text to "no match".
// The record's objects are put into ScoreObjectOrder, and its ranges lose their chosen members.
[[nodiscard]] KXStatus SLGScoreElement(SLGInstance& instance, LL2Data& record,
                                       std::span<SLGToken> tokens, SLGElementStateTable& states,
                                       matching::ElementScoring& scoring);

// Puts `scratch.matrix.order` into the order in which the cells are to be used, the best first.
void SLGScoreSortWordMatches(SLGInstance& instance, std::span<const SLGToken> tokens);

namespace matching {

// The text of the record that a cell of the matrix was scored for, with all its names.
std::string_view ScoredText(const SLGInstance& instance, const SLGWordMatch& cell);

// Whether the score of a cell reaches the threshold of its element.
bool ScoresClose(const SLGInstance& instance, const SLGWordMatch& cell);
bool ScoresExact(const SLGInstance& instance, const SLGWordMatch& cell);

}  // namespace matching

// Forgets the scores that are kept for texts which many records share. No result depends on this.
void SLGClearRetainedScores(SLGInstance& instance);
