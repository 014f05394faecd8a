// The noted premises are tried first, then the streets, then the places; a level whose match is
// final ends that. "99 High Street, Anytown" has no premise to offer, so High Street becomes the
// match and 99 is unused input. A partial that passes its level's rule takes the place of any whole
// match: those come here only when they were too poor to stop at.
#include "engine/verification/matching/rules/partials/partials.h"

#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/driver/other_names.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/partials/postcode_completion.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/as_typed.h"
#include "engine/verification/matching/scoring/choice/decision.h"
#include "engine/verification/matching/scoring/position/assignment.h"
#include "engine/verification/matching/scoring/position/element_match.h"
#include "engine/verification/matching/scoring/position/element_order.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "engine/verification/matching/scoring/position/typed_numbers.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// What differs between the levels. The pointers to members choose the list of positions and the
// settings, so that PartialTrial needs no code of its own for each level.
struct PartialLevel {
  const char* name;
  uint16_t object;
  uint32_t flag;
  SearchType type;
  MaskKind mask;
  std::vector<uint32_t> PartialPositions::*positions;
  // An empty rule switches the level off; see SLGConsiderPartialLevel.
  SLGRuleScript DDFVelmoraSettings::*stop_at;
  settings::ConsiderAll DDFVelmoraSettings::*consider_all;
};
constexpr PartialLevel kPremiseLevel = {"Premise",
                                        datafiles::kPremise,
                                        MatchFlags::kPremisePartial,
                                        SearchType::kPremisePartial,
                                        MaskKind::kPremisePartial,
                                        &PartialPositions::premises,
                                        &DDFVelmoraSettings::PartStopAtPremise,
                                        &DDFVelmoraSettings::ConsiderAllPremisePart};
constexpr PartialLevel kStreetLevel = {"Street",
                                       datafiles::kStreet,
                                       MatchFlags::kStreetPartial,
                                       SearchType::kStreetPartial,
                                       MaskKind::kStreetPartial,
                                       &PartialPositions::streets,
                                       &DDFVelmoraSettings::PartStopAtStreet,
                                       &DDFVelmoraSettings::ConsiderAllStreetPart};
constexpr PartialLevel kPlaceLevel = {"Place",
                                      datafiles::kPlace,
                                      MatchFlags::kPlacePartial,
                                      SearchType::kPlacePartial,
                                      MaskKind::kPlacePartial,
                                      &PartialPositions::places,
                                      &DDFVelmoraSettings::PartStopAtPlace,
                                      &DDFVelmoraSettings::ConsiderAllPlacePart};

// The position of the house, or 0.
uint32_t HouseOf(const LL2Data& record) {
  const LL2Object* premises = record.FindObject(datafiles::kPremise);
  if (premises == nullptr) return 0;
  const auto house = std::ranges::find(premises->levels, 0, &LL2Level::number);
  return house != premises->levels.end() ? house->dwPos : 0;
}

// The trial of all positions of one level.
class PartialTrial {
 public:
  // With `keep_earlier` a partial must beat the stored match, and does not simply take its place.
  PartialTrial(SLGInstance& instance, const PartialLevel& level, bool keep_earlier)
      : instance_(instance),
        search_(instance.search),
        level_(level),
        keep_earlier_(keep_earlier),
        match_(instance.scratch.candidate_match),
        states_(instance.scratch.candidate_states) {}

  [[nodiscard]] KXStatus Run();
  // Whether lower levels need not be tried.
  bool IsFinal() const { return is_final_; }

 private:
  [[nodiscard]] KXStatus Score(uint32_t position, bool* passes);
  [[nodiscard]] KXStatus Compare(bool is_last);
  [[nodiscard]] KXStatus Store(bool is_last);
  void NoteEquivalent();
  bool EndsLowerLevels(bool is_last);
  bool NamesItsLevel() const;
  bool IsStartOfVillage() const;
  bool IsNamedBuilding();
  bool IsMereTown();
  bool IsOnlyStreetOfPlace() const;
  bool IsDoubtful();
  bool Holds(const char* start, const char* end, const SLGRuleScript& rule);
  bool Refuse(const char* reason) const;
  bool IsDataOnly() const { return instance_.request.search_mode == SearchMode::kDataOnly; }
  const CountryTraits& Country() const { return instance_.options.Country(); }

  SLGInstance& instance_;
  SearchState& search_;
  const PartialLevel& level_;
  // If false, the first position that passes clears the stored match and its alternatives.
  const bool keep_earlier_;
  // The match and the states are shared scratch space and are filled anew for each position;
  // whatever is to last must be copied in Store.
  SLGMatch& match_;
  SLGElementStateTable& states_;
  LL2Data record_;
  PositionScoring scoring_;
  bool has_passed_ = false;  // some position has passed the level's rule
  // Tells SLGConsiderPartials that lower levels can be left out, while is_over_ ends the loop over
  // the positions of this level.
  bool is_final_ = false;
  bool is_over_ = false;
  bool best_is_alone_ = false;  // it was stored in this trial and has no equivalent
};

KXStatus PartialTrial::Run() {
  const std::vector<uint32_t>& positions = search_.partials.*level_.positions;
  for (size_t i = 0; i < positions.size() && !is_over_; ++i) {
    bool passes = false;
    RETURN_IF_ERROR(Score(positions[i], &passes));
    // A position that does not pass is not compared, so if the last one fails, no partial of this
    // trial was judged as the last.
    if (passes) RETURN_IF_ERROR(Compare(i + 1 == positions.size()));
  }
  // It is taken from all that lies below, which is too dear to do for each position.
  if (!Country().gathers_postcodes || instance_.options.verification || !best_is_alone_) return 0;
  // Reached when the best comes from this trial and has no equivalent. Countries that do not
  // gather postcodes have theirs filled in Store, for each partial that is stored.
  return SLGTextFillPartial(instance_, search_.best.data, search_.best.position, level_.object);
}

// Returns false in all cases, so that a caller can trace the reason and refuse in one expression.
bool PartialTrial::Refuse(const char* reason) const {
  instance_.trace.Tell("\nAddress not acceptable -%s\n", reason);
  return false;
}

bool PartialTrial::Holds(const char* start, const char* end, const SLGRuleScript& rule) {
  // The name serves the trace, and is built just when detail is wanted.
  const std::string name =
      instance_.trace.Detail() ? std::string(start) + level_.name + end : std::string();
  // The rule works on a confidence of its own; what it leaves there is dropped, and Compare
  // decides the confidence of the partial.
  uint16_t confidence = kHighConfidence;
  return RuleHolds(instance_, name, rule,
                   {.states = states_,
                    .record = record_,
                    .map = match_.map,
                    .match = &match_,
                    .confidence = &confidence});
}

bool PartialTrial::NamesItsLevel() const {
  return SLGWalkElements(record_, [&](const DDFElementCode& element, std::string_view text) {
    return element.object == level_.object && !text.empty();
  });
}

// "Churchfield" is no Church Street: of the typed word, the street has only the beginning.
bool PartialTrial::IsStartOfVillage() const {
  constexpr size_t kLeastRest = 2;  // one letter may be a slip
  const auto starts_longer_word = [&](const SLGMapEntry& street) {
    const std::string_view text = instance_.request.tokens[street.token].text;
    // `last` is the index of the last matched letter. In "Churchfield" Church ends at 5, so the
    // rest begins at 6 and the letters run to 11; 11 is at least 6 + 2, so the street is refused.
    // "Churchs" ends at 7 and passes as a slip.
    const size_t end = street.characters.last + size_t{1};
    return street.element.object == datafiles::kStreet &&
           kernel::SkipWhile(text, end, kernel::IsAnyLetter) >= end + kLeastRest &&
           std::ranges::none_of(match_.map, [&](const SLGMapEntry& next) {
             return next.token == street.token && next.characters.first == end;
           });
  };
  // A C11 entry in the map switches the test off.
  return level_.object == datafiles::kStreet && !SLGMapHasElement(match_.map, "C11"_element) &&
         std::ranges::any_of(match_.map, starts_longer_word);
}

// The town may have further buildings of that name.
bool PartialTrial::IsNamedBuilding() {
  if (level_.object != datafiles::kPremise || !IsNamedInFull(instance_, record_, match_.map))
    return false;
  // The building is accepted, but the flag is one of the doubts in Compare and holds the
  // confidence at average.
  match_.match_flags |= MatchFlags::kPreferredFailed;
  return true;
}

// An operator can use a French hamlet, but is to see that its house is missing.
bool PartialTrial::IsMereTown() {
  if (level_.object != datafiles::kPlace || !instance_.options.verification) return false;
  // The flag is set before the answer is known, so that a hamlet which is let through cannot
  // become a sure match.
  match_.match_flags |= MatchFlags::kPreferredFailed;
  return !SLGMapHasElement(match_.map, "L42"_element);
}

// Nobody types the road within a retail park, and a place alone is of no use to an operator.
bool PartialTrial::IsOnlyStreetOfPlace() const {
  if (level_.object != datafiles::kStreet || !instance_.options.verification) return false;
  const datafiles::JoinedTree& tree = instance_.data.tree->Tree();
  const uint32_t street = SLGGetLevelPosition(record_, datafiles::kStreet, 0);
  // The tree is asked for the parent of the street, for the first child of that place and for the
  // next child. The street qualifies if it is the first child and no sibling follows it. A call
  // that finds something returns 0.
  uint32_t place = 0, child = 0;
  if (street == 0 || tree.Parent(street, &place) != 0 || tree.FirstChild(place, &child) != 0 ||
      child != street || tree.NextSibling(child, &child) == 0)
    return false;
  // Being alone is not enough: the input must also name exactly this parent place, not another
  // place of the record.
  return std::ranges::any_of(match_.map, [&](const SLGMapEntry& entry) {
    const DDFElementCode& code = entry.element;
    return code.object == datafiles::kPlace && IsExactMapping(instance_, entry) &&
           SLGGetLevelPosition(record_, code.object, code.level) == place;
  });
}

// What makes an address doubtful does the same to a part of one: Elm Street is not Elmhurst Street.
bool PartialTrial::IsDoubtful() {
  const DDFVelmoraSettings& rules = instance_.Settings();
  const auto holds = [&](const char* name, const SLGRuleScript& rule) {
    // A rule that is not set raises no doubt.
    return !rule.empty() && Holds(name, "", rule);
  };
  return holds("Close ", rules.FlagClose) || holds("TestFail ", rules.TestFail);
}

KXStatus PartialTrial::Score(uint32_t position, bool* passes) {
  instance_.trace.Tell("%s partial: %u\n", level_.name, position);
  RETURN_IF_ERROR(instance_.data.tree->GetDataAt(position, &record_));
  if (level_.object == datafiles::kPlace) {
    // What lies below the place is dropped before scoring, so that a place cannot gain from a
    // street or premise in its record.
    SLGRecordRemoveObjects(record_,
                           ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox));
  }
  // Any of its units stands for the building.
  if (level_.object == datafiles::kPremise && Country().units_are_houses)
    LL2RemoveElement(record_, "P12"_element);
  // The record may be scored twice, so each run begins with a cleared match. The lambda sees
  // `position` by reference, and the second run therefore uses the position of the house.
  const auto score_record = [&] {
    SLGMatchClear(match_);
    scoring_ = {.position = position, .type = level_.type};
    return SLGScorePosition(instance_, record_, match_, states_, scoring_);
  };
  RETURN_IF_ERROR(score_record());
  // "60 Broadway Ste 2" is at least number 60, where the data have a Fl 2.
  const uint32_t house = level_.object == datafiles::kPremise ? HouseOf(record_) : 0;
  // If the typed unit belongs to another one than the record's, everything below the house is cut
  // off and the house is scored in its place. From here on `position` names the house, and the
  // match stores that.
  if (house != 0 && house != position && GivesUnitToOther(instance_, record_, match_.map)) {
    position = house;
    SLGScorePruneItemsAfter(record_, position);
    RETURN_IF_ERROR(score_record());
  }
  // A score of 0 is no error: the position just does not pass, as `passes` is still false.
  if (match_.figures.score == 0) return 0;
  match_.position = position;
  // The flags are set before the rules are evaluated, since these are given the match.
  match_.match_flags |= level_.flag;
  match_.result_flags |= ResultFlags::kPartial;

  if (scoring_.dropped_ranges != 0 && IsDataOnly()) {
    // In this mode one unresolved range ends the whole trial, not just this position.
    is_over_ = true;
    *passes = Refuse(" unresolved reference range item");
  } else if (scoring_.dropped_ranges != 0 && !NamesItsLevel()) {
    if (instance_.trace.Detail())
      Refuse(kernel::Format(" %s level item not matched", level_.name).c_str());
  } else {
    // The order of the tests matters, as two of them mark the match. IsMereTown flags even a
    // hamlet that it lets pass. IsNamedBuilding is asked when the PartStopAt rule does not hold,
    // and flags the building that it accepts. IsOnlyStreetOfPlace is the last chance for a street
    // that failed the rule.
    SLGSortMap(match_.map);
    *passes = !IsMereTown() && !IsOtherHouse(instance_, record_, match_.map) &&
              !GivesUnitToOther(instance_, record_, match_.map) && !IsStartOfVillage() &&
              (Holds("PartStopAt", "", instance_.Settings().*level_.stop_at) || IsNamedBuilding() ||
               IsOnlyStreetOfPlace());
  }
  return 0;
}

KXStatus PartialTrial::Compare(bool is_last) {
  // The exchange makes this happen once, for the first position that passes. It has to come before
  // `best` is compared, so that a partial competes with the partials of this trial and not with
  // the match found earlier.
  if (!std::exchange(has_passed_, true) && !keep_earlier_) {
    SLGMatchClear(search_.best);
    search_.alternatives.clear();
    search_.may_stop = search_.best_is_ambiguous = false;
  }
  Figures& own = match_.figures;
  const Figures& best = search_.best.figures;
  const OutOfOrder order =
      SLGMapCountOutOfOrder(instance_, match_.map, match_.match_flags, level_.mask);
  // Words out of order count as mismatches, and are added before the comparisons that rest on that
  // number.
  own.mismatches += order.charged;
  own.order_overrides = order.overrides;
  const bool is_tied = own.score == best.score;
  // Without keep_earlier a lower score may still compete: 80 with 1 mismatch goes on against 90
  // with 2. With it, an equal score is enough where villages are addresses, and otherwise the
  // score must be higher.
  const bool competes = own.score > best.score || (is_tied && Country().villages_are_addresses) ||
                        (!keep_earlier_ && own.mismatches <= best.mismatches);
  if (!competes) return 0;

  // Worked out after the early return, so just for partials that still have a chance.
  own.deficit = SLGScoreUnmatchedInput(instance_, record_, match_, level_.mask);
  // Adds to the deficit, and so must follow the line that sets it.
  if (scoring_.unmatched_number) ChargeUnmatchedNumber(instance_, match_, level_.mask);
  if (IsDoubtful()) match_.match_flags |= MatchFlags::kFlaggedClose;
  constexpr uint32_t kDoubts = MatchFlags::kPreferredFailed | MatchFlags::kFlaggedClose;
  // One unused part of the input, one charge for order or one doubt is enough to make the
  // confidence average.
  const bool is_sure =
      own.deficit == 0 && order.charged == 0 && (match_.match_flags & kDoubts) == 0;
  own.confidence = is_sure ? kHighConfidence : kAverageConfidence;
  const Contender candidate(match_, record_), stored(search_.best);
  const int direction = SLGBestTieBreak(candidate, stored, 0);
  // Any one of these makes the candidate better: a higher score, fewer mismatches, a closer fit or
  // a won tie-break. This just admits it to the decision below.
  const bool is_better = own.score > best.score || HasFewerMismatches(instance_, own, best) ||
                         FitsMoreClosely(instance_, own, best) || direction > 0;
  if (!is_better) {
    // Not better and not equivalent gives -1, and the candidate is dropped. Among equals the
    // country decides: 0 notes an equivalent, below 0 keeps the stored match, and above 0 lets the
    // candidate go on to the decision.
    const int by_country =
        IsEquivalent(own, best) ? ChooseBetweenEquals(instance_, candidate, stored) : -1;
    if (by_country == 0) NoteEquivalent();
    if (by_country <= 0) return 0;
  }

  // An empty best, as after the clearing above, is beaten without a comparison.
  const bool wins = !search_.best.HasRecord() ||
                    SLGBestDecideBetter(instance_, candidate, stored,
                                        {.exact_secondary = false, .tie_direction = direction});
  return wins ? Store(is_last) : 0;
}

void PartialTrial::NoteEquivalent() {
  AddEquivalent(instance_, match_, record_, search_.best);
  // Keeps Run from filling in a postcode that may not be right for both equals.
  best_is_alone_ = false;
  if (level_.object == datafiles::kStreet) {
    KXAllocating what("SLG: Failed to resize partial match array");
    // Kept by position, since the match itself is reused for the next one.
    search_.equivalent_streets.push_back(match_.position);
  }
  if (!IsDataOnly()) return;
  // Follows AddEquivalent, which hands the best's confidence to the candidate before it is lowered
  // here.
  search_.best.figures.confidence = kAverageConfidence;
  instance_.trace.Tell("\nBest match NOT acceptable - equivalent quality matches available\n");
  // An earlier Store may have set this; with equals about, the lower levels are to be tried after
  // all.
  is_final_ = false;
}

bool PartialTrial::EndsLowerLevels(bool is_last) {
  if (IsDataOnly()) {
    // A typed letter that found no place in the number keeps the lower levels open, as does unused
    // input together with a premise out of order.
    if (!match_.letters.empty()) return Refuse("supplied premise no. suffix unmatched");
    const bool lacks_item =
        match_.figures.deficit > 0 && (match_.match_flags & MatchFlags::kPremiseOutOfOrder) != 0;
    return !lacks_item || Refuse(" item associated with no. missing from input");
  }
  const settings::ConsiderAll& consider = instance_.Settings().*level_.consider_all;
  // The last position ends the lower levels whatever the rule says, and so does the mode kNever.
  if (is_last || consider.mode == settings::ConsiderAll::kNever) return true;
  // With kWhenRuleHolds the search goes on as long as the rule holds; any other mode left here
  // keeps it going without asking.
  return consider.mode == settings::ConsiderAll::kWhenRuleHolds &&
         !Holds("ConsiderAll", "Part", consider.rule);
}

KXStatus PartialTrial::Store(bool is_last) {
  const DDFVelmoraSettings& rules = instance_.Settings();
  search_.best_position = match_.position;
  // Decided anew for each partial that is stored, so the last one stored counts. The rule in it
  // reads the match and the record of the candidate, which are still in place here.
  is_final_ = EndsLowerLevels(is_last);
  instance_.trace.Tell("\n[Partial address stored as best match to date]\n");
  if (rules.StoreBestPartialMatchBlock) instance_.scratch.best_states = states_;

  match_.match_flags |= SLGCheckElementRules(instance_, record_, match_.map);
  if (!instance_.options.verification && !Country().gathers_postcodes) {
    // Changes the record, so it has to come before the copy into the match below.
    RETURN_IF_ERROR(SLGTextFillPartial(instance_, record_, match_.position, level_.object));
  }
  SetCountryFlags(instance_, record_, match_);
  match_.data = record_;
  // The copy is made after the flags and the data are complete; later changes to the scratch match
  // no longer reach the best.
  search_.best = match_;
  RulesOfCountry(instance_.options.kind).NoteStoredMatch(instance_, search_.best, states_);
  // The alternatives were equals of the match just replaced.
  search_.alternatives.clear();
  best_is_alone_ = true;
  // A final place ends its loop unless places are scored along with streets. Premises and streets
  // go through their remaining positions even after a final one, since a better one may follow.
  is_over_ =
      level_.object == datafiles::kPlace && !rules.ScorePartPlacesWithPartStreets && is_final_;
  return 0;
}

KXStatus SLGConsiderPartialLevel(SLGInstance& instance, const PartialLevel& level,
                                 bool keep_earlier, bool* is_final) {
  // Returning here leaves `is_final` untouched, so the verdict of the level above still stands for
  // the caller.
  if ((instance.Settings().*level.stop_at).empty() ||
      (instance.search.partials.*level.positions).empty())
    return 0;
  if (instance.trace.Detail())
    instance.trace.Print("\nConsidering possible %s level partial matches...\n",
                         kernel::Upper(level.name).c_str());
  PartialTrial trial(instance, level, keep_earlier);
  RETURN_IF_ERROR(trial.Run());
  *is_final = trial.IsFinal();
  return 0;
}

}  // namespace
}  // namespace matching

KXStatus SLGConsiderPartials(SLGInstance& instance, uint32_t levels) {
  using namespace matching;
  const Options& options = instance.options;
  const auto wants = [&](uint16_t object) { return (levels & ObjectBit(object)) != 0; };
  bool is_final = false;
  if (wants(datafiles::kPremise)) {
    // Where villages are addresses, a premise partial has to beat the match found so far;
    // elsewhere the first one that passes replaces it.
    RETURN_IF_ERROR(SLGConsiderPartialLevel(instance, kPremiseLevel,
                                            options.Country().villages_are_addresses, &is_final));
    // A final premise does not end the search when the best lies in another street; the streets
    // are then still tried.
    if (is_final && SLGBestIsInOtherStreet(instance) == 0) return 0;
  }
  if (wants(datafiles::kStreet))
    RETURN_IF_ERROR(SLGConsiderPartialLevel(instance, kStreetLevel, false, &is_final));

  // A town alone is of no use to an operator.
  if ((options.verification && !options.Country().has_hamlets) || !wants(datafiles::kPlace) ||
      (is_final && !instance.Settings().ScorePartPlacesWithPartStreets))
    return 0;
  // A final partial from above must be beaten by the place. If there is none, the first place that
  // passes clears what was stored before.
  return SLGConsiderPartialLevel(instance, kPlaceLevel, /*keep_earlier=*/is_final, &is_final);
}
