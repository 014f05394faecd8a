// Sets of object types, elements as rules name them, and the bounds of what the engine scores.
#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/client/protocol/message_codes.h"

namespace matching {

// Elements beyond these levels, tags and sub-items are not scored.
inline constexpr uint16_t kScoredLevels = 5;
inline constexpr uint16_t kScoredTags = 17;
inline constexpr uint16_t kScoredItems = 5;

// Longer texts of tokens and terms are cut, so an offset into one fits a byte.
using protocol::kLongestTokenText;

// In place of an object type: none in particular.
inline constexpr uint16_t kAnyObject = kAnyElement;
inline constexpr uint32_t kAllObjects = 0xFFFFFFFF;

// Elements as the settings write them, for the rules that name one: "S11"_element is the street,
// "S112"_element its type. A 0 stands for any level or tag.
consteval DDFElementCode operator""_element(const char* text, size_t length) {
  const auto number = [&](size_t place) {
    return place < length && text[place] != '0' ? static_cast<uint16_t>(text[place] - '1')
                                                : kAnyElement;
  };
  // Of the two objects that are written U, settings mean the last.
  return {static_cast<uint16_t>(kObjectLetters.rfind(text[0])), number(1), number(2), number(3)};
}

inline constexpr DDFElementCode kHouseNumber = "P11"_element;

// Without the sub-item.
constexpr DDFElementCode WholeElement(const DDFElementCode& element) {
  return {element.object, element.level, element.tag};
}

}  // namespace matching
