// Elements as the settings write them, for the rules that name one: "S11"_element is the street,
// "S112"_element its type. A 0 stands for any level or tag.
#pragma once

#include <cstddef>

#include "kernel/element_code.h"

namespace matching {

consteval DDFElementCode operator""_element(const char* text, size_t length) {
  const auto number = [&](size_t place) {
    return place < length && text[place] != '0' ? static_cast<uint16_t>(text[place] - '1')
                                                : kAnyElement;
  };
  // Of the two objects that are written U, settings mean the last.
  return {static_cast<uint16_t>(kObjectLetters.rfind(text[0])), number(1), number(2), number(3)};
}

inline constexpr DDFElementCode kHouseNumber = "P11"_element;

}  // namespace matching
