/*
 * Settles whether a candidate replaces the stored best match. A refused candidate is turned away
 * first if the stored match is surer. The options of the data set may then raise the keep and
 * prefer flags of a Contest, the input as typed is consulted while neither is raised, and the
 * rules of the country may raise flags after that. The verdict comes from the first of three
 * sources that has one: the preferred kind of address, the input as typed, and the scores with the
 * flags and tie-breaks. A last check can still veto a win for lack of confidence.
 */
#include "engine/verification/matching/scoring/choice/decision.h"

#include <optional>

#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/scoring/choice/as_typed.h"
#include "engine/verification/matching/scoring/choice/contest.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Writes the flags directly, which leaves no reason in the trace, and relies on a contest whose
// flags are still clear. A PO Box on either side leaves them as they are.
void AdjustByOptions(Contest& contest, const DecisionOptions& options) {
  constexpr int kPrimaryPointMargin = 10;
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  if (candidate.is_box || best.is_box) return;

  if (Adjusts(contest.instance, DDFVelmoraSettings::kPrimaryPoint) &&
      candidate.confidence < kHighConfidence) {
    // An unsure candidate needs more than ten points of lead over a sure best: against 200 it is
    // held off at 210 and free to win at 211.
    contest.keep =
        best.confidence == kHighConfidence && candidate.score <= best.score + kPrimaryPointMargin;
  }
  const bool is_perfect = contest.candidate.match.aus.perfect_secondary;
  const bool best_is_perfect = contest.best.match.aus.perfect_secondary;
  if (Adjusts(contest.instance, DDFVelmoraSettings::kExactSecondary) && options.exact_secondary &&
      (is_perfect || best_is_perfect)) {
    // Both flags are assigned here, so this verdict replaces the one of PrimaryPoint above. With
    // one perfect side that side is favoured; with two, neither flag stays set and the scores
    // decide. A refused candidate cannot gain from its perfect secondary.
    const bool is_refused = candidate.confidence == kLowConfidence;
    contest.prefer = !is_refused && !best_is_perfect;
    contest.keep = is_refused || !is_perfect;
  }
}

// A sure address of the kind that the data set prefers, box or street, beats any of the other kind.
std::optional<bool> DecideByPreferredAddress(const Contest& contest) {
  const uint16_t preferred = contest.instance.Settings().preferredAddress;
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  if (preferred == DDFVelmoraSettings::kPreferNeither || candidate.is_box == best.is_box)
    return std::nullopt;

  const bool prefers_box = preferred == DDFVelmoraSettings::kPreferBox;
  const bool candidate_wins = candidate.is_box == prefers_box;
  // The favoured side must itself be of high confidence, otherwise the preference is silent and
  // the other rules decide. The confidence of the losing side does not matter.
  if ((candidate_wins ? candidate : best).confidence != kHighConfidence) return std::nullopt;
  // With no score on the stored side the answer is the same, but there is no rivalry worth a line
  // in the trace.
  if (best.score == 0) return candidate_wins;
  if (prefers_box) {
    contest.Tell(candidate_wins
                     ? "[High confidence PO Box match preferred to stored street address]"
                     : "[Stored high confidence PO Box match preferred to street address]");
  } else {
    contest.Tell(candidate_wins
                     ? "[High confidence street address match preferred to stored PO Box]"
                     : "[Stored high confidence street address match preferred to PO Box]");
  }
  return candidate_wins;
}

// Covering more of the input wins, unless ConsiderExactMapping is on and the candidate has fewer
// exact mappings; covering less loses. At equal coverage of the input one better counter is
// enough, even if another is worse.
bool WinsOnCoverage(const SLGInstance& instance, const Figures& candidate, const Figures& best) {
  if (candidate.input_coverage > best.input_coverage) {
    return !Adjusts(instance, DDFVelmoraSettings::kConsiderExactMapping) ||
           candidate.exact_mappings >= best.exact_mappings;
  }
  return candidate.input_coverage == best.input_coverage &&
         (candidate.data_coverage > best.data_coverage ||
          candidate.exact_mappings > best.exact_mappings ||
          candidate.order_overrides < best.order_overrides ||
          candidate.item_distance < best.item_distance ||
          (Adjusts(instance, DDFVelmoraSettings::kMinAliasCount) &&
           candidate.aliases < best.aliases));
}

// A chain of advantages: a better counter wins at once, but a worse one mostly just passes the
// question on. More mismatches, for example, do not end it. Only confidence, where
// HigherConfidence is on, settles the matter both ways.
bool WinsTie(const SLGInstance& instance, const Figures& candidate, const Figures& best,
             int direction) {
  if (Adjusts(instance, DDFVelmoraSettings::kHigherConfidence) &&
      candidate.confidence != best.confidence) {
    return candidate.confidence > best.confidence;
  }
  if (candidate.mismatches < best.mismatches) return true;
  if (candidate.deficit < best.deficit && direction >= 0) return true;
  // Coverage is compared only at equal deficit. A candidate with deficit 10 gains nothing here
  // from covering more than a best with deficit 0.
  if (candidate.deficit == best.deficit && WinsOnCoverage(instance, candidate, best)) return true;
  if (candidate.input_coverage == best.input_coverage) {
    if (candidate.name_score > best.name_score) return true;
    if (best.commune_alias && !candidate.commune_alias) return true;
  }
  // A direction is only given to addresses whose other counters agree.
  return direction > 0 && candidate.data_coverage >= best.data_coverage;
}

// When both flags are set, the scores pick the one that counts: keep for a candidate that scores
// higher, prefer for one that scores lower. At equal scores the flags are read only under
// CountryAdjust, and there prefer goes before keep.
bool DecideByScores(const Contest& contest, int direction) {
  const SLGInstance& instance = contest.instance;
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  if (candidate.score > best.score) {
    if (contest.keep) contest.Tell("BUT adjusted score inferior to best so far");
    return !contest.keep;
  }
  if (candidate.score < best.score) {
    if (contest.prefer) contest.Tell("BUT adjusted score superior to best so far");
    return contest.prefer;
  }
  if (Adjusts(instance, DDFVelmoraSettings::kCountryAdjust) && !contest.IsOpen())
    return contest.prefer;
  // Winning the tie is not sufficient, as the comparison of the name scores must agree to the
  // change too.
  return WinsTie(instance, candidate, best, direction) &&
         SLGBestNameScoreWins(instance, best, candidate);
}

// Records in the state of the search that a highrise default was preferred. This happens before
// the verdict, so the note stands even if the candidate then loses.
void NoteHighriseDefault(SLGInstance& instance, const Contest& contest) {
  const auto& usa = contest.candidate.match.usa;
  if (!instance.options.verification || !contest.prefer || usa.premise_range ||
      !usa.highrise_default)
    return;
  contest.Tell("[Highrise default match - Consider non leaf matches in verification mode]");
  instance.search.usa.highrise_default_seen = true;
}

bool DecideContest(SLGInstance& instance, Contest contest, const DecisionOptions& options) {
  // What Essential refuses is kept only until something fits, whatever it scores.
  const bool is_refused = contest.candidate.figures.confidence == kLowConfidence;
  if (is_refused && contest.best.figures.confidence > kLowConfidence) return false;
  AdjustByOptions(contest, options);
  // Must come before the rules of the country, which can close the contest. Once an option has set
  // a flag, the wording of the input is no longer asked.
  const int as_typed =
      contest.IsOpen() ? ChooseAsTyped(instance, contest.candidate, contest.best) : 0;
  if (Adjusts(instance, DDFVelmoraSettings::kCountryAdjust)) {
    RulesOfCountry(instance.options.kind).Choose(contest);
    NoteHighriseDefault(instance, contest);
  }
  const std::optional<bool> by_preference = DecideByPreferredAddress(contest);
  const bool replaces = by_preference   ? *by_preference
                        : as_typed != 0 ? as_typed > 0
                                        : DecideByScores(contest, options.tie_direction);

  // Applies to every way of winning above, including the preferred address, and also when the
  // stored match is empty.
  if (replaces && options.high_confidence_only &&
      contest.candidate.figures.confidence != kHighConfidence) {
    if (instance.trace.Detail()) {
      instance.trace.Print(
          "\n# Suppression: Match to %s FAILS: rejected as not high confidence\n\n",
          kernel::Upper(contest.candidate.record.data_set).c_str());
    }
    return false;
  }
  return replaces;
}

}  // namespace

int ChooseBetweenEquals(const SLGInstance& instance, const Contender& candidate,
                        const Contender& best) {
  // What was typed outranks the country, whose rules are asked only when the wording names neither
  // side. If they set both flags, the candidate is chosen.
  const int as_typed = ChooseAsTyped(instance, candidate, best);
  if (as_typed != 0 || !Adjusts(instance, DDFVelmoraSettings::kCountryAdjust)) return as_typed;
  Contest contest(instance, candidate, best);
  RulesOfCountry(instance.options.kind).Choose(contest);
  return contest.prefer ? 1 : -int{contest.keep};
}

}  // namespace matching

bool SLGBestDecideBetter(SLGInstance& instance, const matching::Contender& candidate,
                         const matching::Contender& best,
                         const matching::DecisionOptions& options) {
  return matching::DecideContest(instance, {instance, candidate, best}, options);
}
