// The calls that lead against the order of the engine's layers, from the finders and the scoring to
// the driver and the country rules. They are declared here so that no header has to look downwards.
#pragma once

#include <span>
#include <string_view>

#include "engine/tokeniser/data_set_kind.h"
#include "kernel/types.h"

class SLGElementStateTable;
struct LL2Data;
struct LL2MatchItem;
struct SLGInstance;
struct SLGMatch;
struct SLGScriptContext;

namespace matching {
struct Candidate;
}

// Tells the client what the search is doing, and stops the search when the client has sent anything
// or has gone. Nothing is sent once the search has stopped.
void SLGCheckTermination(SLGInstance& instance, std::string_view progress);

// Stops the search when its time is over. The result is whether it has stopped, for any reason.
bool SLGSearchTimedOut(SLGInstance& instance);

// Whether the best match is so good that the running stage need not go on.
bool SLGIsSearchComplete(SLGInstance& instance);

namespace matching {

struct PositionScoring;

// What a country adds to a search, in the order in which a search comes to it. Most countries add
// nothing. The rules have no state of their own; rules/countries has them.
class CountryRules {
 public:
  // A step, a candidate or a partial match has been scored.
  [[nodiscard]] virtual KXStatus CheckScoredPosition(SLGInstance&, LL2Data& /*record*/, SLGMatch&,
                                                     const SLGElementStateTable&,
                                                     const PositionScoring&) const {
    return 0;
  }

  // A scan has passed over an address that DontScorePoorLeaf names. The path leads up from it.
  virtual void NotePoorLeaf(SLGInstance&, std::span<const LL2MatchItem> /*path*/) const {}

  // The record is about to become that of the match, whose flag words are to say what was typed.
  virtual void CheckMatch(const SLGInstance&, const LL2Data& /*record*/, SLGMatch&) const {}

  // After the stages: the levels at which partial matches are tried, a bit for each object type.
  virtual uint32_t PartialLevels(const SLGInstance&, uint32_t usual) const { return usual; }

  // A partial match has got its postcode. `level` is the object type that it ends with.
  [[nodiscard]] virtual KXStatus CompletePartial(SLGInstance&, LL2Data& /*record*/,
                                                 uint32_t /*position*/, uint16_t /*level*/) const {
    return 0;
  }

  // The matches are chosen, and no left-over input has been put into them yet.
  [[nodiscard]] virtual KXStatus PostProcess(SLGInstance&) const { return 0; }

  // The retention rules have put left-over input into the match.
  virtual void NoteRetainedText(SLGMatch&) const {}

  // The last look at the matches of an interactive search.
  virtual void LowerConfidence(SLGInstance&) const {}

 protected:
  ~CountryRules() = default;
};

const CountryRules& RulesOfCountry(DataSetKind kind);

}  // namespace matching
// --- Australia (rules/australia). These are called for the kind AUS only.

// The end of the scoring of every position. It may change the match's map, score and states.
void SLGCountryAUSCheckScoredPosition(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                                      SLGElementStateTable& states);
// The rule test [21].
bool SLGCountryAUSPerfectSecondary(const SLGInstance& instance, const SLGScriptContext& scored);
// Takes the place of GenericScoreResult in all stages but the tolerant one.
[[nodiscard]] KXStatus SLGCountryAUSAcceptCandidate(SLGInstance& instance, LL2Data& record,
                                                    const matching::Candidate& candidate);
bool SLGCountryAUSMayStopSearch(const SLGInstance& instance);
// Notes in which respect a step of a certified tolerant stage differs from the input.
void SLGCountryAUSTiebreak(SLGInstance& instance, const SLGScriptContext& step);
// The end of the stepping down from places.
[[nodiscard]] KXStatus SLGTypedownTiebreakCheck(SLGInstance& instance);

namespace matching {

struct DeliveryIdNote {
  bool is_id = false;     // the position is, or has, the identifier of a whole street or locality
  bool is_alone = false;  // and no address stands beside that
};

}  // namespace matching

// Notes a street or locality as a partial match, by its delivery identifier if it has one. The
// record is that of the position, or null for a place that has not been read.
[[nodiscard]] KXStatus SLGPartialNoteCandidate(SLGInstance& instance, const LL2Data* record,
                                               uint32_t position,
                                               matching::DeliveryIdNote* note = nullptr);
