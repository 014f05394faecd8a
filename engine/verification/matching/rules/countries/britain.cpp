// The rules of Britain, for the postal data and for the gazetteer of its local authorities.
#include <algorithm>

#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/core/text/term_texts.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/partials/postcode_completion.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/contest.h"

namespace matching {
namespace {

namespace british {

// --- The choice between two addresses. Many of them have no street, or a name in place of a
// number, so the higher score often belongs to the address with more parts, not to the right one:
// "Mill Farm, Sample Green" must not lose to a house in Mill Lane. Each rule says when x beats y.

using enum FlagTest;

// Numbers and names of a premise are separate elements, and so are those of a flat. The rules
// below depend on that: a name may stand in for a street, whereas a number alone may not.
constexpr DDFElementCode kNumber = "P11"_element, kBuilding = "P12"_element;
constexpr DDFElementCode kFlatNumber = "P21"_element, kFlatName = "P22"_element;
constexpr int kOneElement = 100;  // the most points that an element earns

// Asks the reference record, not the match, so it is true even if no word of the input matched the
// firm. The emptiness tests must stay in front, because front() on an empty container is
// undefined. Only the first tag of the first level counts.
bool HasOrganisation(const Contender& address) {
  const LL2Object* firm = address.record.FindObject(datafiles::kOrganisation);
  return firm != nullptr && !firm->levels.empty() && !firm->levels.front().tags.empty() &&
         !firm->levels.front().tags.front().sTagData.empty();
}

// A missing tag and an empty one count the same. This differs from a street total of 0, which an
// address also has when its record holds a street that matched nothing.
bool LacksStreetName(const Contender& address) {
  const LL2Tag* street = LL2FindTag(address.record, "S11"_element);
  return street == nullptr || street->sTagData.empty();
}

// How many times as much a street can earn as a premise.
int StreetWeight(const SLGInstance& instance) {
  // The first weight set for the street decides. The division drops the remainder: 250 gives 2,
  // and anything under 100 gives 0, with which a premise can no longer outweigh a street. With no
  // such setting the two count alike.
  for (const settings::ScoreWeight& weight : instance.Settings().weighting) {
    if (SameElement(weight.element, "S11"_element)) return weight.percentage / kOneElement;
  }
  return 1;
}

// Adds the points of house number and flat number, so 100 for the house and 80 for the flat make
// 180. Names are left out, which lets MapsOneNameMore check that two addresses differ by a name
// alone.
int NumberScore(const Contender& address) {
  int sum = 0;
  for (const SLGMapEntry& entry : address.match.map) {
    if (EntryIs(entry, kNumber) || EntryIs(entry, kFlatNumber)) sum += entry.score;
  }
  return sum;
}

bool MapsNumber(const Contender& address) {
  return address.Maps(kNumber) || address.Maps(kFlatNumber);
}

// Counts all entries of the premise object, numbers and names of house and flat alike. Equal
// counts tell the tie rules that neither address gains from an extra premise element.
auto PremiseEntries(const Contender& address) {
  return std::ranges::count_if(address.match.map, [](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise;
  });
}

// Both must be strictly greater. Wider coverage without more exact mappings is not enough to
// overturn a score.
bool MapsMore(const Figures& x, const Figures& y) {
  return CoversMore(x, y) && x.exact_mappings > y.exact_mappings;
}

// One of the two measures suffices: 80 of the input and 50 of the data pass against 90 and 40,
// because the data side holds up. Use CoversNoLess where a drop in either should count.
bool CoversNoLessOfEither(const Figures& x, const Figures& y) {
  return x.input_coverage >= y.input_coverage || x.data_coverage >= y.data_coverage;
}

// --- Rules for an address with the lower score.

bool BetterPremiseInPostcode(const Contender& winner, const Contender& loser) {
  // For two addresses that matched no street, where an equal postcode has to locate both. A winner
  // whose record names no firm cannot displace a loser whose record names one, since the premise
  // alone does not show which of them was meant.
  const Figures &x = winner.figures, &y = loser.figures;
  return x.score < y.score && x.street.total == 0 && y.street.total == 0 && x.postcode.total != 0 &&
         EqualIn(x, y, kPostcodeClass) && BetterIn(x, y, kPremiseClass) &&
         (HasOrganisation(winner) || !HasOrganisation(loser)) && CoversNoLessOfEither(x, y) &&
         x.mismatches <= y.mismatches;
}

// The counterpart for addresses with a street. Street, postcode and place must all have matched
// and be equal, so the premise is what separates the two, and MapsMore must confirm it.
bool BetterPremiseInStreet(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  return x.score < y.score && x.street.total != 0 && x.postcode.total != 0 && x.place.total != 0 &&
         EqualIn(x, y, kStreetClass, kPostcodeClass, kPlaceClass) &&
         BetterIn(x, y, kPremiseClass) && MapsMore(x, y);
}

// The firm may decide only if no other class gets worse by it, the PO box included. Otherwise a
// well matched firm at the wrong premise could win.
bool BetterOrganisation(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  return x.score < y.score &&
         NoWorseIn(x, y, kStreetClass, kPostcodeClass, kPlaceClass, kPremiseClass, kBoxClass) &&
         BetterIn(x, y, kOrganisationClass) && MapsMore(x, y);
}

// The words that the loser took for its street are one more name of the winner's premise.
bool MapsOneNameMore(const Contender& winner, const Contender& loser) {
  // Both addresses must map a number or neither, or else a number on one side would be weighed
  // against a name on the other. A loser with a flat name is ruled out in both cases below.
  if (!winner.Maps(kBuilding) || loser.Maps(kFlatName) || MapsNumber(winner) != MapsNumber(loser))
    return false;
  // Without numbers, both map a building name and the winner has a flat name on top of it.
  if (!MapsNumber(winner)) return loser.Maps(kBuilding) && winner.Maps(kFlatName);
  // With numbers, the winner has the number and a building name, the loser the number only. Equal
  // number scores make sure that the name is the whole difference.
  return !loser.Maps(kBuilding) && !winner.Maps(kFlatName) &&
         NumberScore(winner) == NumberScore(loser);
}

// Decides in stages: the weighted totals must favour the winner, then a much surer match wins at
// once, and after that the address without a street has to pass stricter tests, which depend on
// whether the loser matched a premise.
bool PremiseOutweighsStreet(const Contender& winner, const Contender& loser, int weight) {
  const Figures &x = winner.figures, &y = loser.figures;
  if (x.score >= y.score || !EqualIn(x, y, kPostcodeClass)) return false;
  // The premise is raised to the scale of the street. With weight 2, a premise of 100 is worth 200
  // and beats a street of 150 alone, but not a street of 150 with a premise of 50, which makes
  // 250. Equal sums leave the score in force.
  if (y.street.total + y.premise.total * weight >= x.premise.total * weight) return false;

  // This shortcut stands before the street and place tests, so it holds even if the winner matched
  // a street too. It asks for high against low confidence as well as fewer mismatches and more
  // exact mappings.
  const bool is_surer = x.confidence == kHighConfidence && y.confidence == kLowConfidence &&
                        x.mismatches < y.mismatches && x.exact_mappings > y.exact_mappings;
  if (y.premise.total == 0 && is_surer) return true;

  // From here on the winner must have no street points and the loser some, and place, box and firm
  // must be equal. What remains is premise against street.
  if (x.street.total != 0 || y.street.total == 0 || x.mismatches > y.mismatches ||
      !EqualIn(x, y, kPlaceClass, kBoxClass, kOrganisationClass)) {
    return false;
  }
  // The loser has only a street. The winner must have matched a building name and earned no more
  // than one element, so that several premise parts cannot add up to a win. It also has to be
  // strictly ahead in input coverage or in mismatches; a draw in both is not enough.
  if (y.premise.total == 0) {
    return winner.Maps(kBuilding) && x.premise.total <= kOneElement &&
           x.exact_mappings >= y.exact_mappings && x.input_coverage >= y.input_coverage &&
           (x.input_coverage > y.input_coverage || x.mismatches < y.mismatches);
  }
  // Both have a premise. Here the records are asked as well: the winner's must hold no street at
  // all, for an address whose street merely failed to match is no address without a street.
  return y.premise.total <= kOneElement && LacksStreetName(winner) && !LacksStreetName(loser) &&
         MapsOneNameMore(winner, loser) && CoversMore(x, y);
}

// The same weighing for a firm. With weight 2, a firm of 100 is worth 200 and beats a street of
// 150; a street of 200 stays ahead, since the comparison is strict. The limit of one element keeps
// a firm from winning by the sum of several names.
bool OrganisationOutweighsStreet(const Contender& winner, const Contender& loser, int weight) {
  const Figures &x = winner.figures, &y = loser.figures;
  return x.score < y.score &&
         EqualIn(x, y, kPostcodeClass, kPlaceClass, kBoxClass, kPremiseClass) &&
         y.organisation.total == 0 && y.street.total != 0 && x.organisation.total <= kOneElement &&
         x.street.total == 0 && y.street.total < x.organisation.total * weight &&
         CoversMore(x, y) && x.mismatches < y.mismatches && LacksStreetName(winner) &&
         HasOrganisation(winner);
}

// More exact mappings suffice by themselves. With equal ones, either coverage that is no less or
// fewer mismatches will do. With fewer exact mappings, the address needs both no more mismatches
// and no less coverage.
bool HasBetterName(const Figures& x, const Figures& y) {
  const bool covers = CoversNoLess(x, y);
  return x.score < y.score && x.name_score > y.name_score &&
         (x.exact_mappings > y.exact_mappings || (x.mismatches <= y.mismatches && covers) ||
          (x.exact_mappings == y.exact_mappings && (covers || x.mismatches < y.mismatches)));
}

// --- Rules for addresses whose figures say little.

bool MapsOnlyThis(const Contender& address, const DDFElementCode& element,
                  const DDFElementCode& other) {
  return address.Maps(element) && !address.Maps(other);
}

// "Flat 1" was typed as it stands, where the other address has "Apartment 1".
bool SLGTieMainEquivalence(const Contender& winner, const Contender& loser) {
  // Cannot hold in both directions, because the winner's premise text must be equal and the
  // loser's must not. The same premise element has to be compared on both sides.
  const Figures &x = winner.figures, &y = loser.figures;
  return x.premise.total != 0 && x.data_coverage == y.data_coverage &&
         x.premise_text_element == y.premise_text_element && x.premise_text_equal &&
         !y.premise_text_equal;
}

// The second name of a firm comes from the more exact source.
bool SLGTieOrganisation(const Contender& winner, const Contender& loser) {
  return winner.figures.organisation.total != 0 &&
         MapsOnlyThis(winner, "O12"_element, "O11"_element) &&
         MapsOnlyThis(loser, "O11"_element, "O12"_element);
}

// The MapsOnlyThis tests have to come before the scores are read, because they establish that each
// side has the entry that is then dereferenced.
bool SLGTieTownMatch(const Contender& winner, const Contender& loser) {
  constexpr DDFElementCode kTown = "L21"_element, kOtherTown = "L22"_element;
  return winner.figures.place.total != 0 &&
         winner.figures.data_coverage == loser.figures.data_coverage &&
         MapsOnlyThis(winner, kTown, kOtherTown) && MapsOnlyThis(loser, kOtherTown, kTown) &&
         winner.Entry(kTown)->score == loser.Entry(kOtherTown)->score;
}

// The firm is left out of the comparison, so callers that need it equal must test it themselves.
bool AgreeAbovePremise(const Figures& x, const Figures& y) {
  return EqualIn(x, y, kPlaceClass, kPostcodeClass, kStreetClass, kBoxClass);
}

// True if x trails although place, postcode, street and box agree, and the premise is where y is
// better. x must still have matched some premise and may not have more mismatches.
bool ScoresLessForPremise(const Figures& x, const Figures& y) {
  return x.score < y.score && x.premise.total != 0 && BetterIn(y, x, kPremiseClass) &&
         AgreeAbovePremise(x, y) && x.mismatches <= y.mismatches;
}

bool CoversMoreOfEither(const Figures& x, const Figures& y) {
  return x.input_coverage > y.input_coverage || x.data_coverage > y.data_coverage;
}

// Only a candidate wins in this way.
bool HasLongerName(const Contender& winner, const Contender& loser) {
  // Compares how much of the input each building name takes up, so a name of three typed words
  // beats one that used two of them, despite its lower premise score. Equal premise counts exclude
  // a longer name that comes with a different set of elements.
  return ScoresLessForPremise(winner.figures, loser.figures) &&
         CoversMoreOfEither(winner.figures, loser.figures) &&
         MapsOnlyThis(winner, kBuilding, kFlatName) && MapsOnlyThis(loser, kBuilding, kFlatName) &&
         PremiseEntries(winner) == PremiseEntries(loser) &&
         winner.Entry(kBuilding)->characters.Length() > loser.Entry(kBuilding)->characters.Length();
}

bool SLGTieBuildingName(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  // Takes an equal or lower score, provided that nothing else speaks against the winner: name
  // score, premise, aliases and exact mappings may not be worse, and one kind of coverage must
  // hold up.
  const bool is_no_worse = x.score <= y.score && x.name_score >= y.name_score &&
                           y.premise.total != 0 && NoWorseIn(x, y, kPremiseClass) &&
                           AgreeAbovePremise(x, y) && CoversNoLessOfEither(x, y) &&
                           x.aliases <= y.aliases && x.exact_mappings >= y.exact_mappings;
  // A number or a flat name on either side would make the premises differ by more than the
  // building name, so such addresses are turned away.
  const auto maps_only_name = [](const Contender& address) {
    return MapsOnlyThis(address, kBuilding, kFlatName) && !MapsNumber(address);
  };
  // Must return before the entries are dereferenced below, since an address without a building
  // name has none.
  if (!is_no_worse || !maps_only_name(winner) || !maps_only_name(loser)) return false;
  const SLGMapEntry &own = *winner.Entry(kBuilding), &other = *loser.Entry(kBuilding);
  // The winner's name has to enclose the loser's in the input. If both cover the same characters,
  // that alone says nothing, and more exact mappings or a better premise must decide.
  return Encloses(own, other) &&
         (own.characters != other.characters || x.exact_mappings > y.exact_mappings ||
          BetterIn(x, y, kPremiseClass));
}

// House 1 beats a house that is called "One".
bool SLGTiePremiseEquivalence(const Contender& winner, const Contender& loser) {
  // CoversNoLess in both directions means that coverage is equal. The winner's number was typed in
  // its own form, while the loser's name was reached only through an equivalent form.
  const Figures &x = winner.figures, &y = loser.figures;
  return EqualButForOrganisation(x, y) && CoversNoLess(x, y) && CoversNoLess(y, x) &&
         x.exact_mappings > y.exact_mappings && PremiseEntries(winner) == PremiseEntries(loser) &&
         MapsOnlyThis(winner, kNumber, kBuilding) && MapsOnlyThis(loser, kBuilding, kNumber) &&
         !winner.Entry(kNumber)->equivalent_form && loser.Entry(kBuilding)->equivalent_form;
}

// --- The order of the rules.

void CompareScores(Contest& contest) {
  // Each rule in this function needs a strictly lower score on the side that it favours, except
  // the interim check, which needs a higher one for the candidate. Equal scores therefore pass
  // through untouched and are left to BreakTies. BothWays tries a rule for the stored address and
  // for the candidate, with a message for each outcome.
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  contest.BothWays(BetterPremiseInPostcode,
                   "BUT better premise and postcode combination address exists",
                   "BUT inferior score address preferred with better premise and postcode");
  contest.BothWays(BetterPremiseInStreet, "BUT better premise address match exists",
                   "BUT inferior score premise address match preferred");
  contest.BothWays(BetterOrganisation, "BUT better organisation address exists",
                   "BUT inferior score organisation address preferred");

  // The candidate has the higher score here, but a step recorded on the way had a better street
  // and postcode. Accepting the candidate would hide that a better combination had been in sight,
  // so the stored address stays.
  const Figures& interim = contest.Interim();
  contest.KeepIf(
      best.score < candidate.score && BetterIn(interim, candidate, kStreetClass, kPostcodeClass) &&
          NoWorseIn(interim, candidate, kPlaceClass) && EqualIn(interim, candidate, kBoxClass),
      "BUT better street and postcode combination exists");

  const int weight = StreetWeight(contest.instance);
  // Passed over once a rule above has decided to keep the stored address, so that a premise cannot
  // reverse that decision. The firm and name rules below still run.
  if (!contest.keep) {
    contest.BothWays(
        [&](const Contender& x, const Contender& y) {
          return PremiseOutweighsStreet(x, y, weight);
        },
        "BUT better address with premise and no street exists",
        "BUT inferior address score with better premise and no street match preferred");
  }
  contest.BothWays(
      [&](const Contender& x, const Contender& y) {
        return OrganisationOutweighsStreet(x, y, weight);
      },
      "BUT better address with organisation and no street exists",
      "BUT inferior address score with better organisation and no street match preferred");

  // The two directions are not mirror images. To keep the stored address, its premise and postcode
  // must be better; to prefer the candidate, it is enough that they are no worse.
  contest.KeepIf(
      HasBetterName(best, candidate) && BetterIn(best, candidate, kPremiseClass, kPostcodeClass),
      "BUT better name level address already stored");
  contest.PreferIf(
      HasBetterName(candidate, best) && NoWorseIn(candidate, best, kPremiseClass, kPostcodeClass),
      "BUT inferior score address preferred with better name match");
}

void BreakTies(Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  // The firm is compared separately because EqualButForOrganisation skips it. Only addresses alike
  // in all classes and counts reach the first group of rules.
  const bool are_alike = EqualButForOrganisation(candidate, best) &&
                         EqualIn(candidate, best, kOrganisationClass) &&
                         CountsAlike(candidate, best);
  const bool is_gazetteer = contest.instance.options.Is(DataSetKind::kLpg);

  // For the gazetteer this branch is the whole first group: the name and firm rules after it are
  // reached by postal data only.
  if (are_alike && is_gazetteer) {
    contest.BothWays(SLGTieTownMatch, "[Prefer previously stored address with town match]",
                     "[Prefer this address with town match]");
  } else if (are_alike && candidate.name_score == best.name_score) {
    contest.BothWays(SLGTieMainEquivalence,
                     "[Prefer previously stored address with exact match to main equivalence]",
                     "[Prefer this address with exact match to main equivalence]");
    contest.BothWays(SLGTieOrganisation,
                     "[Prefer previously stored address with exact match to Halvorn Org]",
                     "[Prefer this address with exact match to Halvorn Org]");
  }
  // These rules run even if the addresses are not alike, because each one checks for itself which
  // figures must agree.
  if (is_gazetteer) {
    contest.PreferIf(HasLongerName(contest.candidate, contest.best),
                     "[Prefer this address with better coverage on premise name]");
    contest.BothWays(SLGTiePremiseEquivalence,
                     "[Prefer previously stored address with exact premise equivalence match]",
                     "[Prefer this address with exact premise equivalence match]");
  } else {
    contest.BothWays(SLGTieBuildingName,
                     "[Prefer previously stored address with better match to building name]",
                     "[Prefer this address with better match to building name]");
  }
}

// A quick test that must not miss an address which could win with an equal or lower score. A
// better premise answers it at once; otherwise the tie rules are run for the preference that they
// leave in the contest.
bool MaybeBetterInBritain(Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  // The weighing of PremiseOutweighsStreet in short form: with weight 2, a candidate premise of
  // 100 outweighs a best street of 150, since 150 is less than 200.
  const bool street_is_outweighed =
      candidate.street.total == 0 &&
      best.street.total < StreetWeight(contest.instance) * candidate.premise.total;
  const bool has_better_premise =
      candidate.score <= best.score && BetterIn(candidate, best, kPremiseClass) &&
      EqualIn(candidate, best, kPostcodeClass, kBoxClass, kOrganisationClass) &&
      (EqualIn(candidate, best, kStreetClass) || street_is_outweighed) &&
      candidate.exact_mappings >= best.exact_mappings &&
      candidate.input_coverage >= best.input_coverage && candidate.mismatches <= best.mismatches;
  if (has_better_premise) return true;
  BreakTies(contest);
  return contest.prefer;
}

// The score rules come first, and the tie rules add to the same contest, so a decision made by the
// former is already in place when the latter run.
void SLGCompareWithBest(Contest& contest) {
  CompareScores(contest);
  BreakTies(contest);
}

// --- What was typed.

using Gbr = ElementFlags::Gbr;
// A row with several elements is judged on all of them together, so one matching county or firm
// name is enough to keep the flag unset. Street name and type have separate flags here, where the
// gazetteer reports the street as a whole.
const FlagRule kBritain[] = {
    {Gbr::kTown, kUnmatched, {"L21"_element}},
    {Gbr::kCounty, kNoneMatched, {"L11"_element, "L12"_element}},
    {Gbr::kHasPostalCounty, kHeld, {"L12"_element}},
    {Gbr::kLocality, kUnmatched, {"L31"_element}},
    {Gbr::kHasOtherLocality, kHeld, {"L32"_element}},
    {Gbr::kDependentLocality, kUnmatched, {"L41"_element}},
    {Gbr::kStreetName, kUnmatched, {"S111"_element}},
    {Gbr::kStreetType, kUnmatched, {"S112"_element}},
    {Gbr::kDependentName, kUnmatched, {"S211"_element}},
    {Gbr::kDependentType, kUnmatched, {"S212"_element}},
    {Gbr::kNumber, kUnmatched, {"P11"_element}},
    {Gbr::kBuilding, kUnmatched, {"P12"_element}},
    {Gbr::kFlat, kUnmatched, {"P21"_element}},
    {Gbr::kSubBuilding, kUnmatched, {"P22"_element}},
    {Gbr::kOrganisation, kNoneMatched, {"O11"_element, "O12"_element, "O13"_element}},
    {Gbr::kOrganisationAbbreviated, kAbbreviated, {"O11"_element, "O12"_element, "O13"_element}},
    {Gbr::kDepartment, kUnmatched, {"O21"_element}},
};

using Name = DetailFlags::Gbr;
constexpr DDFElementCode kForename = "N21"_element;
const FlagRule kBritishFirms[] = {
    {Name::kHasOrganisation2, kHeld, {"O12"_element}},
    {Name::kHasOrganisation3, kHeld, {"O13"_element}},
};
// The unmatched flag is shared by surname and forename: this table raises it for the one, the
// forename table for the other.
const FlagRule kBritishNames[] = {
    {Name::kSurnameSupplied, kSupplied, {"N11"_element}},
    {Name::kNameUnmatched, kUnmatched, {"N11"_element}},
    {Name::kMiddleNameSupplied, kSupplied, {"N22"_element}},
    {Name::kTitleMatched, kMatched, {"N23"_element}},
};
// Unless only its initial was typed.
const FlagRule kBritishForename[] = {
    {Name::kForenameSupplied, kSupplied, {kForename}},
    {Name::kNameUnmatched, kUnmatched, {kForename}},
    {Name::kHasForename, kHeld, {kForename}},
};

using Lpg = ElementFlags::Lpg;
const FlagRule kGazetteer[] = {
    {Lpg::kCounty, kUnmatched, {"L11"_element}},      {Lpg::kTown, kUnmatched, {"L21"_element}},
    {Lpg::kOtherTown, kUnmatched, {"L22"_element}},   {Lpg::kLocality, kUnmatched, {"L31"_element}},
    {Lpg::kStreet, kUnmatched, {"S11"_element}},      {Lpg::kNumber, kUnmatched, {"P11"_element}},
    {Lpg::kBuilding, kUnmatched, {"P12"_element}},    {Lpg::kFlat, kUnmatched, {"P21"_element}},
    {Lpg::kSubBuilding, kUnmatched, {"P22"_element}},
};

// Works on the map and tokens of the person's name, which are kept apart from those of the
// address. If the forename matched by its initial, the whole forename table is replaced by the
// initial's flag, so it is reported neither as supplied nor as unmatched.
void SLGCountryGBRNameFlags(const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  const Inspection names(instance, record, match.name_map, instance.request.name_tokens);
  constexpr uint16_t kInitialPass = 2;
  const bool is_initial = SLGMapFindSecondWord(match.name_map, kForename) == kInitialPass;
  match.detail_flags |= names.Flags(kBritishFirms) | names.Flags(kBritishNames) |
                        (is_initial ? Name::kInitialSupplied : names.Flags(kBritishForename));
}

// Undoes the name flags that rest on an element which is being dropped. The forename's bits are
// listed by hand because its table is not consulted here; the unmatched flag is not among them, as
// the surname shares it.
void ClearBritishDetails(SLGMatch& match, const DDFElementCode& element) {
  uint32_t bits = BitsAbout(kBritishFirms, element) | BitsAbout(kBritishNames, element);
  if (SameElement(element, kForename))
    bits |= Name::kInitialSupplied | Name::kForenameSupplied | Name::kHasForename;
  if (SameElement(element, "N23"_element)) bits |= Name::kGenderAgrees;
  // This bit lives in match_flags, not in detail_flags, so it has to be cleared apart from the
  // others.
  if (SameElement(element, "N11"_element)) match.match_flags &= ~MatchFlags::kNameMatched;
  match.detail_flags &= ~bits;
}

// --- The places of the input.

constexpr DDFElementCode kPostalPlaces[] = {"L11"_element, "L12"_element, "L21"_element,
                                            "L31"_element};
// Searched in a row of its own, so that this locality is handled as one an address can do without,
// not as one of the places above.
constexpr DDFElementCode kNotNeeded[] = {"L32"_element};
constexpr PlaceSearchRow kPostalSearches[] = {
    {PlaceSearch::kPlaces, {3, 2}, 1, kPostalPlaces},
    {PlaceSearch::kLocalitiesNotNeeded, {3, 2}, 1, kNotNeeded},
};

constexpr DDFElementCode kGazetteerPlaces[] = {"L11"_element, "L21"_element, "L22"_element,
                                               "L31"_element};
constexpr PlaceSearchRow kGazetteerSearches[] = {
    {PlaceSearch::kPlaces, {3, 2}, 1, kGazetteerPlaces},
};

// --- The terms of a stage.

// "High St" of "No 5 A High St".
std::string_view SLGCountryGBRCleanTerm(bool is_gazetteer, std::string_view text) {
  // "No 5 A High St" loses "No", then "5", then "A", as none of these starts a name, and "High St"
  // is left. For the gazetteer the single letter counts as a start, which gives "A High St". The
  // last word is never dropped: "No 5" becomes "5".
  text = SLGTextStripLeadingWord(text, "NO");
  for (std::string_view rest = text;; text = rest) {
    const std::string_view word = TakeWord(rest);
    const bool starts_name =
        SLGTextHasTwoLetters(word) || (is_gazetteer && kernel::IsAnyLetter(CharAt(word, 0)));
    if (starts_name || rest.empty()) return text;
  }
}

void CheckBritishMatch(const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  // The functions here set and clear the postcode bit under its postal name for both data sets. If
  // the two values differed, a gazetteer match would get the bit of some other element.
  static_assert(Gbr::kPostcodeRecoded == Lpg::kPostcodeRecoded);
  if (SLGTextPostcodeValueFlag(record, std::nullopt)) match.element_flags |= Gbr::kPostcodeRecoded;
  // The gazetteer has no flags for persons or firms, so its detail flags are not touched.
  if (!instance.options.Is(DataSetKind::kLpg)) SLGCountryGBRNameFlags(instance, record, match);
}

void ForgetBritishElement(SLGMatch& match, const DDFElementCode& element) {
  if (SameElement(element, "C11"_element)) match.element_flags &= ~Gbr::kPostcodeRecoded;
}

// The view that comes back points into the term itself, so the term must not be changed between
// the call and the assignment.
void CleanBritishTerm(const SLGInstance& instance, std::string& term) {
  term = SLGCountryGBRCleanTerm(instance.options.Is(DataSetKind::kLpg), term);
}

}  // namespace british
}  // namespace

// Constant initialisation lets other static data refer to these rules without depending on the
// order in which files are initialised. The members have to be named in the order of their
// declaration.
constinit const CountryRules kRulesOfBritain = {
    .CleanTerm = british::CleanBritishTerm,
    .PlaceSearches = []() -> std::span<const PlaceSearchRow> { return british::kPostalSearches; },
    .Choose = british::SLGCompareWithBest,
    .MayPrefer = british::MaybeBetterInBritain,
    .ElementFlagRules = []() -> std::span<const FlagRule> { return british::kBritain; },
    .CheckMatch = british::CheckBritishMatch,
    .ForgetElement =
        [](SLGMatch& match, const DDFElementCode& element) {
          // Postal matches carry name flags as well as the postcode bit, so dropping an element
          // has to clear both groups.
          british::ForgetBritishElement(match, element);
          british::ClearBritishDetails(match, element);
        },
};

// Shares its functions with the postal rules, and these ask for the data set where the two differ.
// Only the tables are its own, and dropping an element needs no clearing of name flags, since none
// are set.
constinit const CountryRules kRulesOfBritishGazetteer = {
    .CleanTerm = british::CleanBritishTerm,
    .PlaceSearches = []() -> std::span<const PlaceSearchRow> {
      return british::kGazetteerSearches;
    },
    .Choose = british::SLGCompareWithBest,
    .MayPrefer = british::MaybeBetterInBritain,
    .ElementFlagRules = []() -> std::span<const FlagRule> { return british::kGazetteer; },
    .CheckMatch = british::CheckBritishMatch,
    .ForgetElement = british::ForgetBritishElement,
};

}  // namespace matching
