// The calls that lead against the order of the engine's layers, from the finders and the scoring to
// the driver and the country rules. They are declared here so that no header has to look downwards.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/tokeniser/data_set_kind.h"
#include "kernel/types.h"

class SLGElementStateTable;
struct DDFElementCode;
struct LL2Data;
struct LL2MatchItem;
struct SLGInstance;
struct SLGMatch;
struct SLGScriptContext;

namespace protocol {
struct UnusedItem;
}

// Tells the client what the search is doing, and stops the search when the client has sent anything
// or has gone. Nothing is sent once the search has stopped.
void SLGCheckTermination(SLGInstance& instance, std::string_view progress);

// Stops the search when its time is over. The result is whether it has stopped, for any reason.
bool SLGSearchTimedOut(SLGInstance& instance);

// Whether the best match is so good that the running stage need not go on.
bool SLGIsSearchComplete(SLGInstance& instance);

// The rule test [21]: whether an Australian unit has matched by its number and by its type.
bool SLGCountryAUSPerfectSecondary(const SLGInstance& instance, const SLGScriptContext& scored);

namespace matching {

struct Candidate;
class Contest;
struct FlagRule;
struct PlaceSearchRow;
struct Figures;
struct PositionScoring;
struct ScoredCandidate;

// What a country adds to a search, in the order in which a search comes to it. Most countries add
// nothing. The rules have no state of their own; rules/countries has them.
class CountryRules {
 public:
  // The tokens are ready, and nothing has been looked for yet.
  virtual void CheckInput(SLGInstance&) const {}

  // Leaves of a token's term what the dictionary may know: "High St" of "No 5 A High St".
  virtual void CleanTerm(const SLGInstance&, std::string& /*term*/) const {}

  // How the places of the input are looked up before the stages (core/stages/place_search.h).
  virtual std::span<const PlaceSearchRow> PlaceSearches() const;

  // Runs the country's own sequence of stages; none when those of the settings are to run.
  [[nodiscard]] virtual std::optional<KXStatus> RunOwnStages(SLGInstance&) const {
    return std::nullopt;
  }
  // The answer of SLGIsSearchComplete; none for the usual one.
  virtual std::optional<bool> IsSearchComplete(SLGInstance&) const { return std::nullopt; }

  // The search for places has chosen this one. As a rule it is noted as a partial match.
  [[nodiscard]] virtual KXStatus NotePlace(SLGInstance& instance, uint32_t position) const;

  // The position is about to become a step, unless *skip is set.
  [[nodiscard]] virtual KXStatus NoteStep(SLGInstance&, const LL2Data& /*record*/,
                                          uint32_t /*position*/, bool* /*skip*/) const {
    return 0;
  }

  // The points of the elements are about to be added up to the total.
  virtual void AdjustPoints(Figures&, int& /*total*/) const {}

  // A step, a candidate or a partial match has been scored.
  [[nodiscard]] virtual KXStatus CheckScoredPosition(SLGInstance&, LL2Data& /*record*/, SLGMatch&,
                                                     SLGElementStateTable&,
                                                     const PositionScoring&) const {
    return 0;
  }

  // Whether a step is the best so far; none where that goes by the score.
  virtual std::optional<bool> BeatsInterimBest(const SLGInstance&, const Figures& /*step*/) const {
    return std::nullopt;
  }

  // StreetFail has spared a step, and StreetExact is still to be asked.
  virtual void CheckStreet(SLGInstance&, const SLGScriptContext& /*step*/) const {}

  // As a rule this is GenericScoreResult.
  [[nodiscard]] virtual KXStatus ScoreCandidate(SLGInstance& instance, LL2Data& record,
                                                const Candidate& candidate) const;

  // Whether the box of a candidate may be of another kind than the one typed. The match says so.
  virtual bool DoubtsBox(const SLGInstance&, ScoredCandidate&) const { return false; }

  // Which of two addresses is the better one, where their scores alone are not to say.
  virtual void Choose(Contest&) const {}
  // Whether Choose might prefer a candidate that its figures alone would not bring so far.
  virtual bool MayPrefer(Contest&) const { return false; }

  // The stage TD has tried all its tokens.
  [[nodiscard]] virtual KXStatus EndStepping(SLGInstance&) const { return 0; }

  // A scan has passed over an address that DontScorePoorLeaf names. The path leads up from it.
  virtual void NotePoorLeaf(SLGInstance&, std::span<const LL2MatchItem> /*path*/) const {}

  // What the match's element flags say.
  virtual std::span<const FlagRule> ElementFlagRules() const;

  // The record is about to become that of the match, whose flag words are to say what was typed.
  virtual void CheckMatch(const SLGInstance&, const LL2Data& /*record*/, SLGMatch&) const {}

  // An element has left the match, or one sub-item: takes back what CheckMatch has said of it.
  virtual void ForgetElement(SLGMatch&, const DDFElementCode&) const {}

  // The match has been stored as the best. The states are those of its scoring.
  virtual void NoteStoredMatch(SLGInstance&, SLGMatch&, const SLGElementStateTable&) const {}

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

  // The addresses of a flat list. The flags say from which level they come.
  virtual void MergeFlatMatches(std::vector<SLGMatch>&, uint32_t& /*match_flags*/) const {}

  // For the reply. False where the unused input is listed in the usual way.
  virtual bool ListUnusedInput(const SLGInstance&, const SLGMatch&,
                               std::vector<protocol::UnusedItem>&) const {
    return false;
  }

 protected:
  ~CountryRules() = default;

  // Asks Choose itself, unless the score speaks for the candidate anyhow.
  bool PrefersUnlessLower(Contest& contest) const;
};

const CountryRules& RulesOfCountry(DataSetKind kind);

}  // namespace matching
