// Where text goes that the matching engine could not match: into which element, and what it must
// look like and stand next to.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kernel/element_code.h"

// A list of words or a template that a text is compared with.
struct SLGRetentionReference {
  uint16_t resource = 0;  // number of a resource list from 1, or 0
  uint16_t pattern = 0;   // number of a template from 1, or 0
  uint32_t bits = 0;      // of the template
};

struct SLGRetentionRule {
  // A neighbour of the text: one of these elements.
  struct Side {
    std::vector<DDFElementCode> elements;
    uint32_t flags = 0;
  };
  static constexpr uint32_t kIntoRight = 1;  // modes: the neighbour's own element
  static constexpr uint32_t kIntoLeft = 2;

  std::string label;
  Side left, right;
  std::vector<SLGRetentionReference> references;
  uint32_t mode = 0;  // 0: into the element named
  DDFElementCode into;
  uint32_t flags = 0;
  DDFElementCode second;
};

// A word of a resource list, with what must follow it.
struct SLGRetentionResourceEntry {
  std::string word;
  std::vector<SLGRetentionReference> references;
  uint32_t flags = 0;
};

namespace settings {

// Text between two elements goes into a third one.
struct TextInsertion {
  DDFElementCode first, second, target;
  uint16_t pieces = 0;  // at most
  uint16_t mode = 0;
};

struct UnusedText {
  int16_t side = 0;  // -1 before the first match, 1 behind the last, 0 between `first` and `second`
  DDFElementCode first, second;
  uint16_t flags = 0;
  uint16_t pieces = 0;
  DDFElementCode target;
  uint32_t matchFlags = 0;
};

struct RetentionSettings {
  std::vector<SLGRetentionRule> rules;
  std::vector<std::string> templates;
  std::vector<std::vector<SLGRetentionResourceEntry>> resources;
  std::vector<std::string> rejectWords;
  std::vector<TextInsertion> insertions;
  std::vector<UnusedText> retainUnused;
};

}  // namespace settings
