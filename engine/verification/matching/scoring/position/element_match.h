// Whether one element of a record was typed, give or take some typing errors. Scoring asks how much
// of an element is in the input; this asks whether the input for it is that element and no more.
#pragma once

#include <span>
#include <string_view>

#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/types/token.h"

struct SLGInstance;

namespace matching {

struct ElementQuestion {
  DDFElementCode element;  // an open level or tag stands for any
  uint16_t tolerance = 0;  // edit distance
  uint32_t choice = TextChoice::kGroupStart;
  bool any_token = false;          // compare with whole tokens, not with what the map says
  std::string_view required = {};  // only an element whose text holds this counts
};

struct ElementAnswer {
  bool found = false;  // the record has such an element
  bool matched = false;

  bool Unmatched() const { return found && !matched; }
};

}  // namespace matching

// Nothing is found with an empty map.
matching::ElementAnswer SLGMatchDataElement(const SLGInstance& instance, const LL2Data& record,
                                            matching::MapView map, std::span<const SLGToken> tokens,
                                            const matching::ElementQuestion& question);
// For the address tokens, and the official form of the name that matched.
matching::ElementAnswer SLGMatchDataElementPlain(const SLGInstance& instance, const LL2Data& record,
                                                 matching::MapView map,
                                                 const DDFElementCode& element,
                                                 uint16_t tolerance = 0);

bool SLGTextNearToken(std::span<const SLGToken> tokens, std::string_view text, uint16_t tolerance);

// The flags of those ElementRules whose element the record has and the input does not match.
uint32_t SLGCheckElementRules(const SLGInstance& instance, const LL2Data& record,
                              matching::MapView map);

// Whether the element and the input mapped to it are equal but for case and blanks, and not empty.
bool SLGTextElementEqualsInput(const SLGInstance& instance, const LL2Data& record,
                               matching::MapView map, const DDFElementCode& element,
                               uint32_t choice = 0);
