// Makes one search text of an address that was typed line by line: terms between commas, each with
// the filter of its prompt line behind an "@".
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/framework/input/us_address_line.h"
#include "engine/settings/records/picklist_record.h"

namespace framework {

struct TypedLines {
  std::string_view text;
  char separator = '|';
  std::span<const settings::PromptLine> prompts = {};
  const UsLineRules* us_rules = nullptr;  // none: the lines stay as typed
  bool joins_first_two = false;           // number and street have a line each; only with rules
};
struct SearchInput {
  std::string text;
  uint32_t flags = 0;  // of the search: kTypedInLines, and kPreferLastTerm for a sub-premise
};
SearchInput JoinTypedLines(const TypedLines& lines);

// For the engines that match whole addresses: all lines but the last stand in double quotes.
std::string QuotedLines(std::string_view text, char separator);

}  // namespace framework
