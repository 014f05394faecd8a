// What an Australian search keeps beyond what every search does. Its rules stand in
// rules/australia, whose australia.h tells how they work together.
#pragma once

#include <string>
#include <vector>

#include "engine/verification/matching/core/types/match.h"
#include "engine/verification/matching/core/types/token.h"

namespace matching {

// Values of `search.stage`. The sequence is fixed; the settings give each stage only its StopAt and
// the options of its engine.
struct AusStage {
  static constexpr uint16_t kExact = 0, kAlias = 1;
  static constexpr uint16_t kBordering = 2, kBorderingAlias = 3;
  static constexpr uint16_t kTolerant = 4;
  static constexpr uint16_t kGroup = 5, kLocality = 6;
  static constexpr uint16_t kEnded = 7;

  // In these, streets that differ only by their type are noted as twins.
  static constexpr bool ChecksStreetTypes(uint16_t stage) {
    return stage == kExact || stage == kTolerant;
  }
};

}  // namespace matching

inline bool SLGCountryAUSIsBorderingStage(uint16_t stage) {
  return stage == matching::AusStage::kBordering || stage == matching::AusStage::kBorderingAlias;
}

// In which single respect the streets of the tolerant stage differ from the input.
struct SLGTiebreakRecord {
  bool full_street_match = false;  // one of them differs in none
  bool street_name_wrong = false, street_type_wrong = false, locality_wrong = false;
  bool wanted = false;  // a match is not enough: the search goes on for its rivals

  // Of the street whose locality is wrong, and the locality that was typed.
  std::string street_name, street_type, street_suffix, postcode, locality;
};

namespace matching {

struct AustralianValues {
  bool no_result = false;            // the rules want the search to end without a match
  bool ambiguous = false;            // a second address of the stage is as legitimate as the first
  bool skip_bordering = false;       // the typed locality has the house
  bool street_type_changed = false;  // it has the house in a street of another type
  bool refuses_unit = false;         // that has the typed number, but on a floor
  uint16_t imperfect_secondaries = 0;
  SLGTiebreakRecord tiebreak;
};

// What earlier stages leave to later ones.
struct AustralianLists {
  struct Visited {
    uint32_t position = 0;
    bool from_ambiguous_step = false;
  };
  struct TokenPlaces {
    uint32_t status = 0;
    std::vector<PlaceGroup> found, chosen;
  };

  std::vector<Visited> exact_candidates;
  std::vector<TokenPlaces> exact_places;  // by token
  std::vector<uint32_t> steps;            // of the stage before, to be scored by their aliases
  std::vector<uint32_t> group_ids, locality_ids;
  SLGMatch delivery_point;  // the best match with a point kind that any stage has stored

  void Clear() {
    exact_candidates.clear();
    steps.clear();
    group_ids.clear();
    locality_ids.clear();
    SLGMatchClear(delivery_point);
  }
};

}  // namespace matching
