// Lists that settings name: of elements, and of words, sorted without regard to case, each once.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/element_code.h"

namespace settings {

// In the order that DDFSearchElementList needs.
using ElementList = std::vector<DDFElementCode>;

struct ElementPair {
  DDFElementCode first, second;
};

using Words = std::vector<std::string>;
bool HasWord(const Words& words, std::string_view word);

struct TolerantWord {
  std::string word;
  uint16_t tolerance = 0;  // edit distance allowed
};

struct WordList {
  Words plain;
  std::vector<TolerantWord> tolerant;
};

struct DescriptorList {
  Words plain;
  Words exact;
  std::vector<TolerantWord> tolerant;
};

}  // namespace settings
