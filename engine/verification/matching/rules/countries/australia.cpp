// Where the rules of rules/australia enter a search. They are for the postal data, AUS; the
// geocoded data are searched like those of any country.
#include "engine/verification/matching/rules/australia/australia.h"
#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/acceptance.h"
#include "engine/verification/matching/scoring/position/rule_tests.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

using enum FlagTest;

using Aus = ElementFlags::Aus;
// Where an element has two forms, as the state has code and name, kNoneMatched raises the flag
// only if neither matched. The locality is not listed, as its elements depend on the stage;
// SLGBestSetElementFlags adds it.
const FlagRule kAustralia[] = {
    {Aus::kNumber, kUnmatched, {"P11"_element}},
    {Aus::kBuilding, kNoneMatched, {"P12"_element, "P21"_element}},
    {Aus::kLevel, kUnmatched, {"P31"_element}},
    {Aus::kUnit, kNoneMatched, {"P41"_element, "P42"_element}},
    {Aus::kStreetName, kUnmatched, {"S111"_element}},
    {Aus::kStreetType, kUnmatched, {"S112"_element}},
    {Aus::kStreetSuffix, kUnmatched, {"S113"_element}},
    {Aus::kState, kNoneMatched, {"L11"_element, "L12"_element}},
};
// The stages from 0, by what each one tries.
constexpr uint32_t kAustralianStages[] = {
    0, Aus::kRescored,   Aus::kBordering,    Aus::kRescored | Aus::kBordering,
    0, Aus::kGroupMatch, Aus::kLocalityMatch};
// Compared with L11, the state's code, and not with its name.
constexpr std::pair<std::string_view, uint32_t> kAustralianStates[] = {
    {"NSW", DetailFlags::Aus::kNsw}, {"VIC", DetailFlags::Aus::kVic},
    {"QLD", DetailFlags::Aus::kQld}, {"SA", DetailFlags::Aus::kSa},
    {"WA", DetailFlags::Aus::kWa},   {"ACT", DetailFlags::Aus::kAct},
    {"TAS", DetailFlags::Aus::kTas}, {"NT", DetailFlags::Aus::kNt}};

// Needs search.stage to be still the stage that found the address, as both the stage's own flags
// and the test of the locality follow from it.
void SLGBestSetElementFlags(const SLGInstance& instance, const Inspection& address,
                            uint32_t& flags) {
  const uint16_t stage = instance.search.stage;
  // Stage 3 gives kRescored and kBordering together, stages 0 and 4 give nothing, and a stage past
  // the end of the table counts as 0.
  const uint32_t of_stage = stage < std::size(kAustralianStages) ? kAustralianStages[stage] : 0;
  static const FlagRule kOwn[] = {{Aus::kLocality, kNoneMatched, {"L21"_element, "L22"_element}}};
  // In a bordering stage the address lies in another locality than the typed one. The typed name
  // is therefore looked for in L23, as L21 and L22 would be reported wrong each time.
  static const FlagRule kNeighbour[] = {{Aus::kLocality, kUnmatched, {"L23"_element}}};
  flags |= of_stage | address.Flags(SLGCountryAUSIsBorderingStage(stage) ? kNeighbour : kOwn);
}

// Adds to the flags and clears none. The codes all differ, so one record adds one bit at most, and
// a code that is not in the table adds nothing.
void SLGCountryAUSStateBits(const LL2Data& record, uint32_t& flags) {
  for (const auto& [code, bit] : kAustralianStates) {
    if (kernel::EqualNoCase(datafiles::ElementName(record, "L11"_element), code)) flags |= bit;
  }
}

// --- The places of the input.

constexpr DDFElementCode kAusPlaces[] = {"L11"_element, "L12"_element, "L21"_element, "L22"_element,
                                         "C11"_element};
// L23 is also what kNeighbour tests in SLGBestSetElementFlags; the two must name the same element.
constexpr DDFElementCode kAusBordering[] = {"L23"_element, "C12"_element};
// The two rows differ only in their kind and elements. The table is handed out as a span, so it
// must outlive the call, as these constants do.
constexpr PlaceSearchRow kAusSearches[] = {
    {PlaceSearch::kPlaces, {2, 2, 1}, 2, kAusPlaces, /*states_have_codes=*/true},
    {PlaceSearch::kBordering, {2, 2, 1}, 2, kAusBordering, /*states_have_codes=*/true},
};

// --- Candidates.

// The identifier of a whole street or locality is no address.
KXStatus ScoreAustralianCandidate(SLGInstance& instance, LL2Data& record,
                                  const Candidate& candidate) {
  // Filled in only for a record with a placeholder; for the rest it keeps its initial values.
  australia::DeliveryIdNote note;
  if (record.FindObject(datafiles::kPlaceholder) != nullptr) {
    RETURN_IF_ERROR(SLGPartialNoteCandidate(instance, &record, candidate.position, note));
  }
  // Returning 0 passes the candidate over without a score and without an error, so the search goes
  // on to the next.
  if (note.is_id) return 0;
  // Only the tolerant stage ranks candidates by score; at the others a candidate is accepted or
  // not by itself.
  return instance.search.stage == AusStage::kTolerant
             ? GenericScoreResult(instance, record, candidate)
             : SLGCountryAUSAcceptCandidate(instance, record, candidate);
}

// Several kinds were typed; or a plain box without its postcode, and another kind matched.
bool DoubtsAustralianBox(const SLGInstance& instance, ScoredCandidate& candidate) {
  // Bit 0 alone. A box_types of 3 has two bits and is doubtful at once, 1 depends on what matched,
  // and 2 or 0 is never doubtful.
  constexpr uint16_t kPlainBoxOnly = 1;
  const uint16_t typed = instance.request.box_types;
  // Asks the rule test directly, with kNone so that the question has no effects on the candidate's
  // states or map.
  const auto matched = [&](const DDFElementCode& element) {
    return TermHolds(
        instance,
        {.states = candidate.states, .record = candidate.record, .map = candidate.match.map},
        element, RuleTest::kMatched, RuleEffects::kNone);
  };
  const bool is_doubtful =
      SLGHasSeveralBits(typed) ||
      (typed == kPlainBoxOnly && !matched("C11"_element) && matched("B12"_element));
  // The flag is added only to a doubtful candidate, and the answer is true only if
  // SLGAddMatchFlagExt returns something other than 0.
  return is_doubtful &&
         SLGAddMatchFlagExt(instance, candidate.match.element_flags, Aus::kBoxTypeDoubtful, 1) != 0;
}

}  // namespace

// The hooks capture nothing and keep nothing between calls; what they need comes in as parameters,
// and what must last goes into the instance, the match or the caller's variables.
constinit const CountryRules kRulesOfAustralia = {
    .PlaceSearches = []() -> std::span<const PlaceSearchRow> { return kAusSearches; },
    .RunOwnStages = SLGAusSearchStages,
    .IsSearchComplete = [](SLGInstance& instance) -> std::optional<bool> {
      // Always holds a value, so the optional is never empty for this country.
      return SLGCountryAUSMayStopSearch(instance);
    },
    .NotePlace =
        [](SLGInstance& instance, uint32_t position) {
          // There is no record yet for a place, hence the null. The note itself is dropped and
          // only the status is passed on.
          australia::DeliveryIdNote note;
          return SLGPartialNoteCandidate(instance, nullptr, position, note);
        },
    .NoteStep = [](SLGInstance& instance, const LL2Data& record, uint32_t position,
                   bool* skip) -> KXStatus {
      // The caller's skip is written only after success; on an error it keeps its old value. It
      // follows is_alone, while ScoreAustralianCandidate goes by is_id.
      australia::DeliveryIdNote note;
      RETURN_IF_ERROR(SLGPartialNoteCandidate(instance, &record, position, note));
      *skip = note.is_alone;
      return 0;
    },
    .CheckScoredPosition = [](SLGInstance& instance, LL2Data& record, SLGMatch& match,
                              SLGElementStateTable& states, const PositionScoring&) -> KXStatus {
      SLGCountryAUSCheckScoredPosition(instance, record, match, states);
      return 0;
    },
    .CheckStreet = SLGCountryAUSTiebreak,
    .ScoreCandidate = ScoreAustralianCandidate,
    .DoubtsBox = DoubtsAustralianBox,
    .EndStepping = SLGTypedownTiebreakCheck,
    .ElementFlagRules = []() -> std::span<const FlagRule> { return kAustralia; },
    .CheckMatch =
        [](const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
          // The flags of the stage and locality go to element_flags, those of the state to
          // detail_flags; the two sets must not be mixed up.
          SLGBestSetElementFlags(instance, {instance, record, match}, match.element_flags);
          SLGCountryAUSStateBits(record, match.detail_flags);
        },
    .ForgetElement =
        [](SLGMatch& match, const DDFElementCode& element) {
          // Both the level and the tag must be at most 1 for the locality flag to be cleared; for
          // other elements the match stays as it is.
          if (element.object == datafiles::kPlace && element.level <= 1 && element.tag <= 1)
            match.element_flags &= ~Aus::kLocality;
        },
};

}  // namespace matching
