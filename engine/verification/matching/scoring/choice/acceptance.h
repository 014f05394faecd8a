// The last steps of a candidate that may be better than the best match: the rules of the data set
// give it its confidence, and it is stored if it wins the decision.
//
//   9  Essential and Preferred hold, FlagClose and TestFail do not, and all input has its place
//   5  Essential holds
//   0  it does not. Such a match is stored all the same, until a better one comes.
#pragma once

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/choice/candidate.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "engine/verification/matching/scoring/position/tag_merge.h"

namespace matching {

// A candidate with all that its scoring has found out.
struct ScoredCandidate {
  // What a rule script is asked about. Only some rules may lower the confidence.
  enum class Confidence { kStays, kMayFall };
  bool RuleHolds(const SLGInstance& instance, std::string_view name, const SLGRuleScript& rule,
                 Confidence confidence = Confidence::kStays);
  // The suppression set for which it counts, or null.
  const SLGSuppressionSet* Set() const {
    return origin.suppression != nullptr ? origin.suppression->set : nullptr;
  }
  // Only then does it bear on the course of the search.
  bool IsForResult(const SLGInstance& instance) const { return holder == &instance.search.best; }

  const Candidate& origin;
  LL2Data& record;
  MergedTags& merged;
  SLGMatch& match;
  const SLGElementStateTable& states;
  SLGMatch* holder = nullptr;  // see SLGBestHolder
  PositionScoring scoring = {};
  bool essential = false;     // the rule of that name held
  uint16_t out_of_order = 0;  // elements that were charged for it
  int tie_direction = 0;
  bool is_stored = false;  // as the best match
};

}  // namespace matching

// `best` is the match that the candidate competes with; it is empty when there is no holder.
[[nodiscard]] KXStatus SLGAcceptCandidate(SLGInstance& instance,
                                          matching::ScoredCandidate& candidate,
                                          const SLGMatch& best);

// The match that a candidate competes with. A suppression set has a best match of its own. So has
// each of several additional sets, until the caller's precedence decides between them; null for
// such a set that has none yet.
SLGMatch* SLGBestHolder(SLGInstance& instance, const LL2Data& record,
                        const matching::Candidate& candidate);
// Copies the match into its holder.
SLGMatch& SLGBestStore(SLGInstance& instance, const SLGMatch& match, SLGMatch* holder);

// Adds the bits of the objects that a run of the record stands for of which no member was typed.
// True when the range stands for a member of the base data, which needs no choice.
bool SLGRangeUnmappedObjects(const LL2Data& record, matching::MapView map, uint32_t& objects);
