/*
 * Leads from the position of a step to scored addresses. SLGScoreWithPremiseStack first scans
 * below the step when there is a premise stack or a typed name, then drills the tree from the same
 * position, and last hands over to the suppression sets. A drilled position goes through
 * AdmitCandidate, which turns away those seen before, and is then read and given to
 * SLGScoreCandidate. The record in work lies in the finders of the instance, where the next
 * candidate overwrites it. Any status other than 0, kStopSearch among them, ends the descent at
 * once.
 */
#include "engine/verification/matching/scoring/descent/drilling.h"

#include <cstdio>

#include "engine/datafiles/records/merge.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/precedence.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/rules/suppression/sets.h"
#include "engine/verification/matching/scoring/descent/premise_scan.h"
#include "engine/verification/matching/scoring/descent/premise_stack.h"
#include "engine/verification/matching/scoring/elements/element_score.h"

namespace matching {
namespace {

// Lives for one descent and keeps a reference to it, so the Descent must outlast it. The count of
// leaves runs on through the recursion, which makes the limit one for the whole walk and not one
// for each branch.
class Drill {
 public:
  Drill(SLGInstance& instance, const Descent& descent)
      : instance_(instance), tree_(instance.data.tree->Tree()), descent_(descent) {}

  // Every address below the position, up to the limit of DrillAllChildren.
  KXStatus SLGDrillLeaves(uint32_t position) {
    // The limit is checked before each child: with a limit of 3, a fourth leaf is not scored. A
    // leaf counts even if it has been a candidate before, since the count goes up before Score
    // finds that out.
    for (uint32_t child = FirstChild(position); child != 0 && !IsDone();
         child = NextSibling(child)) {
      if (FirstChild(child) != 0) {
        RETURN_IF_ERROR(SLGDrillLeaves(child));
      } else {
        ++leaves_;
        RETURN_IF_ERROR(Score(child));
      }
    }
    return 0;
  }

  // The placeholder for "the building itself", or else the address that is alone below the
  // position.
  KXStatus SLGDrillChildren(uint32_t position, bool take_placeholder) {
    uint32_t child = FirstChild(position);
    for (uint32_t other = child; take_placeholder && other != 0; other = NextSibling(other)) {
      if (tree_.Object(other) == datafiles::kPlaceholder) return Score(other);
    }

    // Goes down as long as each level has exactly one child. A postcode with one house that has
    // one flat gives the flat. If the house has two flats, the loop ends at the first of them and
    // nothing is scored, as nothing tells which is meant.
    for (; child != 0 && NextSibling(child) == 0; child = FirstChild(child)) {
      if (FirstChild(child) == 0) return Score(child);
    }
    return 0;
  }

  // Nothing but names lies below the position.
  bool IsLeaf(uint32_t position) const { return FirstChild(position) == 0; }

  KXStatus Score(uint32_t position) {
    return SLGScoreDrillPosition(instance_, descent_.CandidateAt(position));
  }

 private:
  // Both give 0 for none. Names are not part of an address.
  uint32_t FirstChild(uint32_t position) const {
    // Looks at the first child alone. Where that is a name, the node counts as having no children,
    // and so the drilling ends at the address and not at a resident.
    uint32_t child = 0;
    const bool found = tree_.FirstChild(position, &child) == 0;
    return found && tree_.Object(child) != datafiles::kName ? child : 0;
  }
  uint32_t NextSibling(uint32_t position) const {
    uint32_t sibling = 0;
    return tree_.NextSibling(position, &sibling) == 0 ? sibling : 0;
  }

  bool IsDone() const {
    // A limit of UINT16_MAX means no limit.
    const uint16_t limit = instance_.Settings().drill.limit;
    return instance_.search.stopped || (limit != UINT16_MAX && leaves_ >= limit);
  }

  SLGInstance& instance_;
  const datafiles::JoinedTree& tree_;
  const Descent& descent_;
  uint32_t leaves_ = 0;
};

void TracePremiseStack(const SLGInstance& instance) {
  instance.trace.Write("\nPremise stack:\n");
  for (const SLGPremiseStackEntry& entry : instance.search.premise_stack) {
    instance.trace.Print("<%s>\n", entry.text.c_str());
  }
  instance.trace.Write(instance.search.premise_stack.empty() ? "<Empty>\n\n" : "\n");
}

// Gives false as soon as anything is on the premise stack, whatever the mode. With
// kOnlyWithPremise the step must also have a premise already, so a bare street or postcode is not
// drilled to all its leaves.
bool DrillsAllLeaves(const SLGInstance& instance, const LL2Data& step) {
  const settings::DrillRule& rule = instance.Settings().drill;
  if (!rule.on || !instance.search.premise_stack.empty()) return false;
  return rule.mode == settings::DrillRule::kAlways ||
         (rule.mode == settings::DrillRule::kOnlyWithPremise &&
          (SLGElementObjectBits(step) & ObjectBit(datafiles::kPremise)) != 0);
}

// Overwrites finders->candidate. Callers that still need something from the record there must take
// it out first.
KXStatus ReadAndScore(SLGInstance& instance, const Candidate& candidate) {
  LL2Data& record = instance.data.finders->candidate;
  RETURN_IF_ERROR(instance.data.tree->GetDataAt(candidate.position, &record));
  if (instance.data.additional_sets > 0) LL2MergeRangeLevels(record);
  return SLGScoreCandidate(instance, record, candidate);
}

// A scan compares whole words. Where "304-306", "25/2" or "19A" was typed and is not to be found,
// the data may have a house 304, a flat 2 at number 25, or only number 19. And where it finds a
// run, they may have the 12 and BIS of "12bis" beside that.
KXStatus ScanForPremises(SLGInstance& instance, const Descent& descent, const LL2Data& step) {
  // Whole words go first because a match of high confidence spares the second scan. In that case
  // the numbers on the stack are not split either, as the condition stops before the call.
  RETURN_IF_ERROR(SLGScanBelowForPremises(instance, descent, step));
  const SLGMatch& best = instance.search.best;
  const bool is_sure = best.HasRecord() && best.figures.confidence == kHighConfidence;
  if (is_sure || !SLGPremiseStackSplitNumbers(instance)) return 0;
  return SLGScanBelowForPremises(instance, descent, step);
}

KXStatus ScanAndDrill(SLGInstance& instance, const Descent& descent) {
  Drill drill(instance, descent);
  if (descent.leaf) return drill.Score(descent.position);

  // The step has a record of its own, apart from finders->candidate. It is read through both scans
  // and the choice of how to drill, while each address scored on the way overwrites the other one.
  LL2Data& step = instance.data.finders->scan_base;
  RETURN_IF_ERROR(instance.data.tree->GetDataAt(descent.position, &step));
  const bool has_stack = !instance.search.premise_stack.empty();
  if (has_stack || !instance.request.name_tokens.empty()) {
    RETURN_IF_ERROR(ScanForPremises(instance, descent, step));
  }

  // An address that is searched for the names below it is a candidate without them too.
  if (drill.IsLeaf(descent.position) && SLGIsPositionSpecial(step, descent.position)) {
    return drill.Score(descent.position);
  }
  if (DrillsAllLeaves(instance, step)) return drill.SLGDrillLeaves(descent.position);
  // With something on the stack, the placeholder of a building is taken only under
  // AllowNullMatches; otherwise just a lone chain of children counts. With an empty stack the
  // placeholder is always taken.
  return drill.SLGDrillChildren(descent.position,
                                instance.Settings().AllowNullMatches || !has_stack);
}

}  // namespace

// Also fills in candidate.suppression, by which SLGScoreCandidate chooses its rules, so it has to
// run before the scoring. A position of a suppression set is remembered in that set's own list,
// the others in the drill lists of the search. For a data set that is neither, *is_new stays false
// and the status is 0.
KXStatus AdmitCandidate(SLGInstance& instance, std::string_view data_set, Candidate& candidate,
                        bool* is_new) {
  candidate.suppression = SLGSuppFindSetResult(instance, data_set);
  *is_new =
      candidate.suppression != nullptr && candidate.suppression->visited.Insert(candidate.position);
  if (candidate.suppression != nullptr || !CountsAsAddress(instance, data_set)) return 0;
  return SLGScoreAddDrillPosition(instance, candidate.lead_object, candidate.position, is_new);
}

}  // namespace matching

KXStatus SLGScoreWithPremiseStack(SLGInstance& instance, const matching::Descent& descent) {
  if (instance.trace.Detail()) matching::TracePremiseStack(instance);
  RETURN_IF_ERROR(matching::ScanAndDrill(instance, descent));
  // Comes last because each new address is passed to ListForSuppression while the descent is still
  // running.
  return SLGSuppScoreListedPositions(instance);
}

KXStatus SLGScoreAddDrillPosition(SLGInstance& instance, uint16_t lead_object, uint32_t position,
                                  bool* is_new) {
  constexpr size_t kProgressInterval = 100;
  const bool by_postcode =
      lead_object == datafiles::kPostcode && !instance.Settings().TypedownScoreGeneric;
  // There are two lists, so an address that was scored with the postcode in the lead can be scored
  // once more when something else leads to it. Under TypedownScoreGeneric one list serves for
  // both.
  SLGDrillList& list = by_postcode ? instance.search.drilled_by_postcode : instance.search.drilled;
  *is_new = list.Insert(position);
  if (*is_new) matching::ListForSuppression(instance, position);
  // The clock is asked when the list has 100, 200, 300 positions and so on. A repeated position
  // does not make the list longer, so at 100 each repeat asks again.
  if (list.size() % kProgressInterval != 0) return 0;

  char progress[48];
  std::snprintf(progress, sizeof progress, "Drilling (level %zu)", list.size());
  SLGCheckTermination(instance, progress);
  return SLGSearchTimedOut(instance) ? matching::kStopSearch : 0;
}

// The candidate comes by value, since AdmitCandidate writes the suppression set into it. A
// position outside the additional sets goes by an empty set name.
KXStatus SLGScoreDrillPosition(SLGInstance& instance, matching::Candidate candidate) {
  const LL2SetInfo* set = matching::AdditionalSetAt(instance, candidate.position);
  bool is_new = false;
  RETURN_IF_ERROR(matching::AdmitCandidate(
      instance, set != nullptr ? set->name : std::string_view(), candidate, &is_new));
  return is_new ? matching::ReadAndScore(instance, candidate) : 0;
}

KXStatus SLGScoreCandidate(SLGInstance& instance, LL2Data& record,
                           const matching::Candidate& candidate) {
  // Records of a suppression set go past the rules of the country, straight to the generic
  // scoring.
  if (candidate.suppression != nullptr) return GenericScoreResult(instance, record, candidate);
  return matching::RulesOfCountry(instance.options.kind)
      .ScoreCandidate(instance, record, candidate);
}
