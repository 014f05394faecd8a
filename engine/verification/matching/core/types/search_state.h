// Everything that one search learns and the next must not see. A plain value belongs in
// SearchValues, where it is reset without further ado; a list belongs in SearchState and its Reset.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/reused_list.h"
#include "engine/indexes/search_work.h"
#include "engine/settings/lists.h"
#include "engine/verification/matching/core/types/australia.h"
#include "engine/verification/matching/core/types/match.h"
#include "engine/verification/matching/core/types/step.h"
#include "engine/verification/matching/core/types/suppression.h"
#include "engine/verification/matching/core/types/token.h"
#include "engine/verification/matching/core/types/typed_name.h"

namespace matching {

// Who is finding positions at the moment.
enum class Phase : uint16_t {
  kNone = 0,
  kPlaces = 1,
  kLocalitiesNotNeeded = 2,
  kBorderingPlaces = 3,
  kDictionary = 4,
  kTypedownStep = 5,
  kTypedown = 6,
  kZip = 7,
};

// What the running stage leaves out of account. Only the Australian stages have any of this.
struct StageFilter {
  enum class Names : uint16_t { kAll = 0, kAliases = 1, kOfficial = 2 };

  std::span<const DDFElementCode> excluded = {};  // elements that are neither looked for nor scored
  Names names = Names::kAll;                      // which names of an element count
  uint32_t names_objects = 0;                     // a bit for each object type of which that holds
};

// Result of whatever finds that the search is to end. It is no error and is not reported.
inline constexpr KXStatus kStopSearch = -1;

// The best that a step has scored so far. Candidates are compared with it too, though it is no
// address.
struct InterimBest {
  Figures figures;
  // While stepping down from places: the best score of a step that did not beat the interim best.
  bool keeps_step_score = false;
  uint32_t step_score = 0;
};

// Positions that may serve as partial matches, by their level; descending, each once.
struct PartialPositions {
  std::vector<uint32_t> premises, streets, places;
};

// France: a place on which several tokens agree. It stands for those tokens in the dictionary
// stage.
struct AgreedPlace {
  PositionRange range;
  uint32_t tokens = 0;   // a bit for each
  bool matched = false;  // the dictionary has found something in it
};

// United States: the +4 code of the first house that was scored in a street and ZIP code.
struct NotedPlusFour {
  uint32_t zip = 0, street = 0;  // their positions
  std::string code;
};

// A unit that is all of the input, of which only the number was typed: "2/16 High Street".
struct FittingUnit {
  uint32_t position = 0, house = 0;
  uint16_t level = 0;
  bool has_namesake = false;  // Suite 2 and Shop 2 both fit
};

// A house that is all of the input.
struct FittingHouse {
  uint32_t position = 0, road = 0;  // see PositionOfHouse and PositionOfRoad
  size_t parts = 0;  // of the input: "Rose Garden House" is one name, or Rose in Garden House
};

struct SearchValues {
  uint32_t start_tick = 0;
  indexes::SearchWork work;
  bool stopped = false;    // by the client or by a limit
  bool timed_out = false;  // by the limit of time or of work

  uint16_t stage = 0;  // index into Tables::stages
  Phase phase = Phase::kNone;
  StageFilter stage_filter;
  uint16_t threshold_set = 0;  // index into DDFVelmoraSettings::thresholdSets

  // Of the running stage: the steps scored, and those below which addresses were looked for.
  uint32_t steps_scored = 0, results_scored = 0;
  uint32_t candidates = 0;  // of the whole search
  size_t first_pending_step = 0;

  bool has_postcode = false;  // some token is one
  bool has_cedex = false;
  bool key_found = false;                // a key token has led to an address
  bool premise_stack_has_digit = false;  // when it was last built
  uint32_t scan_root = 0;                // the step below which a scan is running

  bool street_exact = false;       // StreetExact held for a step
  bool may_stop = false;           // the stage's StopAt held for the best match
  bool consider_partials = false;  // although there is a best match
  bool best_is_ambiguous = false;  // the best match came from a step that is ambiguous
  uint32_t best_position = 0;
  uint32_t fitting_town = 0;    // of the last house that is all of the input; see NoteFittingHouse
  bool fits_elsewhere = false;  // another town has such a house too
  std::array<FittingHouse, 2> fitting_houses = {};  // in two roads, if there are such
  FittingUnit fitting_unit;
  InterimBest interim;

  // For the head of the reply.
  uint16_t result_status = 0;
  bool most_matches_reached = false, flattened = false;

  AustralianValues aus;
  struct UnitedStates {
    bool highrise_default_seen = false;
  } usa;
};

struct SearchState : SearchValues {
  datafiles::ReusedList<Step> steps;
  PositionSet step_positions;  // of the steps, as far as `steps_noted` (see SLGDuplicateStep)
  size_t steps_noted = 0;
  // Texts of StreetTypeCheck with their steps' numbers, sorted without regard to case.
  std::vector<std::string> permutations;

  datafiles::ReusedList<SLGPremiseStackEntry> premise_stack;
  // A candidate reached through its postcode earns no points for that, unless TypedownScoreGeneric
  // is on. So it may be tried again when it is reached in another way.
  SLGDrillList drilled, drilled_by_postcode;
  PartialPositions partials;
  AustralianLists aus_lists;
  std::vector<uint32_t> equivalent_streets;  // partial matches as good as the best
  std::vector<AgreedPlace> agreed_places;
  // United States: flats that were not typed in a building that was; descending, each once.
  std::vector<uint32_t> highrise_positions;
  std::vector<NotedPlusFour> plus_fours;
  settings::ElementList unmapped_elements;  // of the best match, typed as something else
  settings::ElementList set_aside;          // elements that some token is known to be

  SLGMatch best;
  std::vector<SLGMatch> alternatives;  // as good as the best
  std::vector<SLGMatch> set_bests;     // with several additional sets, the best of each
  SuppressionState suppression;
  NameState name;

  // The best match comes first.
  template <typename Visit>
  void ForEachMatch(Visit visit) {
    visit(best);
    for (SLGMatch& match : alternatives) visit(match);
  }
  // As new, but for the memory that it keeps.
  void Reset();
};

}  // namespace matching
