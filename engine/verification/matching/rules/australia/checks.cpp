/*
 * Tests a scored position against the rules of the Australian search and leaves the findings for
 * the steps that choose. In a bordering stage it first removes neighbour elements that do not
 * belong together, so that the premise rules read the map and states without them. Those rules
 * then fill the match's aus values, may lower its score, and tell the search whether neighbours
 * still need to be asked. Last, the best match so far, not the position just checked, may be noted
 * as a delivery point.
 */
#include "engine/verification/matching/rules/australia/australia.h"

#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "kernel/lasting.h"
#include "kernel/text/text.h"

namespace matching::australia {
namespace {

// --- Bordering localities.

constexpr DDFElementCode kNeighbours = "L23"_element, kNeighbourCodes = "C12"_element;

// The two lists run in parallel, and either may hold a text more than once.
bool AreListedTogether(const LL2Data& record, uint16_t locality, uint16_t postcode) {
  // The texts are compared, not the two numbers. If the names are Sampleton, Exampleton, Sampleton
  // and the codes 2998, 2999, 3001, the map may point to the first name and the third code; the
  // third name has the same text and stands beside 3001, so the pair is accepted. A missing list
  // reads as empty and gives false.
  const std::string_view names = SLGFindElement(record, kNeighbours).value_or("");
  const std::string_view codes = SLGFindElement(record, kNeighbourCodes).value_or("");
  ValuePart name;
  for (std::string_view rest = names; !rest.empty();) {
    SLGTextNextValuePart(rest, name);
    if (kernel::EqualNoCase(name.text, SLGCopyTextPart(names, locality)) &&
        kernel::EqualNoCase(SLGCopyTextPart(codes, name.number),
                            SLGCopyTextPart(codes, postcode))) {
      return true;
    }
  }
  return false;
}

const char* WhyNotSynchronised(bool has_locality, bool has_postcode) {
  if (has_locality && has_postcode) {
    return "\n[Bordering locality and postcode elements are not synchronised\n"
           " Unsetting match/mapping information for elements (6,1,2),(4,0,1)]\n\n";
  }
  return has_locality ? "\n[Bordering locality match without corresponding bordering postcode\n"
                        " Unsetting match/mapping information for element (6,1,2)]\n\n"
                      : "\n[Bordering postcode match without corresponding bordering locality\n"
                        " Unsetting match/mapping information for element (4,0,1)]\n\n";
}

// A neighbour counts only when it was typed with its own postcode.
void SLGCountryAUSSyncBordering(const SLGInstance& instance, const LL2Data& record, Map& map,
                                SLGElementStateTable& states) {
  const SLGMapEntry* locality = FindEntry(map, kNeighbours);
  const SLGMapEntry* postcode = FindEntry(map, kNeighbourCodes);
  if (locality == nullptr && postcode == nullptr) return;
  // One without the other is treated like a pair that does not belong together: whatever is there
  // of the two is removed.
  if (locality != nullptr && postcode != nullptr &&
      AreListedTogether(record, locality->name_number, postcode->name_number)) {
    return;
  }

  instance.trace.Tell("%s", WhyNotSynchronised(locality != nullptr, postcode != nullptr));
  // The map is asked anew for each element, as the pointers above lead into it and need not
  // survive a removal. The states are reset along with the map because the rules are given both,
  // and would otherwise still see a match.
  for (const DDFElementCode& element : {kNeighbours, kNeighbourCodes}) {
    if (!SLGMapHasElement(map, element)) continue;
    SLGMapRemoveElement(map, element);
    states.SetItem(element, ElementState::kNoMatch);
    states.SetSummary(element, ElementState::kUnset);
  }
}

// --- The house and its unit.

struct PremiseRules {
  // In these texts a point joins conditions that must all hold, a plus offers a choice, and an
  // exclamation mark negates, as in kLocalityRule.
  BuiltInRule locality{"\nAUS Locality Check", kLocalityRule};
  BuiltInRule postcode{"\nAUS Postcode Check", "C11M"};
  BuiltInRule state{"\nAUS State Code Check", "L11E"};
  BuiltInRule bad_type{"\nAUS Bad Street Type Check", "S111M.(S112N+S112C)"};
  BuiltInRule bad_suffix{"\nAUS Bad Street Type Suffix Check", "S111M.(S113N+S113C)"};
  BuiltInRule primary{"\nAUS Primary Elements Check", "P11R.P11M"};
  BuiltInRule perfect_secondary{"\nAUS Perfect Secondary Check", "P21[21]"};
  BuiltInRule inexact_number{"\nAUS Non-exact Building Number Check", "P11M.!P11C.!P11E"};
};

// The typed locality has the house, so its neighbours need not be asked, unless the street's type
// had to be changed to find it.
void NotePrimaryMatch(SLGInstance& instance, bool type_is_bad) {
  // The outcome depends on the order of positions. Once a changed street type has been noted, a
  // later clean match no longer sets skip_bordering; but if the clean match came first, the flag
  // stays set.
  AustralianValues& aus = instance.search.aus;
  if (type_is_bad) {
    aus.street_type_changed = true;
    instance.trace.Tell(
        "\n[Identified a ambiguous match by changing the street type / type suffix]\n");
  } else if (!aus.street_type_changed) {
    aus.skip_bordering = true;
    if (!SLGCountryAUSIsBorderingStage(instance.search.stage)) return;
    instance.trace.Tell(
        "\n[Identified a primary match (possibly range) that will prevent Bordering locality "
        "search]\n");
  }
}

// A typed 12 is as much 10-12 as it is 12-14.
void LowerRivalNumbers(SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  // Both numbers must be inexact and come from the same typed premise, in one street. If 10-12 is
  // the best match and 12-14 is now checked for a typed 12, both qualify.
  SLGMatch& best = instance.search.best;
  if (!best.aus.inexact_number ||
      best.figures.premise.Cell(0, 0) != match.figures.premise.Cell(0, 0) ||
      !SLGScoreSameStreetOtherPremise(record, best.data)) {
    return;
  }
  // The stored best match is lowered in place too, so that neither gains by having come first.
  match.aus.downgrade_level = best.aus.downgrade_level = kAverageConfidence;
  instance.trace.Tell("\nAmbiguous building number match found - confidence will be reduced\n\n");
}

void SLGCountryAUSPremiseChecks(SLGInstance& instance, const SLGScriptContext& scored,
                                SLGMatch& match) {
  constexpr int kImperfectSecondaryDeficit = 10;
  const auto& rules = kernel::OfProcess<const PremiseRules>();
  const auto holds = [&](const BuiltInRule& rule) { return rule.Holds(instance, scored); };
  const bool is_certified = instance.options.Certification;
  // Cleared before the first return, so a position without a mapped house, or with a doubtful
  // locality, postcode or state, carries no findings of its own or of an earlier candidate.
  MatchValues::Australia& own = match.aus = {};
  if (!SLGMapHasElement(scored.map, "P11"_element)) return;
  if (!holds(rules.locality) || !holds(rules.postcode) || !holds(rules.state)) return;

  // An uncertified search never counts a type as bad, so there a primary match under another
  // street type may still set skip_bordering.
  const bool type_is_bad = is_certified && (holds(rules.bad_type) || holds(rules.bad_suffix));
  // The secondary is looked for only beside a primary match, and is perfect only if it was found;
  // SecondaryAllows relies on that when it tests secondary_set first.
  if (holds(rules.primary)) {
    own.secondary_set = SLGCountryAUSFindSecondary(instance, scored) != nullptr;
    own.perfect_secondary = own.secondary_set && holds(rules.perfect_secondary);
    NotePrimaryMatch(instance, type_is_bad);
  }

  // Must be set before the comparison, which may make this match and the best one rivals. It is
  // recorded in uncertified searches too, though only certified ones compare.
  own.inexact_number = holds(rules.inexact_number);
  if (is_certified && own.inexact_number) LowerRivalNumbers(instance, scored.record, match);
  if (!own.secondary_set || own.perfect_secondary) return;
  // Only an imperfect secondary gets here, so a score of 85 becomes 75, while a perfect one or
  // none costs nothing.
  TakePoints(match.figures.score, kImperfectSecondaryDeficit);
  instance.trace.Tell("\nDeficit for inexact secondary match: %d\n", kImperfectSecondaryDeficit);
}

// A unit is no primary point: of two that are equally good it would be just the first.
void SLGTiebreakNoteMatch(const SLGMatch& best, SLGMatch& noted) {
  // Confidence decides before score: a high one with 60 points replaces an average one with 90. At
  // a full tie the later position replaces the noted one, and the same position is noted again
  // only if its confidence has risen, or its score is no reason by itself.
  const Figures &own = best.figures, &other = noted.figures;
  const bool is_worse = own.confidence < other.confidence ||
                        (own.confidence == other.confidence && own.score < other.score);
  const bool is_noted = best.position == noted.position && own.confidence == other.confidence;
  if (own.confidence == kLowConfidence || best.aus.secondary_set || is_worse || is_noted) return;
  // A record without an identifier is of kind kNone and is left out, as there would be nothing to
  // answer with.
  if (SLGCountryAUSPointKind(best.data) != PointKind::kNone) noted = best;
}

}  // namespace
}  // namespace matching::australia

void SLGCountryAUSCheckScoredPosition(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                                      SLGElementStateTable& states) {
  using namespace matching::australia;
  // Comes first, because the premise rules below read the same map and states.
  if (SLGCountryAUSIsBorderingStage(instance.search.stage)) {
    SLGCountryAUSSyncBordering(instance, record, match.map, states);
  }
  instance.trace.Tell("\n***Start of AUS-specific premise checks***\n");
  SLGCountryAUSPremiseChecks(instance, {states, record, match.map}, match);
  instance.trace.Tell("\n***End of AUS-specific premise checks***\n\n");
  SLGTiebreakNoteMatch(instance.search.best, instance.search.aus_lists.delivery_point);
}
