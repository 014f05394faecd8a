// Message 2802: the client's settings, from which the engine makes its instance for the connection.
// The fields travel in the order in which create_message.cpp lists them.
#pragma once

#include <string>
#include <vector>

#include "engine/settings/records/layout_rules.h"
#include "engine/settings/rule_script.h"
#include "engine/verification/client/protocol/message_codes.h"
#include "engine/verification/client/support/secondary_info.h"
#include "kernel/bytes.h"
#include "kernel/date.h"

namespace protocol {

// How hard the engine tries: V, F and E of the setting SearchLevel.
enum class SearchLevel : uint16_t { kVeryFast = 0, kFull = 1, kExtensive = 2 };

// Whether a rule is evaluated to its end once its result is known.
enum class RuleEvaluation : uint16_t { kWhenTracing = 0, kEager = 1, kLazy = 2 };

// The bits of NamesTolerance are those of the data set's table; levels of suppression are these.
struct SuppressionLevel {
  static constexpr uint16_t kPerson = 1, kFamily = 2, kHousehold = 3;
};

struct SuppressionSet {
  static constexpr size_t kMostRules = 32;

  std::string name, second_name;
  uint16_t number = 0;  // from 3: the level of the set's items in its result record
  uint16_t level = SuppressionLevel::kHousehold;  // the widest at which the set may pass
  uint16_t min_confidence = 1;
  uint16_t priority = 0;             // of its forwarding addresses, from 1; 0: none
  std::vector<SLGRuleScript> rules;  // well formed, once read
  std::vector<std::string> fields;
};

// The elements that a data set has of each class.
struct ElementLists {
  settings::ElementList postcode, organisation, premise, place, box, street;
};

struct CreateMessage {
  std::string set_names;      // of the data map, with commas; the engine has its own mapping
  std::string data_set_code;  // at most three characters
  uint16_t CacheMemory = 0;   // megabytes
  SearchLevel search_level = SearchLevel::kFull;
  SearchMode search_mode = SearchMode::kAddress;
  bool EnhancePartSpent = false;
  bool verification = false;  // interactive; otherwise batch

  // All of this group travels only with at least one set.
  std::vector<SuppressionSet> suppression_sets;
  uint32_t SuppressionTolerance = 0;  // MatchFlags that cost nothing in such a set
  KXDate today;
  KXDate period;  // a length of time: days, months and years
  bool NCOATracking = false, NCOATrackForeign = false;

  RuleEvaluation RuleEval = RuleEvaluation::kWhenTracing;
  std::string separators, extra_separators;  // within premise numbers
  bool Certification = true;
  bool RetainPremises = false;
  bool PartPostcodeScan = false;

  // Australia.
  bool AMASTest = false, DIDMatchesFull = false, RetainSecondaryType = false;
  std::string IdenticalFlatUnitTypes;

  // New Zealand.
  bool RetainInputSuburb = false, RetainUnitFormat = false, RetainRuralPremise = false;
  bool SplitCareOf = false, ConvertUnitFormat = false;

  bool FormatCareOf = false;
  uint16_t NamesTolerance = 0;
  uint16_t matchingValue = 0;
  bool restricted_set = false;  // the first additional set of the map is restricted

  settings::ElementOrder default_order, batch_order;
  std::vector<settings::ElementWord> element_words;
  ElementLists elements;
  std::vector<std::string> box_names;  // as the settings have them; the engine normalises them
  support::SecondaryInfoLists secondary_info;
  bool SpecialOrgMatching = false;

  void Write(ByteWriter& bytes) const;
  [[nodiscard]] KXStatus Read(ByteReader& bytes);

  Agreement AgreementFor(DataSetKind kind) const;
};

}  // namespace protocol
