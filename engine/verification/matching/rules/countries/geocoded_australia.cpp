// The choice between two addresses of the Australian geocoded data, which hold many near twins:
// "Glen View" and "Glenview", house 12A and house 12 with a suffix. Each rule says when x beats y.
#include <algorithm>

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/contest.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

namespace geocoded {

using enum FlagTest;

constexpr DDFElementCode kStreetName = "S111"_element, kNumber = "P11"_element,
                         kSuffix = "P32"_element;
constexpr int kUntypedPremise = 90;  // what it costs

// In upper case, like TypedFor, so that comparing the two ignores case.
std::string TextOf(const Contender& address, const DDFElementCode& element) {
  std::string text;
  SLHGetElementText(address.record, element, text);
  return kernel::Upper(text);
}

// Reads the candidate's map, whichever address a rule is testing as the winner. The result is
// empty when the candidate maps nothing to the element, and rules that need a typed text must
// check for that.
std::string TypedFor(const Contest& contest, const DDFElementCode& element) {
  const auto typed =
      SLGMapGetInputText(contest.instance.request.tokens, contest.candidate.match.map, element);
  return typed ? kernel::Upper(kernel::Trim(typed->text)) : std::string();
}

// Asks what the input has matched below the level of the house number. HasSubPremise asks what the
// record contains, so an address can have a unit there that nobody typed.
bool MapsSubPremise(const Contender& address) {
  return std::ranges::any_of(address.match.map, [](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise && entry.element.level > 0;
  });
}

bool HasSubPremise(const Contender& address) {
  return !TextOf(address, "P21"_element).empty() || !TextOf(address, "P31"_element).empty() ||
         !TextOf(address, kSuffix).empty();
}

// Lets a number that equals the typed one win although its address covers less of the data. With
// "12A" typed, a record whose number is 12A beats one whose number is 12 and which has the A
// elsewhere. An empty number on either side leaves the rule undecided.
bool SLGTiePerfectPremiseNumber(const Contender& winner, const Contender& loser,
                                const std::string& typed) {
  const std::string other = TextOf(loser, kNumber);
  return winner.figures.data_coverage < loser.figures.data_coverage && !typed.empty() &&
         TextOf(winner, kNumber) == typed && !other.empty() && other != typed;
}

// Handles a number and suffix that one address holds as a single element and the other as two. The
// second scores twice for the same characters, and this rule takes that advantage away.
bool SLGTiePerfectPremiseSuffix(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  // The loser may lead in the premise class alone, and by no more than 100 there: totals of 100
  // and 200 pass, 100 and 201 do not. Any difference in place, postcode, street or box means that
  // more than the splitting of the number is at work.
  const bool scored_once = x.score < y.score &&
                           EqualIn(x, y, kPlaceClass, kPostcodeClass, kStreetClass, kBoxClass) &&
                           x.premise.total != 0 && BetterIn(y, x, kPremiseClass) &&
                           y.premise.total <= x.premise.total + 100;
  // The winner may have fewer exact mappings, since it maps one element where the loser maps two.
  const bool is_no_worse = x.aliases == y.aliases && x.data_coverage == y.data_coverage &&
                           x.input_coverage >= y.input_coverage &&
                           x.exact_mappings <= y.exact_mappings;
  const SLGMapEntry *whole = winner.Entry(kNumber), *number = loser.Entry(kNumber),
                    *suffix = loser.Entry(kSuffix);
  if (!scored_once || !is_no_worse || whole == nullptr || number == nullptr || suffix == nullptr ||
      winner.Maps(kSuffix))
    return false;
  // All three mappings must lie in the same token, and the single one must span the other two. For
  // "12A" the winner's number takes characters 0 to 2, the loser's number 0 to 1 and its suffix 2,
  // so the rule applies.
  return whole->token == number->token && number->token == suffix->token &&
         number->characters.last < suffix->characters.first &&
         whole->characters.first <= number->characters.first &&
         whole->characters.last >= suffix->characters.last;
}

// Compares the records, not the input: the winner has not matched a postcode either, but its
// record contains one and the loser's does not.
bool SLGTiePostcodePresent(const Contender& winner, const Contender& loser) {
  return winner.figures.postcode.total == 0 &&
         winner.figures.data_coverage == loser.figures.data_coverage &&
         !TextOf(winner, "C11"_element).empty() && TextOf(loser, "C11"_element).empty();
}

// The loser has taken the first letter of the street for a suffix of its number.
bool SLGTieSubPremiseStreet(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  // The loser may be ahead by up to the price of one untyped unit: 500 against 590 passes, 500
  // against 591 does not. That is what the winner has paid, as its record must contain a unit that
  // its map does not mention.
  const bool is_no_worse = x.score < y.score && y.score <= x.score + kUntypedPremise &&
                           EqualIn(x, y, kPlaceClass, kPostcodeClass, kBoxClass, kPremiseClass) &&
                           NoWorseIn(x, y, kStreetClass) && x.aliases == y.aliases &&
                           CoversNoLess(x, y) && x.exact_mappings >= y.exact_mappings;
  const SLGMapEntry *own = winner.Entry(kStreetName), *other = loser.Entry(kStreetName);
  if (!is_no_worse || own == nullptr || other == nullptr || MapsSubPremise(winner) ||
      MapsSubPremise(loser))
    return false;
  const auto has_stray_letter = [](const Contender& address) {
    return (address.match.match_flags & MatchFlags::kPremiseSuffix) != 0;
  };
  // The winner's street must begin earlier and end at the same character, for instance 2 to 10
  // against 4 to 10. The flag for a stray premise suffix, set for the loser alone, shows where the
  // missing letter went.
  return own->characters.first < other->characters.first &&
         own->characters.last == other->characters.last && !has_stray_letter(winner) &&
         has_stray_letter(loser) && HasSubPremise(winner) && !HasSubPremise(loser);
}

// A matched unit outweighs a matched postcode. The premise class has to be better as well, so a
// mapped unit that brings no gain does not decide.
bool SLGTieSubPremiseNoPostcode(const Contender& winner, const Contender& loser) {
  return winner.figures.postcode.total == 0 && loser.figures.postcode.total != 0 &&
         BetterIn(winner.figures, loser.figures, kPremiseClass) && MapsSubPremise(winner) &&
         !MapsSubPremise(loser);
}

// The loser has the postcode, and a unit that was not typed.
bool SLGTieValidSubPremise(const Contender& winner, const Contender& loser) {
  const Figures &x = winner.figures, &y = loser.figures;
  // The postcode brings 100 and the untyped unit costs 90, so the loser must lead by exactly 10,
  // as in 410 against 400. The other counts must differ by what one more matched element, the
  // postcode, accounts for.
  const bool differ_by_postcode =
      y.score == x.score + 100 - kUntypedPremise && y.mismatches == x.mismatches + 1 &&
      y.input_coverage == x.input_coverage + 1 && y.data_coverage == x.data_coverage + 1 &&
      y.exact_mappings == x.exact_mappings + 1 && x.postcode.total == 0 && y.postcode.total != 0;
  // The deficits confirm where the 90 went. With everything else equal, the postcode and the unit
  // are all that separates the two.
  return differ_by_postcode && x.premise_deficit == 0 && y.premise_deficit == kUntypedPremise &&
         EqualIn(x, y, kPlaceClass, kStreetClass, kBoxClass, kPremiseClass) &&
         x.aliases == y.aliases && x.end_points == y.end_points &&
         x.item_distance == y.item_distance && x.order_overrides == y.order_overrides &&
         !MapsSubPremise(winner) && !MapsSubPremise(loser);
}

// The first rule that decides ends the contest.
template <typename Beats>
void TryRule(Contest& contest, Beats beats, const char* what, const char* what_kept = nullptr) {
  // A contest that is already decided is left alone, so the order of the TryRule calls is the
  // order of precedence among the rules.
  if (!contest.IsOpen()) return;
  contest.BothWays(beats, nullptr, nullptr);
  if (contest.IsOpen() || !contest.instance.trace.Detail()) return;
  // The condition groups as (prefer or no second text): what_kept is printed only when the stored
  // address wins and a separate text for that case was given.
  contest.instance.trace.Print("\n[Prefer %s address with %s]\n\n",
                               contest.prefer ? "this" : "previously stored",
                               contest.prefer || what_kept == nullptr ? what : what_kept);
}

// The rules on the number and the postcode are for addresses with equal figures, so are_alike
// guards them. The suffix rule is for twins that differ in score and premise, which is why it
// stands outside that guard and makes its own comparisons.
void CompareTwins(Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  const bool are_alike = EqualButForOrganisation(candidate, best) && CountsAlike(candidate, best);
  if (are_alike && candidate.premise.total != 0) {
    const std::string typed = TypedFor(contest, kNumber);
    TryRule(
        contest,
        [&](const Contender& x, const Contender& y) {
          return SLGTiePerfectPremiseNumber(x, y, typed);
        },
        "perfect premsie number match", "perfect premise number match");
  }
  TryRule(contest, SLGTiePerfectPremiseSuffix, "perfect premsie number suffix match",
          "perfect premise number suffix match");
  if (are_alike) TryRule(contest, SLGTiePostcodePresent, "postcode");
}

void CompareSubPremises(Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  TryRule(contest, SLGTieSubPremiseStreet, "better street name match but sub-premise mismatch");
  // Coverage that is no less in both directions is equal coverage. End points and order overrides
  // are looked at from the candidate's side, where they have to be no worse than those of the
  // stored address.
  const bool count_alike =
      candidate.mismatches == best.mismatches && candidate.aliases == best.aliases &&
      CoversNoLess(candidate, best) && CoversNoLess(best, candidate) &&
      candidate.exact_mappings == best.exact_mappings && candidate.end_points >= best.end_points &&
      candidate.item_distance == best.item_distance &&
      candidate.order_overrides <= best.order_overrides;
  // With equal scores, the postcode that the one address has matched is balanced by the premise of
  // the other, and the rule settles which of them counts for more.
  if (candidate.score == best.score && EqualIn(candidate, best, kPlaceClass, kBoxClass) &&
      NoWorseIn(candidate, best, kStreetClass) && count_alike) {
    TryRule(contest, SLGTieSubPremiseNoPostcode, "sub-premise match but no postcode match");
  }
  TryRule(contest, SLGTieValidSubPremise, "valid sub-premise match but no postcode match");
}

// --- What was typed.

using Aug = ElementFlags::Aug;
const FlagRule kGeocodedAustralia[] = {
    {Aug::kHasStreet, kHeld, {"S11"_element}},
    {Aug::kHasLocality, kHeld, {"L21"_element}},
    {Aug::kBorderingSupplied, kSupplied, {"L22"_element}},
};

// This joins two tests, a number that was supplied and no unit or suffix that matched, and so
// stands apart from the table of rules. The two flags go together: what is missing is the
// secondary part.
void SLGCountryAUGElementFlags(const Inspection& address, uint32_t& flags) {
  const bool has_secondary = address.Holds(kMatched, "P21"_element) ||
                             address.Holds(kMatched, "P31"_element) ||
                             address.Holds(kMatched, "P32"_element);
  if (address.Holds(kSupplied, "P11"_element) && !has_secondary)
    flags |= Aug::kNumberAlone | Aug::kSecondaryWanted;
}

// --- The places of the input.

constexpr DDFElementCode kPlaces[] = {"L11"_element, "L12"_element, "L21"_element, "C11"_element};
constexpr DDFElementCode kBordering[] = {"L22"_element};
// The bordering locality has a row of its own, so it is not searched together with the locality
// and postcode elements of kPlaces.
constexpr PlaceSearchRow kSearches[] = {
    {PlaceSearch::kPlaces, {2, 2, 1}, 2, kPlaces},
    {PlaceSearch::kBordering, {2, 2, 1}, 2, kBordering},
};

// The twins come first, and a decision there closes the contest to the sub-premise rules. Those
// are tried in data-only searches alone.
void ChooseTwin(Contest& contest) {
  CompareTwins(contest);
  if (contest.instance.request.search_mode == SearchMode::kDataOnly) CompareSubPremises(contest);
}

}  // namespace geocoded
}  // namespace

constinit const CountryRules kRulesOfGeocodedAustralia = {
    .PlaceSearches = []() -> std::span<const PlaceSearchRow> { return geocoded::kSearches; },
    .Choose = geocoded::ChooseTwin,
    .MayPrefer = [](Contest& contest) { return PrefersUnlessLower(contest, geocoded::ChooseTwin); },
    .ElementFlagRules = []() -> std::span<const FlagRule> { return geocoded::kGeocodedAustralia; },
    .CheckMatch =
        [](const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
          geocoded::SLGCountryAUGElementFlags({instance, record, match}, match.element_flags);
        },
    .ForgetElement =
        [](SLGMatch& match, const DDFElementCode& element) {
          // Both flags rest on the supplied house number, so they must go when that element is
          // forgotten. Keep this mask in step with what SLGCountryAUGElementFlags sets.
          constexpr uint32_t kAboutNumber =
              geocoded::Aug::kNumberAlone | geocoded::Aug::kSecondaryWanted;
          if (SameElement(element, geocoded::kNumber)) match.element_flags &= ~kAboutNumber;
        },
};

}  // namespace matching
