// What formatting needs beside the layout rules: named groups of elements, example addresses,
// places for texts that fitted nowhere, and the rules that shorten a line.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/condition_tree.h"

namespace settings {

struct ElementDefinition {
  std::string name;
  std::string elements;  // codes separated by commas, as a layout line would hold them
};

struct ExampleAddress {
  std::string description;
  std::vector<std::string> lines;  // "S111:High"
};

// Where a text goes that matched nothing.
struct PushInvalidRule {
  std::string target;  // "cP12": c a capital first, l all small, then the element
  Condition condition;
};

// Flags of an abbreviation: where in a line the word may stand.
std::optional<uint32_t> AbbreviationFlags(std::string_view letters);

struct Abbreviation {
  uint32_t flags = 0;
  std::string longText, shortText;
};
struct AbbreviationGroup {
  std::string name;
  std::vector<Abbreviation> rules;
};
// Which groups shorten a line, and on which lines.
struct AbbreviationRuleSet {
  static constexpr uint16_t kFromLineEnd = 1;
  static constexpr uint16_t kCorrectOffsets = 2;

  Condition condition;
  uint16_t flags = 0;
  std::vector<size_t> groups, groups32;  // places in the record's groups and groups32
};

struct FormatRecord {
  std::vector<ElementDefinition> definitions;
  std::vector<ExampleAddress> examples;  // the first one is empty
  std::vector<PushInvalidRule> pushInvalid;
  std::vector<AbbreviationRuleSet> ruleSets;
  std::vector<AbbreviationGroup> groups;
  std::vector<AbbreviationGroup> groups32;  // for lines of 32 characters
};

}  // namespace settings

// By name without regard to case; null when there is none.
const settings::ElementDefinition* DDFFindElementDefinition(const settings::FormatRecord& record,
                                                            std::string_view name);
