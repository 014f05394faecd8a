// Takes the street line of a United States address apart: "123 1/2 main st apt 4" has the premise
// "123 1/2", the street "Main St" and the sub-premise "Apartment 4".
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/records/habits.h"

namespace framework {

struct UsLineRules {
  // Each entry lists alternatives, the preferred one first.
  std::span<const std::vector<std::string>> abbreviations = {}, sub_premise_words = {};
  const settings::Habits* habits = nullptr;
  bool marks_categories = false;   // USAPreProUseFilt: parts are followed by "@" and what they are
  bool separates_premise = false;  // USAPreProPremSep: the premise is a term of its own
};

struct UsLine {
  std::string street;       // with the premise in front; of a PO Box line, all of it
  std::string sub_premise;  // belongs to the end of the search text
};
// The categories are five names between commas: one for the premise, and two each, which are
// joined, for street and sub-premise.
UsLine SplitUsLine(const UsLineRules& rules, std::string_view line, std::string_view categories);

}  // namespace framework
