// Prompts and pick-list settings of a data set: its section PickList.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/settings/lists.h"

namespace settings {

// The numbers of the objects that have these letters.
inline std::vector<uint16_t> ObjectsOf(std::string_view letters) {
  std::vector<uint16_t> objects;
  for (char letter : letters) objects.push_back(static_cast<uint16_t>(kObjectLetters.find(letter)));
  return objects;
}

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

// A step towards the place from which the text of a street is sorted.
struct CursorStep {
  static constexpr uint16_t kToCapitalOrDigit = 0, kToLowerCaseWord = 1, kToCaseChange = 2,
                            kPastWords = 3, kPastItems = 4, kToMarker1 = 5, kToMarker2 = 6;

  uint16_t step = kToCapitalOrDigit;
  uint16_t value = 0;  // how many words or items are passed
};
struct CursorRule {
  DDFElementCode element;
  std::vector<CursorStep> steps;
};

// The level of a pick list at which the names of residents are shown.
enum class DisplayNames { kWithStreet, kWithPremise, kWithPlace };

struct PickListRecord {
  static constexpr uint16_t kPremiseGrouping = 0;
  static constexpr uint16_t kHierarchical = 1;
  static constexpr uint16_t kPremiseGroupingExtra = 3;

  uint16_t config = kPremiseGrouping;
  DisplayNames displayNames = DisplayNames::kWithStreet;
  std::vector<uint16_t> sortOrder = ObjectsOf("SPOBLCN");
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
