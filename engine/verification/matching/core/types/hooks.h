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

namespace matching {

struct Candidate;
class Contest;
struct FlagRule;
struct PlaceSearchRow;
struct Figures;
struct PositionScoring;
struct ScoredCandidate;

}  // namespace matching

// Tells the client what the search is doing, and stops the search when the client has sent anything
// or has gone. Nothing is sent once the search has stopped.
void SLGCheckTermination(SLGInstance& instance, std::string_view progress);

// Stops the search when its time is over. The result is whether it has stopped, for any reason.
bool SLGSearchTimedOut(SLGInstance& instance);

// Whether the best match is so good that the running stage need not go on.
bool SLGIsSearchComplete(SLGInstance& instance);

// The rule test [21]: whether an Australian unit has matched by its number and by its type.
bool SLGCountryAUSPerfectSecondary(const SLGInstance& instance, const SLGScriptContext& scored);

// Scores a candidate, and makes it the best match if it is better. One that is not accepted is no
// error. The record is the caller's scratch: it may be changed.
[[nodiscard]] KXStatus GenericScoreResult(SLGInstance& instance, LL2Data& record,
                                          const matching::Candidate& candidate);

namespace matching {

// What is usual where a country has no rule.
std::span<const PlaceSearchRow> NoPlaceSearches();
std::span<const FlagRule> NoFlagRules();
KXStatus NoteAsPartial(SLGInstance& instance, uint32_t position);

// What a country adds to a search, in the order in which a search comes to it. Most countries add
// nothing. The others have their tables in rules/countries.
struct CountryRules {
  static constexpr auto kNothing = [](auto...) {};
  static constexpr auto kNoError = [](auto...) -> KXStatus { return 0; };
  static constexpr auto kNo = [](auto...) { return false; };
  static constexpr auto kNoAnswer = [](auto...) -> std::optional<bool> { return std::nullopt; };

  // The tokens are ready, and nothing has been looked for yet.
  void (*CheckInput)(SLGInstance&) = kNothing;
  // Leaves of a token's term what the dictionary may know: "High St" of "No 5 A High St".
  void (*CleanTerm)(const SLGInstance&, std::string& term) = kNothing;
  // How the places of the input are looked up before the stages (core/stages/place_search.h).
  std::span<const PlaceSearchRow> (*PlaceSearches)() = NoPlaceSearches;

  // The country's own sequence of stages; null when those of the settings are to run.
  KXStatus (*RunOwnStages)(SLGInstance&) = nullptr;
  // The answer of SLGIsSearchComplete; none for the usual one.
  std::optional<bool> (*IsSearchComplete)(SLGInstance&) = kNoAnswer;
  // The search for places has chosen this one.
  KXStatus (*NotePlace)(SLGInstance&, uint32_t position) = NoteAsPartial;
  // The position is about to become a step, unless *skip is set.
  KXStatus (*NoteStep)(SLGInstance&, const LL2Data&, uint32_t position, bool* skip) = kNoError;
  // The points of the elements are about to be added up to the total.
  void (*AdjustPoints)(Figures&, int& total) = kNothing;
  // A step, a candidate or a partial match has been scored.
  KXStatus (*CheckScoredPosition)(SLGInstance&, LL2Data&, SLGMatch&, SLGElementStateTable&,
                                  const PositionScoring&) = kNoError;
  // Whether a step is the best so far; none where that goes by the score.
  std::optional<bool> (*BeatsInterimBest)(const SLGInstance&, const Figures& step) = kNoAnswer;
  // StreetFail has spared a step, and StreetExact is still to be asked.
  void (*CheckStreet)(SLGInstance&, const SLGScriptContext& step) = kNothing;
  KXStatus (*ScoreCandidate)(SLGInstance&, LL2Data&, const Candidate&) = GenericScoreResult;
  // Whether the box of a candidate may be of another kind than the one typed. The match says so.
  bool (*DoubtsBox)(const SLGInstance&, ScoredCandidate&) = kNo;

  // Which of two addresses is the better one, where their scores alone are not to say.
  void (*Choose)(Contest&) = kNothing;
  // Whether Choose might prefer a candidate that its figures alone would not bring so far.
  bool (*MayPrefer)(Contest&) = kNo;

  // The stage TD has tried all its tokens.
  KXStatus (*EndStepping)(SLGInstance&) = kNoError;
  // A scan has passed over an address that DontScorePoorLeaf names. The path leads up from it.
  void (*NotePoorLeaf)(SLGInstance&, std::span<const LL2MatchItem> path) = kNothing;

  // What the match's element flags say.
  std::span<const FlagRule> (*ElementFlagRules)() = NoFlagRules;
  // The record is about to become that of the match, whose flag words are to say what was typed.
  void (*CheckMatch)(const SLGInstance&, const LL2Data&, SLGMatch&) = kNothing;
  // An element has left the match, or one sub-item: takes back what CheckMatch has said of it.
  void (*ForgetElement)(SLGMatch&, const DDFElementCode&) = kNothing;
  // The match has been stored as the best. The states are those of its scoring.
  void (*NoteStoredMatch)(SLGInstance&, SLGMatch&, const SLGElementStateTable&) = kNothing;

  // After the stages: the levels at which partial matches are tried, a bit for each object type.
  uint32_t (*PartialLevels)(const SLGInstance&, uint32_t usual) =
      [](const SLGInstance&, uint32_t usual) { return usual; };
  // A partial match has got its postcode. `level` is the object type that it ends with.
  KXStatus (*CompletePartial)(SLGInstance&, LL2Data&, uint32_t position, uint16_t level) = kNoError;
  // The matches are chosen, and no left-over input has been put into them yet.
  KXStatus (*PostProcess)(SLGInstance&) = kNoError;
  // The retention rules have put left-over input into the match.
  void (*NoteRetainedText)(SLGMatch&) = kNothing;
  // The last look at the matches of an interactive search.
  void (*LowerConfidence)(SLGInstance&) = kNothing;
  // The addresses of a flat list. The flags say from which level they come.
  void (*MergeFlatMatches)(std::vector<SLGMatch>&, uint32_t& match_flags) = kNothing;
  // For the reply. False where the unused input is listed in the usual way.
  bool (*ListUnusedInput)(const SLGInstance&, const SLGMatch&,
                          std::vector<protocol::UnusedItem>&) = kNo;
};

const CountryRules& RulesOfCountry(DataSetKind kind);

}  // namespace matching
