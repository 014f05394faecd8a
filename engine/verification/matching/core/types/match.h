// An address as the engine has judged it: a candidate while it is scored, then the best match or
// one of its alternatives. Matches are values; an assignment reuses the memory of its target.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/matching/core/types/match_map.h"
#include "engine/verification/matching/core/types/objects.h"

namespace matching {

// Confidence levels. Rules of the data set may cap a match at a level between them.
inline constexpr uint16_t kHighConfidence = 9;
inline constexpr uint16_t kAverageConfidence = 5;
inline constexpr uint16_t kLowConfidence = 0;

// The points that the elements of one object type have earned.
struct ClassScore {
  std::array<uint16_t, kScoredLevels* kScoredTags> cells = {};
  uint16_t total = 0;

  uint16_t& Cell(uint16_t level, uint16_t tag) { return cells[level * kScoredTags + tag]; }
  uint16_t Cell(uint16_t level, uint16_t tag) const { return cells[level * kScoredTags + tag]; }
};

// Points and counts stop at 0.
inline void TakePoints(uint16_t& points, int taken) {
  points = static_cast<uint16_t>(points > taken ? points - taken : 0);
}

// All that two matches are compared by.
struct Figures {
  uint32_t objects = 0;  // a bit for each object type of the record
  uint16_t score = 0;
  uint16_t name_score = 0;
  uint16_t confidence = kLowConfidence;

  // Lower is better.
  uint16_t deficit = 0;          // for input left over, by the flags that it raised
  uint16_t premise_deficit = 0;  // taken off the score for premises that were not typed
  uint16_t mismatches = 0;       // elements of the record not matched, or matched out of order
  uint16_t aliases = 0;          // elements matched by another than their official name
  uint16_t item_distance = 0;    // characters typed between the sub-items of one element
  uint16_t order_overrides = 0;  // elements out of order that the settings excuse

  // Higher is better. Coverage counts units.
  uint16_t input_coverage = 0, data_coverage = 0, street_coverage = 0;
  uint16_t exact_mappings = 0;
  uint16_t end_points = 0;  // ends of a range that were typed

  ClassScore street = {}, premise = {}, postcode = {}, place = {}, box = {}, organisation = {};
  bool street_and_premise_added = false;  // their totals are part of the score
  bool is_box = false;                    // POBoxMatch held

  // Britain: the premise that matched through an equivalence, and whether it was typed as it
  // stands.
  DDFElementCode premise_text_element = {};
  bool premise_text_equal = false;
  // France: the commune matched by another name, or by "Le Bourg".
  bool commune_alias = false, bourg = false;

  // Null for the object types whose points go only into the score.
  ClassScore* ClassOf(uint16_t object);
  const ClassScore* ClassOf(uint16_t object) const {
    return const_cast<Figures*>(this)->ClassOf(object);
  }
};

// What a match holds besides its lists.
struct MatchValues {
  Figures figures;

  // The flag words, with the names of engine/verification/client/protocol.
  uint32_t match_flags = 0;
  uint32_t element_flags = 0;
  uint32_t detail_flags = 0;
  uint32_t check_flags = 0;
  uint32_t result_flags = 0;

  uint32_t position = 0;  // of the candidate in the address tree
  // The average score of the input's units, and the sum and count that it comes from.
  uint16_t word_score = 0;
  uint32_t word_score_sum = 0, word_count = 0;

  struct Australia {
    bool secondary_set = false;      // a flat or unit has matched, with its house and all places
    bool perfect_secondary = false;  // also by its type
    bool inexact_number = false;     // 12 for 12-14
    uint16_t downgrade_level = kHighConfidence;
  } aus;
  struct UnitedStates {
    bool premise_matched = false, unit_matched = false, organisation_matched = false;
    bool premise_range = false, highrise_default = false;
    bool not_deliverable = false;  // its +4 code ends in "ND"
  } usa;
  struct France {
    bool ambiguous = false;        // another address is as good
    bool exempt_postcode = false;  // the data has no streets for it
    bool needs_no_street = false;  // for that reason, or as a box or a CEDEX
    // What the three rules of reliability have said.
    bool reliable = false, reliable_town_checked = false, reliable_special = false;
    std::optional<uint16_t> street_token, hamlet_token;  // where those were typed
  } frx;
};

}  // namespace matching

// France: input that the match has not taken, and that is kept with it.
struct SLGRetainedItem {
  std::string text;
  bool as_text = false;  // it is no element, and is sent as unused input
  DDFElementCode element;
  uint16_t token = 0;
  uint16_t flags = 0;  // UnusedFlags
  uint16_t line = 0;   // of the address, for a text; 0: unknown
};

struct SLGMatch : matching::MatchValues {
  LL2Data data;      // without objects: there is no match
  LL2Data key_data;  // what the key finder holds for the address
  std::vector<LL2Data> supplements;
  matching::Map map, name_map, key_map;
  std::vector<protocol::LetterItem> letters;
  std::vector<SLGRetainedItem> retained;

  bool HasRecord() const { return !data.objects.empty(); }
  bool IsPartial() const { return (result_flags & ResultFlags::kPartial) != 0; }
  // One address, with nothing left to choose.
  bool IsWhole() const {
    return (result_flags & (ResultFlags::kPartial | ResultFlags::kAmbiguous)) == 0;
  }
};

// As new, but for the memory that it keeps.
void SLGMatchClear(SLGMatch& match);
