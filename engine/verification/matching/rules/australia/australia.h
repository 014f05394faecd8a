// The rules for the postal data of Australia, as far as their files call each other. The search
// does not run the stages of the settings but a sequence of its own, which asks for less at each
// stage and ends at the first that accepts an address.
//
//   0  exact       the typed locality and postcode
//   1  alias       the same streets, by their other names
//   2  bordering   the localities that list the typed one as their neighbour
//   3              their streets, by their other names
//   4  tolerant    typing errors, and stepping down from the place; the best candidate wins
//   5  group       with Certification: the identifier of a whole street or kind of box
//   6  locality    and that of a whole locality
//
// Stages 0 to 3 do not compare candidates. They accept the one that passes the stage's StopAt, and
// none when two do. So "230 Creek Road, Sampleton NSW 2998" finds nothing in stages 0 and 1, as
// Sampleton has no such street, and stage 2 accepts it in Exampleton next door.
#pragma once

#include <cassert>

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/choice/candidate.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"

namespace matching::australia {

// A rule that belongs to the search itself, written as the settings write theirs.
class BuiltInRule {
 public:
  // A rule without a label is not traced.
  BuiltInRule(std::string_view label, std::string_view text) : label_(label) {
    [[maybe_unused]] const KXStatus status = settings::CompileRule(text, script_);
    assert(status == 0);
  }

  // Asking changes neither a match nor its confidence.
  bool Holds(const SLGInstance& instance, const SLGScriptContext& scored) const {
    return RuleHolds(instance, label_, script_,
                     {.states = scored.states,
                      .record = scored.record,
                      .map = scored.map,
                      .trace = !label_.empty()});
  }

 private:
  std::string_view label_;
  SLGRuleScript script_;
};

// The locality has matched by one of its own names, and nothing is left over beside it.
inline constexpr std::string_view kLocalityRule = "(L21M+L22M).!(L21U+L21I+L22U+L22I)";

// The letter with which an identifier begins.
enum class PointKind : char {
  kNone = 0,
  kReferenceRange = 'R',  // an ordinary address
  kPrimaryPoint = 'P',    // a building that is there only for its units
  kGroup = 'G',
  kLocality = 'L',
};

struct DeliveryIdNote {
  bool is_id = false;     // the position is, or has, the identifier of a group or locality
  bool is_alone = false;  // and no address stands beside that
};

// Gives the match its record and its element flags, and makes it the only best match.
void StoreAsBest(SLGInstance& instance, SLGMatch& match, const LL2Data& record, uint32_t position);

}  // namespace matching::australia

// --- The sequence (stages.cpp).

// Settings with fewer stages end it early.
[[nodiscard]] KXStatus SLGAusSearchStages(SLGInstance& instance);
// Whether the running stage need not go on.
bool SLGCountryAUSMayStopSearch(const SLGInstance& instance);

// --- The terms that the stages offer to the dictionary (terms.cpp). They are chosen once for all
// stages: of "Rose House, Unit 2, 14 High Street, Sampleton, NSW, 2998" all but the first two, as
// what stands before the last premise is looked for below the street.

// False when no token may be a place or a postcode, so that no stage is worth running.
bool SLGCountryAUSSelectTerms(SLGInstance& instance);
// Makes steps of the running stage's hits, and looks below them.
[[nodiscard]] KXStatus SLGCountryAUSDictionarySearch(SLGInstance& instance);

// --- What is asked of every position once it is scored (checks.cpp): that a bordering locality and
// postcode belong together, and how well the house and its unit have matched. It may change the
// match's map and score, and the states.
void SLGCountryAUSCheckScoredPosition(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                                      SLGElementStateTable& states);

// --- The candidates of the exact and the bordering stages (acceptance.cpp). They are not ranked:
// one that no rule refuses is legitimate, and a stage accepts it only if it is the only one. But a
// unit that has matched perfectly goes before its building and before units of another type. A
// candidate that is not accepted is no error.
[[nodiscard]] KXStatus SLGCountryAUSAcceptCandidate(SLGInstance& instance, LL2Data& record,
                                                    const matching::Candidate& candidate);

// --- Secondary information is the flat, unit or shop before the house number (secondary.cpp).
// "Flat 5" and "Unit 5" are the same thing (the client's IdenticalFlatUnitTypes), so one matches
// the other perfectly. "Shop 5" matches "Unit 5" too, but imperfectly: that costs points, and the
// result says Shop.

// The entry for the secondary, when it has matched together with the house number; else null.
const SLGMapEntry* SLGCountryAUSFindSecondary(const SLGInstance& instance,
                                              const SLGScriptContext& scored);
// Whether the two are equal, or both among the identical types. The empty type of "2/14" is one of
// them when the list has an empty word.
bool SLGCountryAUSSameSecondaryType(const SLGInstance& instance, std::string_view a,
                                    std::string_view b);
// Whether a flat, a level or a number is left over before the first entry of the sorted map.
bool SLGCountryAUSInputHasSecondary(const SLGInstance& instance, matching::MapView map);
// Gives the best match's secondary the type that was typed.
void SLGCountryAUSSecondarySwap(SLGInstance& instance);

// --- A certified search corrects one thing in an address, and only when it is clear which
// (tiebreak.cpp). Say that "Beech Road, Sampleton 2998" was typed, Sampleton has a Beach Road, and
// another locality of that postcode a Beech Road. Either the name or the locality is wrong, and so
// there is no match at all.

// Notes in which respect a step of a certified tolerant stage differs from the input.
void SLGCountryAUSTiebreak(SLGInstance& instance, const SLGScriptContext& step);
// Stepping lists a street by its first letters, so it may have missed the typed locality's own
// street for a slip in those. This looks for one.
[[nodiscard]] KXStatus SLGTypedownTiebreakCheck(SLGInstance& instance);

// --- Australian data give an identifier not only to each address, but also to a whole street or
// kind of box (a group) and to a whole locality (delivery_ids.cpp). Such an identifier stands in a
// placeholder, the first child of what it is for. A certified search that finds no address answers
// with one of those that the exact stage has met: "99 High Street, Sampleton" gets the identifier
// of High Street.

// Notes a street or locality as a partial match, by its identifier if it has one. The record is
// that of the position, or null for a place that has not been read.
[[nodiscard]] KXStatus SLGPartialNoteCandidate(SLGInstance& instance, const LL2Data* record,
                                               uint32_t position,
                                               matching::australia::DeliveryIdNote& note);
matching::australia::PointKind SLGCountryAUSPointKind(const LL2Data& record);
// Scores the identifiers of groups or of localities, by the running stage.
[[nodiscard]] KXStatus SLGCountryAUSDeliveryIdStage(SLGInstance& instance);
