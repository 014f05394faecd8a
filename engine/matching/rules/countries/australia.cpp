// Where the rules of rules/australia enter a search. They are for the postal data, AUS; the
// geocoded data are searched like those of any country.
#include "engine/matching/rules/australia/acceptance.h"
#include "engine/matching/rules/australia/checks.h"
#include "engine/matching/rules/australia/delivery_ids.h"
#include "engine/matching/rules/australia/stages.h"
#include "engine/matching/rules/australia/tiebreak.h"
#include "engine/matching/rules/countries/countries.h"

namespace matching {
namespace {

// Passes the steps of a search on to the Australian functions and turns their results into what
// the interface expects. It has no fields; what must be remembered goes into the instance, the
// match or the states.
class Australia final : public CountryRules {
  std::optional<KXStatus> RunOwnStages(SLGInstance& instance) const override {
    return SLGAusSearchStages(instance);
  }

  // The optional is filled even when the answer is false, so "not yet complete" is a decision too
  // and not a missing one.
  std::optional<bool> IsSearchComplete(SLGInstance& instance) const override {
    return SLGCountryAUSMayStopSearch(instance);
  }

  // A place has no record read at this point, hence the null. The note is dropped, as nothing here
  // depends on it.
  KXStatus NotePlace(SLGInstance& instance, uint32_t position) const override {
    australia::DeliveryIdNote note;
    return SLGPartialNoteCandidate(instance, nullptr, position, note);
  }

  KXStatus NoteStep(SLGInstance& instance, const LL2Data& record, uint32_t position,
                    bool* skip) const override {
    australia::DeliveryIdNote note;
    // On an error `*skip` keeps the caller's value; it is written only once the note is complete.
    RETURN_IF_ERROR(SLGPartialNoteCandidate(instance, &record, position, note));
    *skip = note.is_alone;
    return 0;
  }

  KXStatus CheckScoredPosition(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                               SLGElementStateTable& states,
                               const PositionScoring&) const override {
    SLGCountryAUSCheckScoredPosition(instance, record, match, states);
    return 0;
  }

  void CheckStreet(SLGInstance& instance, const SLGScriptContext& step) const override {
    SLGCountryAUSTiebreak(instance, step);
  }

  // The identifier of a whole street or locality is no address.
  KXStatus ScoreCandidate(SLGInstance& instance, LL2Data& record,
                          const Candidate& candidate) const override {
    australia::DeliveryIdNote note;
    // Without a placeholder the note keeps its defaults, so the candidate goes on to be scored. An
    // identifier ends here with status 0, already noted as a partial match.
    if (record.FindObject(datafiles::kPlaceholder) != nullptr) {
      RETURN_IF_ERROR(SLGPartialNoteCandidate(instance, &record, candidate.position, note));
    }
    if (note.is_id) return 0;
    return instance.search.stage == AusStage::kTolerant
               ? GenericScoreResult(instance, record, candidate)
               : SLGCountryAUSAcceptCandidate(instance, record, candidate);
  }

  KXStatus EndStepping(SLGInstance& instance) const override {
    return SLGTypedownTiebreakCheck(instance);
  }
};

}  // namespace

const CountryRules& RulesOfAustralia() {
  // One object serves all callers, which it can because it has no state. They get a reference and
  // do not own it.
  static const Australia kRules;
  return kRules;
}

}  // namespace matching
