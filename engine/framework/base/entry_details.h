// What an engine says about an entry besides its address. The framework only carries it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <variant>

// A part of the input that the entry does not account for.
struct UFUnusedInput {
  static constexpr uint32_t kCountsAsTerm = 1;

  uint32_t flags = 0;
  std::array<int32_t, 5> numbers = {};
  std::string kind = {};  // what it looks like, by the letter of an object: "B", "P", "S", ...
  std::string text = {};
};

struct UFMatchInformation {
  uint32_t type = 0;
  std::variant<uint32_t, std::string> value = {};
  uint16_t group = 0;  // which address of a forwarded match it is about; 0 for the entry as a whole
};
