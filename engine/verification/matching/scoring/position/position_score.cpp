// The road of one position: element scoring fills the match matrix, its cells are sorted and then
// assigned to the input (assignment.h), the weighted elements are graded (weights.h), and what was
// not matched is counted (mismatches.h). This file adds up the score.
#include "engine/verification/matching/scoring/position/position_score.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "engine/verification/matching/scoring/position/assignment.h"
#include "engine/verification/matching/scoring/position/element_order.h"
#include "engine/verification/matching/scoring/position/mismatches.h"
#include "engine/verification/matching/scoring/position/sibling_streets.h"
#include "engine/verification/matching/scoring/position/typed_numbers.h"
#include "engine/verification/matching/scoring/position/weights.h"

namespace matching {
namespace {

// Just less than a match earns, so that the right flat in an unnamed building beats the street.
constexpr int kPremiseDeficit = 90;
// Worth as much as one element that matches in full. The trace line in AddUpScore spells the
// figure out, so both must change together.
constexpr int kMissingDataBonus = 100;
// Of indexes::SearchWork, for each token beyond those of an address that a position is compared
// with.
constexpr size_t kTokensOfAddress = 10;
constexpr uint64_t kStepsOfToken = 40;

void TraceTokenHeads(const SLGInstance& instance, uint32_t position) {
  const Tokens& tokens = instance.request.tokens;
  instance.trace.Print("\nScoring position: %u\n\n%30s", position, "");
  for (size_t i = 0; i < tokens.size(); ++i) {
    // Without tokenLeft the last token comes first: three tokens are printed as 2, 1, 0.
    const size_t token = instance.Settings().tokenLeft ? i : tokens.size() - 1 - i;
    instance.trace.Print("%-23.23s", tokens[token].text.c_str());
  }
  instance.trace.Write("\n");
}

void TraceClassTable(const Trace& trace, const Figures& figures, int general) {
  constexpr char kRule[] =
      "---------------------------------------------------------------------------";
  trace.Print(
      "\n            Org |  PO Box | Premise |  Street |  Place | Postcode | General\n%s\n"
      "Scores |   %4u |    %4u |    %4u |    %4u |   %4u |     %4u |   %4d \n%s\n",
      kRule, figures.organisation.total, figures.box.total, figures.premise.total,
      figures.street.total, figures.place.total, figures.postcode.total, general, kRule);
}

// All but what the choice between candidates has set.
void ClearPositionFigures(Figures& figures) {
  static constexpr Figures kCleared;  // in memory once, as it is large
  // These are copies, which is why they survive the assignment that follows. std::tie writes them
  // back by position, so both lists need the same fields in the same order.
  const auto kept = std::tuple(figures.name_score, figures.confidence, figures.deficit,
                               figures.order_overrides, figures.is_box);
  figures = kCleared;
  std::tie(figures.name_score, figures.confidence, figures.deficit, figures.order_overrides,
           figures.is_box) = kept;
}

// A row of ScorePreferredOrder: where both elements match the same input, the other yields, even if
// it scores more; with a percentage, only when it does not score that much more.
void ApplyPreferredOrder(SLGInstance& instance, const settings::PreferredOrder& rule) {
  const uint16_t threshold = SLGLookupWeight(instance.Thresholds().close, rule.preferred);
  SLGWordMatch *preferred = nullptr, *other = nullptr;
  // Cells run from the highest score down, so the first one found for an element is its best, and
  // the first one below the threshold ends the search.
  for (SLGWordMatch* cell : instance.scratch.matrix.order) {
    if (cell->score < threshold || cell->score == 0) break;
    if (preferred == nullptr && SameElement(cell->element, rule.preferred)) preferred = cell;
    if (other == nullptr && SameElement(cell->element, rule.other)) other = cell;
  }
  // If the preferred cell is ahead already, nothing needs to change. Equal scores go on, as the
  // rule then has to decide.
  if (preferred == nullptr || other == nullptr || other->score < preferred->score) return;

  const bool overlap =
      preferred->token == other->token && preferred->input_span.Overlaps(other->input_span);
  // With 5 percent and the other cell at 100, the preferred one needs at least 100 - 5 * 100 / 100
  // = 95. A percentage of 0 sets no limit.
  const bool is_near = rule.percentage == 0 ||
                       preferred->score >= other->score - rule.percentage * other->score / 100;
  if (!overlap || !is_near) return;

  other->score = 0;
  instance.trace.Tell("\nRemoving score from OLT = %d%d%d, token = %d. Preferred OLT = %d%d%d\n",
                      rule.other.object, rule.other.level, rule.other.tag, other->token,
                      rule.preferred.object, rule.preferred.level, rule.preferred.tag);
  // The zeroed cell has to sink to its new place, because the next rule stops at the first low
  // cell and would miss those behind it.
  SLGScoreSortWordMatches(instance, instance.request.tokens);
}

// Every street has a number 12, so a house number means nothing in a street that was not typed.
bool IsInWrongStreet(const SLGInstance& instance, const Figures& figures,
                     const Mismatches& mismatches) {
  if (!mismatches.has_street || mismatches.irish_premise ||
      figures.street.total >= SLGLookupWeight(instance.Thresholds().close, {datafiles::kStreet})) {
    return false;
  }
  // An exact postcode can stand in for the street, but only where the settings ask for it. "12,
  // Anytown, C:AB1 2CD" then keeps its number and scores 300 instead of 200.
  if (instance.Settings().HighResPostcode && mismatches.postcode_exact) return false;
  // A street that earned nothing because there was nothing in it to score is no evidence of
  // another street, so the house number keeps its points.
  const bool street_is_nameless =
      figures.street.total == 0 &&
      std::ranges::any_of(instance.scratch.matrix.order, [](const SLGWordMatch* cell) {
        return cell->nothing_to_score && cell->element.object == datafiles::kStreet;
      });
  return !street_is_nameless;
}

// The data knows no premises here, so the house number that was typed may well be right.
bool EarnsMissingDataBonus(const SLGInstance& instance, const LL2Data& record,
                           const Figures& figures) {
  const Options& options = instance.options;
  if (!options.premise_can_be_unknown || !instance.search.premise_stack_has_digit) {
    return false;
  }
  const uint32_t premises = ObjectBit(datafiles::kPremise) | ObjectBit(datafiles::kOrganisation) |
                            ObjectBit(datafiles::kPoBox);
  // Premises may not be known through a range either. A range of postcodes alone says nothing
  // about them, nor does one without items, for which all_of holds.
  const LL2Range* range = LL2GetRangeOfData(record);
  return (figures.objects & premises) == 0 &&
         (range == nullptr || std::ranges::all_of(range->items, [](const LL2RangeItem& run) {
            return run.wObjType == datafiles::kPostcode;
          }));
}

// Starts from the general points in total and adds the classes. The country adjusts first, so that
// the sums use its figures; street and premise come last, because they may be withheld.
int AddUpScore(SLGInstance& instance, const LL2Data& record, SLGMatch& match,
               const Mismatches& mismatches, int total) {
  const Trace& trace = instance.trace;
  Figures& figures = match.figures;
  RulesOfCountry(instance.options.kind).AdjustPoints(figures, total);
  if (trace.Detail()) TraceClassTable(trace, figures, total);
  total +=
      figures.organisation.total + figures.box.total + figures.place.total + figures.postcode.total;

  if (IsInWrongStreet(instance, figures, mismatches)) {
    trace.Tell("\nStreet score below threshold (premise score will not be added)\n");
    // Here the counts of both classes go too, not just their points. street_and_premise_added is
    // not set on this path, so the withdrawal takes nothing from the score.
    if (instance.options.Country().wrong_streets_are_withdrawn) {
      SLGMatchWithdrawClass(instance, match, datafiles::kStreet);
      SLGMatchWithdrawClass(instance, match, datafiles::kPremise);
    }
    return total;
  }
  // Tells a later SLGMatchWithdrawClass that the score holds these points, so that it takes them
  // off again.
  figures.street_and_premise_added = true;
  total += figures.street.total + figures.premise.total;

  // A record of which nothing matched gets no bonus. "13 High St" in a street without premises
  // gets 100 + 100 = 200. Returning here keeps this bonus and that of ScoreMissingBonus from both
  // being given.
  if (total != 0 && EarnsMissingDataBonus(instance, record, figures)) {
    trace.Tell("\nBonus 100 for missing data in address\n");
    figures.premise.total += kMissingDataBonus;
    return total + kMissingDataBonus;
  }
  return LacksBonusElement(instance, record) ? total + SLGApplyMissingBonus(instance, figures)
                                             : total;
}

// While stepping down from places, a token that is all of one element is nothing else from now on.
void NarrowTokenMasks(SLGInstance& instance) {
  const bool narrows_determined = instance.Settings().maskBatch;
  for (size_t i = 0; i < instance.request.tokens.size(); ++i) {
    SLGToken& token = instance.request.tokens[i];
    // An override of 0 would clear the mask, so it counts as none. Otherwise a determined mask of
    // 0110 with override 0010 is cut to 0010, while one that is 0010 already is skipped.
    if (token.mask_override == 0 || (token.determined.mask & ~token.mask_override) == 0) continue;
    (narrows_determined ? token.determined.mask : token.objects) &= token.mask_override;
    instance.trace.Tell("\n\nSetting token %s object mask: token %zu, mask %x\n",
                        narrows_determined ? "batch" : "search", i, token.mask_override);
  }
}

// Takes 90 for each unmatched premise and 90 more if the record is no address: two unmatched
// premises turn 200 into 20. The score stops at 0.
void ChargeForPremises(const SLGInstance& instance, Figures& figures, uint16_t unmatched,
                       const PositionScoring& scoring) {
  const Trace& trace = instance.trace;
  const int deficit = kPremiseDeficit * unmatched;
  // Compared while the score is still whole. A deficit larger than the score is not recorded: at
  // 100 points one premise records 90, two record nothing.
  if (deficit <= figures.score) figures.premise_deficit = static_cast<uint16_t>(deficit);
  TakePoints(figures.score, deficit);
  if (unmatched > 0 && trace.Detail())
    trace.Print("\nDeficit for premise mismatches: %d\n", deficit);

  if (scoring.leaf || scoring.is_step) return;
  TakePoints(figures.score, kPremiseDeficit);
  trace.Tell("\nDeficit for non-leaf premise match: 90\n");
}

// All but what the country adds.
KXStatus ScoreByElements(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                         SLGElementStateTable& states, PositionScoring& scoring) {
  const Trace& trace = instance.trace;
  Figures& figures = match.figures;
  if (trace.Detail()) TraceTokenHeads(instance, scoring.position);
  // Clears what an earlier record left, since the stages below build on the map, the states and
  // the figures. box_tried is gathered over several calls instead of being reset.
  match.map.clear();
  states.Clear();
  ClearPositionFigures(figures);
  figures.objects = SLGElementObjectBits(record);
  scoring.unmatched_number = false;

  ElementScoring elements = {.type = scoring.type,
                             .is_step = scoring.is_step,
                             .keep_range_texts = scoring.keep_range_texts};
  RETURN_IF_ERROR(SLGScoreElement(instance, record, instance.request.tokens, states, elements));
  scoring.box_tried |= elements.box_tried;
  SLGScoreSortWordMatches(instance, instance.request.tokens);
  for (const settings::PreferredOrder& rule : instance.Settings().preferredOrder) {
    ApplyPreferredOrder(instance, rule);
  }

  trace.Tell("\nPAF score   Type   Position   Weight   PostCode   Used   Rejected\n\n");
  SLGSplitStreetParts(instance, record);
  SLGPafApplyElementPairs(instance);
  const int general = SLGScoreAssignWordMatches(instance, record, match, states, scoring);
  SLGPafTotalClassScores(instance, record, match, states);
  SLGSortMap(match.map);
  MoveOffOtherNumbers(instance, match.map);
  trace.Tell("\n");

  // Must precede the count, which would otherwise take sub-items that the chosen name lacks for
  // mismatches.
  SLGClearMissingWordSlots(record, states);
  const Mismatches mismatches =
      SLGCountPafMismatches(instance, record, states, scoring.keep_range_texts);
  figures.mismatches = mismatches.count;
  scoring.matched_objects = mismatches.matched_objects;
  scoring.dropped_ranges = mismatches.dropped_ranges;
  figures.score = static_cast<uint16_t>(AddUpScore(instance, record, match, mismatches, general));

  if (instance.search.phase == Phase::kTypedownStep) NarrowTokenMasks(instance);
  // Where premises can be unknown, a different number is not charged: "13 High St" keeps 100 at
  // number 12 instead of falling to 10.
  if (!instance.options.premise_can_be_unknown) {
    ChargeForPremises(instance, figures, elements.unmatched, scoring);
  }
  trace.Tell("\nTotal Score = %u\n\n", figures.score);

  if (!instance.Settings().SubItemDistanceCount.empty()) {
    figures.item_distance = SLGMeasureSplitElementGaps(instance, match.map);
  }
  return 0;
}

}  // namespace
}  // namespace matching

// A street that is one of many may find its result with its siblings and skip the scoring. The
// country's check runs in both cases and after Keep, so what is kept lacks its changes.
KXStatus SLGScorePosition(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                          SLGElementStateTable& states, matching::PositionScoring& scoring) {
  using namespace matching;
  SiblingStreets* siblings = scoring.siblings;
  if (siblings == nullptr || !siblings->Recall(instance, record, match, states, scoring)) {
    // Raised to ten at least, because the subtraction is unsigned and three tokens would wrap
    // round to a huge amount of work. Twelve tokens cost 2 * 40 = 80 steps.
    const size_t tokens = std::max(instance.request.tokens.size(), kTokensOfAddress);
    instance.search.work.Do(kStepsOfToken * (tokens - kTokensOfAddress));
    RETURN_IF_ERROR(ScoreByElements(instance, record, match, states, scoring));
    if (siblings != nullptr) siblings->Keep(record, match, states, scoring);
  }
  return RulesOfCountry(instance.options.kind)
      .CheckScoredPosition(instance, record, match, states, scoring);
}

// Undoes what the map's entries of this class added to the figures, one by one. As the entries
// stay, a second call for the same class would take their counts off again.
bool SLGMatchWithdrawClass(SLGInstance& instance, SLGMatch& match, uint16_t object) {
  using namespace matching;
  if (FindEntryOfObject(match.map, object) == nullptr) return false;
  Figures& figures = match.figures;
  ClassScore& points = *figures.ClassOf(object);
  // Points that AddUpScore withheld must not be taken from the score. The total has to be read
  // before the next line clears it.
  if (figures.street_and_premise_added) TakePoints(figures.score, points.total);
  points = {};

  for (size_t i = 0; i < match.map.size(); ++i) {
    const SLGMapEntry& entry = match.map[i];
    if (entry.element.object != object) continue;
    uint32_t flags = 0;
    TakePoints(figures.mismatches,
               SLGMapCountOutOfOrder(instance, MapView(match.map).subspan(i), flags).charged);
    // Mismatches are taken back for either kind of class, coverage and exact mappings only where
    // the class counts towards coverage.
    if (!CountsTowardsCoverage(instance.options, object)) continue;

    TakePoints(figures.data_coverage, entry.data_span.Length());
    TakePoints(figures.input_coverage, entry.input_span.Length());
    if (!entry.equivalent_form && IsExactMapping(instance, entry)) {
      TakePoints(figures.exact_mappings, 1);
    }
  }
  return true;
}
