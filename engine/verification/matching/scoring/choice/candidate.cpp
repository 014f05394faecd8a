// A candidate passes three sieves, each dearer than the one before. Most have a lower score than
// the best match and end at once. For the others the order of the input and what is left of it are
// weighed; then a candidate is either better in some respect and goes on to acceptance, or as good
// in every respect and makes the match ambiguous, or is dropped.
#include "engine/verification/matching/scoring/choice/candidate.h"

#include <algorithm>

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/data/address_place.h"
#include "engine/verification/matching/core/data/precedence.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/rules/suppression/redirection.h"
#include "engine/verification/matching/scoring/choice/acceptance.h"
#include "engine/verification/matching/scoring/choice/as_typed.h"
#include "engine/verification/matching/scoring/choice/contest.h"
#include "engine/verification/matching/scoring/choice/decision.h"
#include "engine/verification/matching/scoring/choice/keys.h"
#include "engine/verification/matching/scoring/choice/names.h"
#include "engine/verification/matching/scoring/position/element_order.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "engine/verification/matching/scoring/position/typed_numbers.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Points into the record that was searched and is valid no longer than its levels are. A null
// level means that no level qualified.
struct FlaggedElement {
  uint16_t object = 0;
  const LL2Level* level = nullptr;
};

// The last level with a text at which an address ends.
FlaggedElement LastFlaggedElement(const LL2Data& record) {
  FlaggedElement found;
  for (const LL2Object& object : record.objects) {
    for (const LL2Level& level : object.levels) {
      const bool ends_address =
          (level.wAdsFlags & (datafiles::kLevelDeliveryPoint | datafiles::kLevelAdditionalEnd)) !=
          0;
      // There is no break, so a later level replaces an earlier one and the last remains. Levels
      // without tags are passed over because SLGRecordsShareFlaggedElement takes the front tag of
      // what is found.
      if (ends_address && !level.tags.empty()) found = {object.type, &level};
    }
  }
  return found;
}

// Shared means the same object type, level number and tag number, and the same text apart from
// case, judged by the first tag alone. When either record has no such level the answer is false,
// and Compare may then still call the two equivalent.
bool SLGRecordsShareFlaggedElement(const LL2Data& a, const LL2Data& b) {
  const FlaggedElement of_a = LastFlaggedElement(a), of_b = LastFlaggedElement(b);
  if (of_a.level == nullptr || of_b.level == nullptr) return false;
  const LL2Tag &first = of_a.level->tags.front(), &second = of_b.level->tags.front();
  return of_a.object == of_b.object && of_a.level->number == of_b.level->number &&
         first.number == second.number && kernel::EqualNoCase(first.sTagData, second.sTagData);
}

// Holds one comparison by reference and must not outlive its arguments. The contenders refer to
// the figures inside the matches, so what Compare adds to the candidate's mismatches or deficit is
// seen at once by the other methods. Their answers therefore depend on when they are called.
class CandidateAgainstBest {
 public:
  CandidateAgainstBest(SLGInstance& instance, ScoredCandidate& scored, SLGMatch& best)
      : instance_(instance),
        scored_(scored),
        best_match_(best),
        candidate_(scored.match, scored.record),
        best_(best) {
    // Without by_precedence the distance stays 0, which TieDirection takes as no preference, and
    // the tests for a distance of at least 0 hold.
    if (scored.origin.by_precedence)
      precedence_ = SLGPrecedenceDistance(instance, scored.record.data_set, best.data.data_set);
  }

  [[nodiscard]] KXStatus Compare();

 private:
  const char* ReasonToLookFurther() const;
  int TieDirection() const;
  bool PassesOnCounts() const;
  bool IsWhatWasTyped() const {
    return scored_.essential && ChooseAsTyped(instance_, candidate_, best_) > 0;
  }
  bool IsBetterInSomeRespect(bool may_be_better) const;

  SLGInstance& instance_;
  ScoredCandidate& scored_;
  SLGMatch& best_match_;
  const Contender candidate_, best_;
  int precedence_ = 0;
};

// Whether the rules of the country might prefer a candidate that its figures alone would not bring
// as far as the decision.
bool SLGCountryMaybeBetter(const SLGInstance& instance, const Contender& candidate,
                           const Contender& best) {
  // The option is tested first, so that no contest is set up for countries whose rules are not to
  // adjust the choice.
  if (!Adjusts(instance, DDFVelmoraSettings::kCountryAdjust)) return false;
  const Trace::Muted quiet(instance.trace);  // the decision will give the reason
  Contest contest(instance, candidate, best);
  return RulesOfCountry(instance.options.kind).MayPrefer(contest);
}

// Why the candidate may be better whatever its score; null when nothing says so.
const char* CandidateAgainstBest::ReasonToLookFurther() const {
  constexpr int kPrimaryPointMargin = 10;
  const Figures &own = candidate_.figures, &best = best_.figures;
  const bool by_primary_point = Adjusts(instance_, DDFVelmoraSettings::kPrimaryPoint);

  // A candidate may trail by up to the margin as long as the best is below high confidence:
  // against a best of 100 a score of 90 goes on, as 90 + 10 reaches 100, but 89 does not.
  if (by_primary_point && best.confidence < kHighConfidence &&
      own.score + kPrimaryPointMargin >= best.score && precedence_ >= 0)
    return "Better Score";
  if (instance_.Settings().preferredAddress == DDFVelmoraSettings::kPreferBox && own.is_box &&
      !best.is_box)
    return "Better PO Box Match";
  // The name score must not be 0: where no name has matched on either side, 0 >= 0 would make this
  // a reason for candidates that have no name to speak for them.
  if (own.name_score != 0 && own.name_score >= best.name_score && precedence_ >= 0 &&
      NoWorseIn(own, best, kPostcodeClass, kPlaceClass, kStreetClass)) {
    return "Better Name Score with equal or better place/street score";
  }
  // One of the three is enough here, but the candidate must also pass CoversMore, so a single
  // better figure does not suffice.
  const bool is_cleaner = own.mismatches < best.mismatches || own.confidence > best.confidence ||
                          own.exact_mappings > best.exact_mappings;
  if (Adjusts(instance_, DDFVelmoraSettings::kCountryAdjust) && !by_primary_point && is_cleaner &&
      CoversMore(own, best)) {
    return "Fewer mismatches or better PAF coverage";
  }
  if (SLGCountryMaybeBetter(instance_, candidate_, best_)) return "CountryMaybeBetter";
  if (Adjusts(instance_, DDFVelmoraSettings::kExactSecondary) && own.score == best.score &&
      best_match_.aus.perfect_secondary) {
    return "Perfect secondary AUS match";
  }
  // A tie that the data sets decide gives an empty text, not null. Compare tests for null, so the
  // empty text still counts as a reason.
  return TieDirection() != 0 ? "" : nullptr;
}

// That an additional set repeats one of two addresses of the base data does not decide between
// them.
int CandidateAgainstBest::TieDirection() const {
  const int direction = SLGBestTieBreak(candidate_, best_, precedence_);
  // With a precedence the caller's order has decided and stands. Past this line the direction can
  // come only from one record having a named data set and the other none.
  if (direction == 0 || precedence_ != 0) return direction;
  const AddressPlace own = PlaceOfAddress(candidate_.record), best = PlaceOfAddress(best_.record);
  const bool are_in_base_data =
      std::max(own.position, best.position) < candidate_.record.position_limit;
  // If both places lie below the position limit but differ, they are two addresses of the base
  // data, and the input remains ambiguous between them. If the places are the same, the direction
  // holds.
  return are_in_base_data && own != best ? 0 : direction;
}

// With equal scores more input coverage makes up for mismatches: 60 against 50 passes even with 2
// mismatches against 1. With equal coverage the mismatches must be equal, since fewer have mostly
// passed in the line before.
bool CandidateAgainstBest::PassesOnCounts() const {
  const Figures &own = candidate_.figures, &best = best_.figures;
  if (own.score > best.score || HasFewerMismatches(instance_, own, best)) return true;
  return own.score == best.score &&
         (own.input_coverage > best.input_coverage ||
          (own.input_coverage == best.input_coverage && own.mismatches == best.mismatches));
}

// One advantage is enough, whatever is worse elsewhere. A negative tie direction also leads to
// acceptance, which receives it in the scored candidate. The rules of the country come last and
// are asked only for an essential candidate that nothing else has brought through.
bool CandidateAgainstBest::IsBetterInSomeRespect(bool may_be_better) const {
  const Figures &own = candidate_.figures, &best = best_.figures;
  return own.score > best.score || own.name_score > best.name_score ||
         own.mismatches < best.mismatches || FitsMoreClosely(instance_, own, best) ||
         scored_.tie_direction != 0 ||
         (scored_.essential &&
          (may_be_better || SLGCountryMaybeBetter(instance_, candidate_, best_)));
}

// The order of steps matters, as each adds figures that the next tests read. A status of 0 also
// covers a candidate that is dropped, so callers can't tell from it whether the best match has
// changed.
KXStatus CandidateAgainstBest::Compare() {
  constexpr size_t kLongestTitle = 15;
  const Trace& trace = instance_.trace;
  SLGMatch& match = scored_.match;
  Figures& figures = match.figures;
  const SLGSuppressionSet* set = scored_.Set();
  const MaskKind mask = set != nullptr ? MaskKind::kSuppression : MaskKind::kAddress;

  // Asked before elements out of order are charged, so the reason rests on the mismatches from
  // scoring alone.
  const char* reason = ReasonToLookFurther();
  if (reason != nullptr && trace.Detail())
    trace.Print("\n\nMayBetter : ptMatch better that ptBestMatch = YES\n%s", reason);
  // This first answer is provisional, because the input left over has not been counted. It is
  // sought only without another reason, as one is enough to go on.
  const bool may_be_as_typed = reason == nullptr && IsWhatWasTyped();
  // Ends a candidate with 70 points against 80 unless something speaks for it. An equal score goes
  // on to the count of elements out of order.
  if (figures.score < best_.figures.score && reason == nullptr && !may_be_as_typed) {
    if (!scored_.essential && trace.Detail())
      trace.Print("\nBUT best score = %d\n", best_.figures.score);
    return 0;
  }
  if (!scored_.essential && trace.Detail()) trace.Write("\nBUT nothing yet so persevere...\n\n");

  const OutOfOrder order = SLGMapCountOutOfOrder(instance_, match.map, match.match_flags, mask);
  scored_.out_of_order = order.charged;
  // The charge becomes part of the mismatches before PassesOnCounts and IsEquivalent read them: 1
  // mismatch and a charge of 2 count as 3. The charge by itself is kept in out_of_order.
  figures.mismatches += order.charged;
  figures.order_overrides = order.overrides;
  if (trace.Detail()) {
    const std::string title =
        set != nullptr ? kernel::Upper(set->name.substr(0, kLongestTitle)) : "Best";
    SLGBestCompareDump(instance_, figures, best_.figures, title.c_str());
  }
  if (reason == nullptr && !may_be_as_typed && !PassesOnCounts()) return 0;

  // The deficit has to be known from here on: FitsMoreClosely looks at it first, and IsEquivalent
  // requires it to be equal.
  figures.deficit = SLGScoreUnmatchedInput(instance_, scored_.record, match, mask);
  const bool is_as_typed = IsWhatWasTyped();
  // Such a candidate skipped the tests on score and counts on the strength of the first answer. If
  // the leftovers have overturned that answer, it has to pass both tests after all.
  const bool is_disproved = may_be_as_typed && !is_as_typed;
  if (is_disproved && (figures.score < best_.figures.score || !PassesOnCounts())) return 0;

  // The best match has paid for this already, so a twin that had not would never be its equal.
  if (scored_.essential && scored_.scoring.unmatched_number)
    ChargeUnmatchedNumber(instance_, match, MaskKind::kAddress);
  // Worked out anew, since the charges above may have made or undone a tie that was seen when
  // looking for a reason.
  scored_.tie_direction = TieDirection();
  // Settled before acceptance, which may overwrite the best match, and with it the figures that
  // best_ refers to. Candidates that ask for their records to be compared are no equivalents if
  // they end in the same element.
  const bool is_equivalent = IsEquivalent(figures, best_.figures) &&
                             !(scored_.origin.compare_records &&
                               SLGRecordsShareFlaggedElement(scored_.record, best_.record));
  if (IsBetterInSomeRespect(reason != nullptr || is_as_typed))
    RETURN_IF_ERROR(SLGAcceptCandidate(instance_, scored_, best_match_));
  // What seemed better may have turned out as doubtful as the best.
  if (scored_.is_stored || !is_equivalent) return 0;
  // A positive choice replaces the best and a negative one drops the candidate. Only 0 leads on to
  // the lines below, which record an ambiguity.
  if (const int direction = ChooseBetweenEquals(instance_, candidate_, best_); direction != 0) {
    return direction > 0 ? SLGAcceptCandidate(instance_, scored_, best_match_) : 0;
  }

  // Has to come before AddEquivalent, which is handed the record and the match whose map the
  // merged tags were built on.
  scored_.merged.SLGUnmergeTags();
  match.position = scored_.origin.position;
  AddEquivalent(instance_, match, scored_.record, best_match_);
  if (instance_.request.search_mode == SearchMode::kDataOnly && scored_.IsForResult(instance_))
    instance_.search.consider_partials = true;
  return 0;
}

// For a suppression set the heading is all that is written. The caller checks that details are
// traced, which saves describing both records for nothing.
void TraceContenders(const SLGInstance& instance, const Candidate& candidate, const SLGMatch& best,
                     const LL2Data& record) {
  const Trace& trace = instance.trace;
  if (candidate.suppression != nullptr) {
    return trace.Print("\n\n====== Scoring suppression set: %s ======\n",
                       candidate.suppression->set->name.c_str());
  }
  trace.Write("\n=== GenericScoreResult ====");
  if (best.HasRecord()) {
    trace.Write("\n---- Dump Best match data -----\n");
    TraceRecord(trace, best.data);
  }
  trace.Write("\n---- Dump current data -----\n");
  TraceRecord(trace, record);
  if (!instance.options.suppression_sets.empty())
    trace.Write("\n\n====== Scoring base set ======\n");
}

// The building of a flat that is not meant may still be the right one.
KXStatus NoteBuilding(SLGInstance& instance, const LL2Data& record) {
  // Position 0 means that there is no building to note, which is no error.
  const uint32_t building = PositionOfBuilding(record, instance.options.Country().first_flat_level);
  return building != 0 ? SLGPartialAddPosition(instance, ObjectBit(datafiles::kPremise), building)
                       : 0;
}

}  // namespace
}  // namespace matching

// Scores one candidate in the scratch match, settles whether it is essential and hands it to
// CandidateAgainstBest. A score of 0 ends it with status 0, as a candidate that does not match is
// no failure.
KXStatus GenericScoreResult(SLGInstance& instance, LL2Data& record,
                            const matching::Candidate& candidate) {
  using namespace matching;
  const DDFVelmoraSettings& rules = instance.Settings();
  Scratch& scratch = instance.scratch;
  SLGMatch* const holder = SLGBestHolder(instance, record, candidate);
  SLGMatch* best = holder;
  // With no best so far the candidate meets an empty match, so that the comparison needs no case
  // for null. The scored candidate still gets the holder itself, null included.
  if (best == nullptr) {
    best = &scratch.no_match;
    SLGMatchClear(*best);
  }
  if (instance.trace.Detail()) TraceContenders(instance, candidate, *best, record);
  if (instance.search.suppression.redirecting) {
    return ScoreAtForwardingAddress(instance, record, candidate);
  }

  // The scratch match is reused for each candidate and so must be cleared before the merged tags
  // are tied to its map. A nested call that came this far would overwrite it.
  SLGMatch& match = scratch.candidate_match;
  SLGMatchClear(match);
  MergedTags merged(rules, record, match.map);
  ScoredCandidate scored{candidate, record, merged, match, scratch.candidate_states};
  scored.holder = holder;
  scored.scoring = {.position = candidate.position,
                    .lead_object = candidate.lead_object,
                    .keep_range_texts = candidate.compare_records};
  RETURN_IF_ERROR(
      SLGScorePosition(instance, record, match, scratch.candidate_states, scored.scoring));
  ++instance.search.candidates;
  if (match.figures.score == 0) return 0;

  RETURN_IF_ERROR(AddBestName(instance, scored.Set(), candidate.position, record, match,
                              scratch.candidate_states));
  // Tested a second time because AddBestName may change the figures.
  if (match.figures.score == 0) return 0;
  RETURN_IF_ERROR(SLGPrepareKeyFinderResult(instance, record, candidate.position, match,
                                            scratch.candidate_states));
  // Sorted once the steps that may add entries are done, and before the tests of unit and house
  // and the count of elements out of order read the map.
  SLGSortMap(match.map);
  if (GivesUnitToOther(instance, record, match.map)) return NoteBuilding(instance, record);
  // Set before the Essential rule is tried, because that test is allowed to lower the confidence.
  // Set afterwards, it would undo this.
  match.figures.confidence = kHighConfidence;
  match.figures.is_box =
      !rules.POBoxMatch.empty() && scored.RuleHolds(instance, "POBoxMatch", rules.POBoxMatch);
  if (!IsOtherHouse(instance, record, match.map)) {
    // A country without an Essential rule accepts whatever is not another house.
    scored.essential =
        rules.Essential.empty() || scored.RuleHolds(instance, "Essential", rules.Essential,
                                                    ScoredCandidate::Confidence::kMayFall);
    // The town may have further houses of that name.
    if (!scored.essential && IsNamedInFull(instance, record, match.map)) {
      // The candidate counts as essential although the rule failed, and the flag keeps that
      // failure on record.
      scored.essential = true;
      match.match_flags |= MatchFlags::kPreferredFailed;
    }
  }
  if (!scored.essential) {
    match.figures.confidence = kLowConfidence;
    // A candidate whose position lies after that of its premise is inside it: with the premise at
    // 500, one at 503 is a flat, while the premise itself at 500 is not.
    const bool is_flat = SLGGetLevelPosition(record, datafiles::kPremise, 0) < candidate.position;
    if (is_flat && FindEntry(match.map, kHouseNumber) != nullptr)
      RETURN_IF_ERROR(NoteBuilding(instance, record));
  }
  // Noted before the comparison, so that a fitting house counts even if it then loses to the best.
  // Suppression sets are left out.
  if (scored.essential && scored.Set() == nullptr) NoteFittingHouse(instance, record, match);
  const KXStatus status = CandidateAgainstBest(instance, scored, *best).Compare();
  // The status is held back until the blank lines are written, so that the trace is spaced alike
  // after an error.
  instance.trace.Tell("\n\n");
  return status;
}
