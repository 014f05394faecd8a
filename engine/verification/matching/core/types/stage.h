// A stage of the search as its texts in the settings describe it, after parsing (see
// scoring/stage_scripts): who finds the positions, and from which tokens.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/settings/lists.h"
#include "engine/settings/rule_script.h"

namespace matching {

inline constexpr size_t kMostStages = 20;

struct TokenOperator;  // a row of the table in token_expression.cpp

}  // namespace matching

// A node of an expression about one token, such as AND(NOT(POSTCODE),LEN>3).
struct SLGScriptExpr {
  const matching::TokenOperator* kind = nullptr;  // null: the expression is empty, and false
  std::string name;                               // the word as it was written
  std::vector<SLGScriptExpr> arguments;

  DDFElementCode element;       // of item words and place look-ups
  uint32_t length = 0;          // of LEN> and LEN<
  uint32_t place_status = 0;    // the bits that a place look-up asks for
  bool uses_positions = false;  // a place look-up with _DATA
};

struct SLGStageEngine {
  enum class Kind : uint16_t {
    kDictionary = 1,    // BKS: all terms together, with typing errors
    kTypedownStep = 2,  // TD: a place, then a street below it
    kTypedown = 3,      // TDS: one token in the typedown index
    kZip = 4,           // CSM: a United States ZIP code
  };

  Kind kind = Kind::kDictionary;
  bool immediate = false;     // "i": look below each hit as it comes; "a": below all at the end
  bool one_term = false;      // "bksoneterm": one term is enough for a hit
  bool consider_all = false;  // "ca": a hit does not end the dictionary's search
  bool parents = false;       // "sp": the streets above the hits are tried too
  bool scan_tree = false;     // "st": below a hit without a street the streets are tried
  uint16_t minimum = 0;       // "min:": steps to look below before the search may be complete
};

struct SLGEditDistanceRule {
  SLGScriptExpr condition;
  uint16_t distance = 0;
};

struct SLGTermFilter {
  SLGScriptExpr condition;
  settings::ElementList selectors;
};

namespace matching {

struct Stage {
  SLGStageEngine engine;
  SLGScriptExpr terms;
  std::vector<SLGTermFilter> filters;
  std::vector<SLGEditDistanceRule> distances;
  uint16_t default_distance = 0;
  std::vector<SLGScriptExpr> necessary_terms, terms_not_present;
  uint16_t MinTerms = 0;
  uint16_t StoppingConfidence = 0;
  SLGRuleScript StopAt;
};

// The first stage whose expressions ask for each kind of place look-up. The search that answers
// them runs before that stage.
struct PlaceSearchStages {
  std::optional<uint16_t> places;      // PL with an element
  std::optional<uint16_t> not_needed;  // PLPNRL: localities that the post does not need
  std::optional<uint16_t> bordering;   // PLBL
};

}  // namespace matching
