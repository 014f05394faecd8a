/*
 * Decides which of two French matches is better, from the points that their places, postcode,
 * street and box have earned. The figures of both sides are condensed into summaries, which pass
 * through a ladder of ranked cases and then a list of single advantages; a tie at one stage hands
 * the question to the next. A candidate must first hold its own against the interim best and is
 * then compared with the best match, where a lead in the street can still settle a tie. This path
 * is taken only where the options let places decide; otherwise street and postcode are compared.
 * The search must already know whether the input has a CEDEX and a postcode.
 */
#include "engine/verification/matching/rules/countries/france_choice.h"

#include <algorithm>

#include "engine/verification/matching/rules/countries/by_postcode.h"

namespace matching {
namespace {
namespace accreditation {

constexpr uint16_t kPerfect = 100;
constexpr uint16_t kAllButPerfect = 99;  // the shares of several sub-items lose a point
// Example: 95 points lead 75 clearly, but not 76.
constexpr int kClearLead = 20;

struct SLGAccreditationSummary {
  // Cells count level and tag from zero, so the CEDEX town L22 is Cell(1, 1).
  explicit SLGAccreditationSummary(const Figures& of)
      : department(of.place.Cell(0, 0)),
        postcode(of.postcode.total),
        commune(of.place.Cell(1, 0)),
        cedex_town(of.place.Cell(1, 1)),
        long_name(of.place.Cell(1, 2)),
        box_town(of.place.Cell(1, 3)),
        district(of.place.Cell(2, 0)),
        quarter(of.place.Cell(3, 0)),
        hamlet(of.place.Cell(3, 1)),
        street(of.street.total),
        organisation(of.organisation.total),
        box(of.box.total),
        alias(of.commune_alias),
        bourg(of.bourg) {
    // The postcode begins with the department, so a matched postcode proves it: postcode 100 and
    // department 0 make department 100.
    if (postcode >= kAllButPerfect && department < kAllButPerfect) department = postcode;
  }

  bool HasCommune() const { return commune >= kAllButPerfect && !bourg; }
  bool HasCommuneByOwnName() const { return HasCommune() && !alias; }

  // All fields share one type so that a single kind of member pointer can pick any of them, in the
  // ladder and in the dominance test.
  uint16_t department, postcode, commune, cedex_town, long_name, box_town;
  uint16_t district, quarter, hamlet, street, organisation, box;
  uint16_t alias, bourg;
};
using Summary = SLGAccreditationSummary;

enum class Better { kNeither, kFirst, kSecond };

// Both or neither gives no verdict, which keeps the comparisons even-handed: swapping the two
// sides swaps the answer.
Better OnlyOne(bool first, bool second) {
  return first == second ? Better::kNeither : first ? Better::kFirst : Better::kSecond;
}

// Serves the town and district values of the ladder as well as streets. A perfect value beats any
// other, 100 against 99 included; below that it takes the clear lead, so 95 against 80 is a tie.
Better SLGAccreditationCompareStreet(int x, int y) {
  return OnlyOne(x == kPerfect || x >= y + kClearLead, y == kPerfect || y >= x + kClearLead);
}

// What the input has besides its elements.
struct Input {
  bool cedex, postcode;

  // The postcode is right, or none was typed.
  bool Allows(const Summary& x) const { return x.postcode == kPerfect || !postcode; }
  // A long name counts as another town name only if the input has a CEDEX.
  bool HasOtherTownName(const Summary& x) const {
    return x.box_town != 0 || (cedex && x.long_name != 0);
  }
};

bool HasBoxAndPostcode(const Summary& x) { return x.box == kPerfect && x.postcode == kPerfect; }

// The first rung for which x or y qualifies ends the ladder. Where both do, the value decides.
struct Rung {
  // It also sees the other side, because the last two rungs judge the pair and not one match
  // alone.
  bool (*qualifies)(const Input& input, const Summary& x, const Summary& y);
  uint16_t Summary::*value = nullptr;
};
// The order is the ranking: a match that alone qualifies on an early rung wins, however well the
// other would do further down.
constexpr Rung kLadder[] = {
    {[](const Input& input, const Summary& x, const Summary&) {
       // Without a typed postcode, a perfect box or any points for the street can stand in for it.
       // A postcode that was typed must match perfectly.
       const bool is_located = !input.postcode && (x.box == kPerfect || x.street != 0);
       return input.cedex && x.cedex_town != 0 && (x.postcode == kPerfect || is_located);
     },
     &Summary::cedex_town},
    {[](const Input& input, const Summary& x, const Summary&) {
       return x.box_town != 0 && x.box == kPerfect && input.Allows(x);
     },
     &Summary::box_town},
    {[](const Input&, const Summary& x, const Summary&) {
       return HasBoxAndPostcode(x) && x.district != 0;
     },
     &Summary::district},
    {[](const Input&, const Summary& x, const Summary&) {
       return HasBoxAndPostcode(x) && x.street != 0;
     },
     &Summary::street},
    {[](const Input& input, const Summary& x, const Summary&) {
       return input.cedex && x.long_name != 0;
     },
     &Summary::long_name},
    {[](const Input&, const Summary& x, const Summary&) { return x.HasCommuneByOwnName(); }},
    {[](const Input&, const Summary& x, const Summary&) {
       // Asks less than the earlier rung for this town, as the box need not match, but wants a
       // perfect postcode even if none was typed.
       return x.box_town != 0 && x.postcode == kPerfect;
     },
     &Summary::box_town},
    {[](const Input& input, const Summary& x, const Summary& y) {
      // Needs no value: the two sides can never both qualify here, nor on the next rung.
      return input.cedex && x.postcode == kPerfect && y.postcode < kPerfect && y.cedex_town != 0;
    }},
    {[](const Input& input, const Summary& x, const Summary& y) {
      return !input.HasOtherTownName(x) && input.HasOtherTownName(y);
    }},
};

Better ClimbLadder(const Input& input, const Summary& x, const Summary& y) {
  for (const auto& [qualifies, value] : kLadder) {
    const bool first = qualifies(input, x, y), second = qualifies(input, y, x);
    if (first != second) return OnlyOne(first, second);
    if (!first) continue;
    // A tie ends the ladder too. Box towns of 90 and 85 give no verdict, and the lower rungs are
    // not asked.
    return value != nullptr ? SLGAccreditationCompareStreet(x.*value, y.*value) : Better::kNeither;
  }
  return Better::kNeither;
}

// Where the ladder has not decided, the first of these that holds for only one of the two does.
constexpr bool (*kAdvantages[])(const Summary& x, const Summary& y) = {
    [](const Summary& x, const Summary&) {
      return x.department >= kAllButPerfect &&
             std::max({x.commune, x.district, x.hamlet, x.street}) >= kAllButPerfect;
    },
    [](const Summary& x, const Summary&) { return x.HasCommuneByOwnName(); },
    [](const Summary& x, const Summary& y) {
      return x.postcode >= kAllButPerfect && y.postcode < kAllButPerfect && y.alias != 0;
    },
    [](const Summary& x, const Summary&) { return x.HasCommune(); },
    [](const Summary& x, const Summary&) { return x.district >= kAllButPerfect; },
    [](const Summary& x, const Summary& y) {
      // Has to stand before the last entry, which would otherwise favour the side without a bourg
      // even though it has no commune.
      return x.bourg != 0 && x.commune >= kAllButPerfect && y.commune == 0;
    },
    [](const Summary& x, const Summary&) { return x.bourg == 0; },
};

Better SLGAccreditationCompare(const SLGInstance& instance, const Figures& first,
                               const Figures& second) {
  // Before the first match there is nothing to lose against.
  const Better only_match = OnlyOne(first.score != 0, second.score != 0);
  if (only_match != Better::kNeither) return only_match;
  const Summary x(first), y(second);
  // The braces fill Input by position, the CEDEX first and then the postcode.
  Better better = ClimbLadder({instance.search.has_cedex, instance.search.has_postcode}, x, y);
  for (const auto has_advantage : kAdvantages) {
    // Once there is a verdict, the remaining entries leave it alone.
    if (better == Better::kNeither) better = OnlyOne(has_advantage(x, y), has_advantage(y, x));
  }
  return better;
}

// One is better in its street, and worse in nothing but the premise.
Better SLGAccreditationDominance(const Summary& x, const Summary& y) {
  const Better by_street = SLGAccreditationCompareStreet(x.street, y.street);
  // If the streets tie, y is taken as the winner merely for form: both ways out of the function
  // then return kNeither.
  const Summary &winner = by_street == Better::kFirst ? x : y,
                &loser = by_street == Better::kFirst ? y : x;
  for (const auto value :
       {&Summary::department, &Summary::postcode, &Summary::commune, &Summary::alias,
        &Summary::bourg, &Summary::cedex_town, &Summary::long_name, &Summary::box_town,
        &Summary::box, &Summary::district, &Summary::quarter, &Summary::hamlet,
        &Summary::organisation}) {
    // There is no margin here. A street of 100 against 90 does not help a match whose quarter has
    // 98 points against 99.
    if (winner.*value < loser.*value) return Better::kNeither;
  }
  return by_street;
}

Better JudgeCandidate(const Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  // Comes before the comparison with the best match, so a candidate worse than the interim best is
  // turned down even if it would beat that match. A tie with the interim best lets it through.
  if (!SLGAccreditationNotWorse(contest.instance, candidate, contest.Interim())) {
    contest.Tell("Rejecting as worse than best interim match seen, due to accreditation rules");
    return Better::kSecond;
  }
  Better better = SLGAccreditationCompare(contest.instance, candidate, best);
  if (better == Better::kNeither)
    better = SLGAccreditationDominance(Summary(candidate), Summary(best));

  if (better == Better::kSecond)
    contest.Tell("Rejecting as worse than best match so far, due to accreditation rules");
  if (better == Better::kFirst)
    contest.Tell("Accepting as better than best match so far, due to accreditation rules");
  return better;
}

void CompareByAccreditation(Contest& contest) {
  const uint16_t score = contest.candidate.figures.score, best = contest.best.figures.score;
  const Better better = JudgeCandidate(contest);
  // The verdict is passed on only where the scores do not already point the same way. A candidate
  // with 90 against 85 needs the rule to be turned down, one with 80 does not; equal scores need
  // it in both directions.
  contest.KeepIf(better == Better::kSecond && score >= best);
  contest.PreferIf(better == Better::kFirst && score <= best);
}

}  // namespace accreditation
}  // namespace
}  // namespace matching

void SLGCompareFRX(matching::Contest& contest) {
  using namespace matching;
  const Options& options = contest.instance.options;
  // The choice by places is complete in itself, so the two comparisons are never combined.
  if (options.PlacesDecide()) return accreditation::CompareByAccreditation(contest);
  CompareByStreetAndPostcode(contest, true);
}

bool SLGAccreditationBetterThanInterim(const SLGInstance& instance, const matching::Figures& step) {
  using namespace matching::accreditation;
  const matching::Figures& interim = instance.search.interim.figures;
  const Better better = SLGAccreditationCompare(instance, step, interim);
  // The score breaks a tie, and has to be strictly higher: a step with 70 does not replace an
  // interim best with 70.
  return better == Better::kNeither ? step.score > interim.score : better == Better::kFirst;
}

bool SLGAccreditationNotWorse(const SLGInstance& instance, const matching::Figures& a,
                              const matching::Figures& b) {
  using namespace matching::accreditation;
  // A tie counts as not worse, and scores do not break it. They matter only if one of them is
  // zero.
  return SLGAccreditationCompare(instance, a, b) != Better::kSecond;
}
