// What the client has asked for when it created the instance, and what follows from that and the
// data set. Nothing here changes afterwards.
#pragma once

#include <string>
#include <vector>

#include "engine/client/protocol/create_message.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/tokeniser/data_set_kind.h"

namespace matching {

struct Options {
  DataSetKind kind = DataSetKind::kUnknown;

  uint16_t search_level = 1;
  uint32_t suppression_tolerance = 0;
  bool Certification = true;
  bool verification = false;  // interactive; otherwise batch
  bool SpecialOrgMatching = false;
  bool RetainPremises = false;
  uint16_t NamesTolerance = 0;
  uint16_t matchingValue = 0;
  bool restricted_set = false;
  protocol::RuleEvaluation RuleEval = protocol::RuleEvaluation::kWhenTracing;
  support::SecondaryInfoLists secondary_info;
  std::string separators, extra_separators;
  settings::ElementOrder default_order, batch_order;
  std::vector<settings::ElementWord> element_words;

  // From the facts of the data set.
  bool ranges_expanded = false;         // ranges are stored as their members
  bool premise_can_be_unknown = false;  // a premise that was not typed costs nothing
  bool premise_words_count = false;     // towards the coverage, although premises can be unknown
  bool marks_place_only = false;        // the data may hold nothing below a place
  bool retains_floor_and_unit = false;  // Singapore with RetainPremises

  // From the kind and the orders.
  bool textual_premises = true;  // left-over text without a digit is looked for below a step
  bool organisation_before_street = false, place_before_street = false;

  template <typename... Kinds>
  bool Is(Kinds... kinds) const {
    return IsOneOf(kind, kinds...);
  }
};

}  // namespace matching
