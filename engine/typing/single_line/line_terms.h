// Cuts a typed line into the terms that are searched: at its separators, and where a country's
// habits show that two elements were typed without one. "high st@S" is a term that must be a
// street.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/common_record.h"
#include "engine/tokeniser/data_set_kind.h"
#include "engine/typing/single_line/dictionary_wire.h"

namespace single_line {

struct LineRules {
  std::shared_ptr<const DDFBrenvikRecord> brenvik;
  std::shared_ptr<const DDFCommonRecord> common;
  DataSetKind kind = DataSetKind::kUnknown;
  std::vector<settings::TextFilter> filters = {};  // those of the settings that rewrite terms
  const house_numbers::Habits* habits = &house_numbers::HabitsOf({});  // of the country
};

// A term as the person typed it, for showing when it was not matched.
struct TypedTerm {
  std::string text, filter = {};
};

struct Line {
  std::vector<Item> items;
  std::vector<TypedTerm> typed;  // one for each item
  bool ends_with_separator = false;
};

// "3 haupt" for "haupt 3". Empty for a text that does not end with its house.
std::string WithHouseInFront(const house_numbers::TypedNumbers& numbers);

// The filters that rewrite terms: those for one of the elements, and some for every term.
std::vector<settings::TextFilter> FiltersOfTerms(const DDFBrenvikRecord& record,
                                                 std::span<const DDFElementCode> elements,
                                                 const house_numbers::Habits& habits);

// An empty text has no terms; -8653 for another one without a letter or digit. Filters are letters
// of ElementConstraints, or element codes.
[[nodiscard]] KXStatus BKCPrepareTerms(const LineRules& rules, std::string_view text,
                                       bool filters_are_codes, Line* line);

}  // namespace single_line
