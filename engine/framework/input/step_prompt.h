// What may be typed next below a step: as elements for the server, and as a prompt for the person.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/framework/picklist/pick_list.h"
#include "engine/settings/records/element_table.h"

namespace framework {

struct StepSpecification {
  std::vector<DDFElementCode> elements;  // levels, with any tag
  std::vector<DDFElementCode> names;     // can be typed too, but are not listed
  std::string prompt;                    // "Enter street or building number/name"
};
// What is known is taken from `start`, else from the entry stepped into, else from the list's
// matched elements. `code` is the first three letters of the data map's name.
StepSpecification SpecifyStep(const DDFElementTable& table, std::string_view code,
                              bool hierarchical, const UFPicklist& list,
                              const LL2Data* start = nullptr);

// Every element of an address proper that is not among the matched ones.
std::vector<DDFElementCode> UnmatchedElements(const DDFElementTable& table,
                                              std::span<const DDFElementCode> matched);

// The prompt below a range entry; empty for a range of something else than premises or boxes.
std::string RangeStepPrompt(std::string_view code, const UFMatch& range_entry);

}  // namespace framework
