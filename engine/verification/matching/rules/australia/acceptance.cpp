/*
 * Judges one scored position and, if nothing refuses it, makes it the best match of the search.
 * The entry function at the end scores the record into scratch objects and hands them to Judge,
 * which runs its tests in a fixed order and stores last. Candidates affect each other only through
 * the search state: the best match, may_stop and the aus values that checks.cpp fills as well. A
 * second acceptable candidate therefore does not compete by score; it marks the stage ambiguous,
 * unless it brings the first perfect secondary.
 */
#include "engine/verification/matching/rules/australia/australia.h"

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/acceptance.h"
#include "engine/verification/matching/scoring/choice/as_typed.h"
#include "engine/verification/matching/scoring/position/element_match.h"
#include "engine/verification/matching/scoring/position/element_order.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "engine/verification/matching/scoring/position/typed_numbers.h"
#include "kernel/error.h"
#include "kernel/lasting.h"

namespace matching::australia {
namespace {

class Acceptance {
 public:
  Acceptance(SLGInstance& instance, ScoredCandidate& scored)
      : instance_(instance),
        search_(instance.search),
        scored_(scored),
        match_(scored.match),
        kind_(SLGCountryAUSPointKind(scored.record)),
        is_bordering_(SLGCountryAUSIsBorderingStage(instance.search.stage)) {}

  // Each early return leaves the best match as it is, since only Store replaces it. The candidate
  // is counted once its point kind and secondary pass, even if its score is zero or a later test
  // refuses it.
  void Judge() {
    // Noted before any refusal, so that a candidate which fails the tests below still leaves its
    // trace in the search; the house is noted only for a score other than zero.
    NoteFittingUnit(instance_, scored_.record, match_);
    if (!PointKindAllows() || !SecondaryAllows()) return;
    ++search_.candidates;
    if (match_.figures.score == 0) return;
    NoteFittingHouse(instance_, scored_.record, match_);

    // This must come before StopAt and ChargeForInput, as the latter only lowers what it finds
    // here.
    match_.figures.confidence = kHighConfidence;
    if (!BoxTypeAllows() ||
        !scored_.RuleHolds(instance_, "MayStopAt", instance_.CurrentStage().StopAt,
                           ScoredCandidate::Confidence::kMayFall)) {
      // The record has a P31 that the map lacks, although P11 and P41 are mapped. The flag is only
      // ever added to here, so a later candidate cannot withdraw it.
      const bool is_on_floor = LL2FindTag(scored_.record, "P31"_element) != nullptr &&
                               !SLGMapHasElement(match_.map, "P31"_element);
      search_.aus.refuses_unit |= is_on_floor && SLGMapHasElement(match_.map, "P11"_element) &&
                                  SLGMapHasElement(match_.map, "P41"_element);
      return;
    }
    ChargeForInput();
    if (!IsResolved()) return;

    // Set before the test for a rival, so bordering localities are skipped even if this candidate
    // then turns out to make the stage ambiguous.
    if (kind_ == PointKind::kReferenceRange || match_.aus.perfect_secondary) {
      search_.aus.skip_bordering = true;
      if (is_bordering_)
        instance_.trace.Tell("[Good premise match - no bordering locality matching allowed]\n");
    }
    if (!MakesStageAmbiguous()) Store();
  }

 private:
  bool Refuse(const char* reason) const {
    instance_.trace.Tell("%s", reason);
    return false;
  }

  bool PointKindAllows() const {
    if (kind_ == PointKind::kPrimaryPoint) {
      return Refuse("[Phantom primary point match not permitted at this search stage]\n");
    }
    // Data without identifiers have ordinary addresses, too.
    if ((kind_ == PointKind::kReferenceRange || kind_ == PointKind::kNone) &&
        SLGCountryAUSInputHasSecondary(instance_, match_.map)) {
      // With "Flat 2, 14 High Street" typed and a map that begins at 14, the flat is left over,
      // and accepting the plain number 14 would silently lose it.
      return Refuse(
          "[Unmatched valid secondary info - primary point matching prohibited for this search "
          "stage]\n");
    }
    return true;
  }

  // Only the first unit of another type than the typed one has a chance.
  bool SecondaryAllows() {
    if (!match_.aus.secondary_set) return true;
    if (match_.aus.perfect_secondary) {
      instance_.trace.Tell("[Perfect secondary match identified]\n");
      return true;
    }
    // The counter rises for each imperfect secondary that comes here, whatever becomes of it: the
    // first reads 0 and may pass, the next reads 1 and is refused. So the one chance is spent even
    // if a later test refuses that first candidate.
    return search_.aus.imperfect_secondaries++ == 0 && !search_.best.aus.perfect_secondary;
  }

  // A PO Box and a GPO Box of one number are different boxes.
  bool BoxTypeAllows() {
    constexpr uint16_t kPoBoxTyped = 1, kGpoBoxTyped = 2;
    struct Rules {
      BuiltInRule po_box{"", "B11M"}, gpo_box{"", "B12M"};
    };
    const auto& rules = kernel::OfProcess<const Rules>();
    const SLGRuleScript& rule = instance_.Settings().POBoxMatch;
    // Without a POBoxMatch rule in the settings no candidate counts as a box, and the comparison
    // of kinds is skipped.
    match_.figures.is_box = !rule.empty() && scored_.RuleHolds(instance_, "\nPOBoxMatch", rule);
    if (!match_.figures.is_box) return true;

    const uint16_t typed = instance_.request.box_types;
    const SLGScriptContext context = {scored_.states, scored_.record, match_.map};
    const bool is_doubtful =
        SLGHasSeveralBits(typed) && SLGAddMatchFlagExt(instance_, match_.element_flags,
                                                       ElementFlags::Aus::kBoxTypeDoubtful, 1) != 0;
    // Both comparisons need exactly one kind typed. If both were typed, box_types is 3 and neither
    // holds, so such input can be refused only as doubtful; with 0 nothing is refused here.
    const bool is_other_kind = (typed == kPoBoxTyped && rules.gpo_box.Holds(instance_, context)) ||
                               (typed == kGpoBoxTyped && rules.po_box.Holds(instance_, context));
    return !(is_doubtful || is_other_kind) ||
           Refuse("\nAddress not acceptable - non-exact postal delivery match\n");
  }

  void ChargeForInput() {
    Figures& figures = match_.figures;
    const OutOfOrder order = SLGMapCountOutOfOrder(instance_, match_.map, match_.match_flags);
    figures.mismatches += order.charged;
    figures.order_overrides = order.overrides;
    figures.deficit = SLGScoreUnmatchedInput(instance_, scored_.record, match_);
    // Taking the minimum keeps a confidence that is already below average, where a plain
    // assignment would raise it.
    if (figures.deficit > 0 || order.charged > 0) {
      figures.confidence = std::min(figures.confidence, kAverageConfidence);
    }
  }

  bool IsResolved() const {
    if (scored_.scoring.unmatched_number) {
      return Refuse("\nAddress not acceptable - ambiguous reference range item\n");
    }
    if (!match_.letters.empty()) {
      return Refuse("\nAddress not acceptable - supplied premise no. suffix unmatched\n");
    }
    // A copy, so that the scoring keeps its own value. The call comes first, and the value decides
    // only when the call returns false: zero then means that nothing is open.
    uint32_t unresolved = scored_.scoring.dropped_ranges;
    return SLGRangeUnmappedObjects(scored_.record, match_.map, unresolved) || unresolved == 0 ||
           Refuse("\nAddress not acceptable - unresolved reference range item\n");
  }

  bool MakesStageAmbiguous() {
    const SLGMatch& best = search_.best;
    // A perfect secondary displaces a best match that has none, without conflict. Two perfect ones
    // are rivals, and so are two candidates without any.
    const bool has_rival =
        best.HasRecord() && !(match_.aus.perfect_secondary && !best.aus.perfect_secondary);
    // Among neighbours a certified search does not guess, in this stage or a later one.
    const bool ends_search = is_bordering_ && instance_.options.Certification;
    // A certified bordering search can be ambiguous with a single candidate, when an earlier check
    // found the house only under another street type.
    if (!has_rival && !(ends_search && search_.aus.street_type_changed)) return false;

    if (!ends_search) {
      instance_.trace.Tell(
          "\nNo address acceptable at this search stage - more than one legitimate match "
          "possibility\n");
    } else if (has_rival) {
      instance_.trace.Tell(
          "\nMore than one legitimate bordering locality match. No match required\n");
    } else {
      instance_.trace.Tell("\n[Ambiguous bordering locality match detected. No match required.]\n");
    }
    search_.aus.ambiguous = true;
    // In the exact stage both become false, which takes back the may_stop that storing the first
    // candidate had set, so the search goes on. In a certified bordering stage both become true,
    // and it ends without a result. The best match itself stays where it is.
    search_.may_stop = search_.aus.no_result = ends_search;
    return true;
  }

  void Store() {
    instance_.trace.Tell("\n[Address stored as best match to date]\n\n");
    search_.may_stop = true;
    search_.consider_partials = false;
    search_.best_is_ambiguous = scored_.origin.from_ambiguous_step;
    // The tags were merged for scoring only. They must be separated before StoreAsBest, which
    // copies the record into the match.
    scored_.merged.SLGUnmergeTags();
    StoreAsBest(instance_, match_, scored_.record, scored_.origin.position);
  }

  SLGInstance& instance_;
  SearchState& search_;
  ScoredCandidate& scored_;
  SLGMatch& match_;
  const PointKind kind_;
  const bool is_bordering_;
};

}  // namespace

void StoreAsBest(SLGInstance& instance, SLGMatch& match, const LL2Data& record, uint32_t position) {
  SearchState& search = instance.search;
  match.position = search.best_position = position;
  // The flags and the record go into the match first, because the best match is a copy of it, and
  // what is changed in the match afterwards does not reach that copy.
  match.match_flags |= SLGCheckElementRules(instance, record, match.map);
  SetCountryFlags(instance, record, match);

  KXAllocating what("SLG: Unable to allocate map");
  match.data = record;
  search.best = match;
  search.alternatives.clear();
}

}  // namespace matching::australia

KXStatus SLGCountryAUSAcceptCandidate(SLGInstance& instance, LL2Data& record,
                                      const matching::Candidate& candidate) {
  using namespace matching;
  // Kept before scoring, so the list also holds the positions that are refused below or whose
  // scoring fails.
  if (instance.search.stage == AusStage::kExact) {
    KXAllocating what("SLG: AUS visited match positions exact backup");
    instance.search.aus_lists.exact_candidates.push_back(
        {candidate.position, candidate.from_ambiguous_step});
  }

  SLGMatch& match = instance.scratch.candidate_match;
  SLGElementStateTable& states = instance.scratch.candidate_states;
  SLGMatchClear(match);
  // Needs the cleared map, since the match is reused from candidate to candidate, and must precede
  // scoring, which is to read the merged record.
  MergedTags merged(instance.Settings(), record, match.map);
  ScoredCandidate scored{candidate, record, merged, match, states};
  scored.scoring = {.position = candidate.position, .lead_object = candidate.lead_object};
  RETURN_IF_ERROR(SLGScorePosition(instance, record, match, states, scored.scoring));
  // A candidate that leaves its unit to another is dropped without being counted or noted, and
  // still returns 0 like one that Judge refuses.
  if (!GivesUnitToOther(instance, record, match.map))
    australia::Acceptance(instance, scored).Judge();
  return 0;
}
