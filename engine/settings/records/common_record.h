// What holds for a data set whatever it is used for: its section Common.
#pragma once

#include <string>
#include <vector>

#include "engine/settings/lists.h"

struct DDFCommonRecord {
  // Bits of `facts`.
  static constexpr uint32_t kRangesExpanded = 0x2;       // ranges are stored as their members
  static constexpr uint32_t kPremiseCanBeUnknown = 0x4;  // unknownPremise lists elements
  static constexpr uint32_t kPremiseWordsCount = 0x8;    // although premises are unknown
  static constexpr uint32_t kPlacesOnlyBelowStreets = 0x10;

  struct POBoxType {
    std::string name;
    bool prefix = false;  // the name stands before the number
  };
  struct State {
    std::string code, name;
  };
  struct Province {
    std::string code, englishName, frenchName;
  };
  struct ElementRule {
    DDFElementCode element;
    uint16_t tolerance = 0;
    uint32_t flags = 0;  // set when the element was found but does not match
  };
  struct NumericScheme {
    std::string name;  // "Numeric" or empty
    uint32_t parameter = 0;
  };

  bool expandRanges = false;
  bool dataAbbreviated = false;
  bool dataIncomplete = false;
  uint16_t language = 44;  // the dialling code
  uint32_t facts = 0;
  settings::ElementList unknownPremise;  // without any of these the premise is unknown
  std::vector<POBoxType> poBoxTypes;     // by tag
  std::vector<std::vector<std::string>> subPremiseIds;  // alternatives, the preferred one first
  std::vector<State> usStates;
  std::vector<Province> canProvinces;
  std::vector<std::string> uniqueZips;  // sorted
  std::vector<ElementRule> elementRules;
  NumericScheme numericScheme;
  uint16_t premiseDisplay = 0;  // bit n: switch n of the pick list's premise display, 0 to 12
};
