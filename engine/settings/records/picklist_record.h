// Prompts and pick-list settings of a data set: its section PickList.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/settings/lists.h"

namespace settings {

struct PromptLine {
  static constexpr uint16_t kUSAddressLine = 1;

  std::string description;
  uint16_t flags = 0;
  uint16_t length = 0;
  std::string filter, example;
  std::string further;  // category names separated by commas
  uint32_t value = 0;
};
using PromptSet = std::vector<PromptLine>;

// A step by which the text of a street is sorted; the value belongs to steps 3 and 4.
struct CursorStep {
  uint16_t step = 0;
  uint16_t value = 0;
};
struct CursorRule {
  DDFElementCode element;
  std::vector<CursorStep> steps;
};

struct PickListRecord {
  static constexpr uint16_t kPremiseGrouping = 0;
  static constexpr uint16_t kHierarchical = 1;
  static constexpr uint16_t kPremiseGroupingExtra = 3;

  uint16_t config = kPremiseGrouping;
  uint16_t displayNames = 1;  // 3 with the place, 2 with the premise, 1 with the street
  std::vector<uint16_t> sortOrder = {3, 0, 2, 5, 6, 4, 11};  // S P O B L C N
  std::vector<uint16_t> noShowLevels;
  std::vector<std::vector<std::string>> checkAbbreviations;  // alternatives, the preferred first
  std::vector<CursorRule> cursorRules;
  std::array<std::string, 2> markers;  // words separated by "["

  // Empty prompts leave the choice to the client. First stage, then the modes 0 to 3.
  std::array<std::string, 5> typedownPrompts;
  // No match, several, street partly, premises partly, interaction required.
  std::array<std::string, 5> verificationPrompts;
  std::vector<PromptSet> promptSets;
  std::array<PromptSet, 12> enginePromptSets;  // by engine number, from 1
};

}  // namespace settings
