/*
 * Weighs the figures of two scored addresses and keeps no state of its own. IsTied is the common
 * ground: IsEquivalent adds leftovers and coverage to it, and SLGBestTieBreak lets the data sets
 * speak only where it holds. FitsMoreClosely and HasFewerMismatches look for an advantage instead.
 * All read the figures as they stand, so charges and deficits must have been entered on both sides
 * before the results mean anything.
 */
#include "engine/verification/matching/scoring/choice/comparison.h"

#include "engine/datafiles/records/dump.h"

namespace matching {
namespace {

struct Criterion {
  const char* name;
  uint16_t Figures::*figure;
  bool higher_is_better;
};
// Serves the trace alone, in this order. The deficit is not among the rows, and a new row changes
// no decision.
constexpr Criterion kCriteria[] = {
    {"Score", &Figures::score, true},
    {"Name score", &Figures::name_score, true},
    {"Mismatch", &Figures::mismatches, false},
    {"Order override", &Figures::order_overrides, false},
    {"Alias", &Figures::aliases, false},
    {"Input coverage", &Figures::input_coverage, true},
    {"Streetcoverage", &Figures::street_coverage, true},
    {"PAF coverage", &Figures::data_coverage, true},
    {"Exact mappings", &Figures::exact_mappings, true},
    {"Sub item dist", &Figures::item_distance, false},
    {"End points", &Figures::end_points, true},
};

bool CountsEndPoints(const SLGInstance& instance) {
  return (instance.Settings().rangeMatching & DDFVelmoraSettings::kEndPoints) != 0;
}

// Not symmetric: the candidate may have more end points or fewer order overrides and still be
// tied, but not the reverse. Coverage and deficit are left to the callers.
bool IsTied(const Figures& candidate, const Figures& best) {
  return candidate.score == best.score && candidate.name_score == best.name_score &&
         candidate.mismatches == best.mismatches && candidate.aliases == best.aliases &&
         candidate.exact_mappings == best.exact_mappings &&
         candidate.item_distance == best.item_distance && candidate.end_points >= best.end_points &&
         candidate.order_overrides <= best.order_overrides;
}

}  // namespace

bool HasFewerMismatches(const SLGInstance& instance, const Figures& candidate,
                        const Figures& best) {
  // Where coverage outweighs mismatches, 1 mismatch against 2 does not help a candidate that
  // covers 50 of the input against 60.
  const bool loses_coverage = instance.options.Country().coverage_outweighs_mismatches &&
                              candidate.input_coverage < best.input_coverage;
  return candidate.mismatches < best.mismatches && !loses_coverage;
}

bool FitsMoreClosely(const SLGInstance& instance, const Figures& candidate, const Figures& best) {
  // Deficit and then input coverage decide outright when they differ. Below them one better figure
  // suffices, so two addresses can each fit more closely than the other, one by exact mappings and
  // one by aliases.
  if (candidate.deficit != best.deficit) return candidate.deficit < best.deficit;
  if (candidate.input_coverage != best.input_coverage)
    return candidate.input_coverage > best.input_coverage;
  return candidate.data_coverage > best.data_coverage ||
         candidate.exact_mappings > best.exact_mappings || candidate.aliases < best.aliases ||
         candidate.order_overrides < best.order_overrides ||
         candidate.item_distance < best.item_distance ||
         (CountsEndPoints(instance) && candidate.end_points > best.end_points);
}

bool IsEquivalent(const Figures& candidate, const Figures& best) {
  return IsTied(candidate, best) && candidate.deficit == best.deficit &&
         candidate.input_coverage == best.input_coverage &&
         candidate.data_coverage == best.data_coverage;
}

void TraceRecord(const Trace& trace, const LL2Data& record) {
  for (const std::string& line : datafiles::DescribeData(record)) trace.Write(line + "\n");
}

}  // namespace matching

int SLGBestTieBreak(const matching::Contender& candidate, const matching::Contender& best,
                    int precedence) {
  if (!matching::IsTied(candidate.figures, best.figures)) return 0;
  if (precedence != 0) return precedence;
  // A candidate from a named set against a best without one gives 1 - 0, so the candidate wins.
  // Two of the same kind give 0.
  return int{best.record.data_set.empty()} - int{candidate.record.data_set.empty()};
}

// Takes the best first, unlike its neighbours. A higher name score must not cost exact mappings,
// and a lower one needs more of them. Equal scores above 0 need fewer mismatches, so a full draw
// keeps the best.
bool SLGBestNameScoreWins(const SLGInstance& instance, const matching::Figures& best,
                          const matching::Figures& candidate) {
  if (instance.request.name_tokens.empty()) return true;
  if (candidate.name_score > best.name_score)
    return candidate.exact_mappings >= best.exact_mappings;
  if (candidate.name_score < best.name_score) return candidate.exact_mappings > best.exact_mappings;
  return candidate.name_score == 0 || candidate.mismatches < best.mismatches;
}

void SLGBestCompareDump(const SLGInstance& instance, const matching::Figures& candidate,
                        const matching::Figures& best, const char* title) {
  instance.trace.Print("\nAttribute        |  Value  |  %6s |  Better?\n", title);
  for (const auto& [name, figure, higher_is_better] : matching::kCriteria) {
    // End points are shown only where the settings let FitsMoreClosely count them.
    if (figure == &matching::Figures::end_points && !matching::CountsEndPoints(instance)) continue;
    const unsigned own = candidate.*figure, other = best.*figure;
    const bool is_better = higher_is_better ? own > other : own < other;
    instance.trace.Print("%-16s | %7u | %7u |  %s\n", name, own, other, is_better ? "Yes" : "");
  }
}
