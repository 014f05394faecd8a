// Ranges of house numbers as people type them: "12-16", "12A-12C".
#pragma once

#include <optional>
#include <string_view>

#include "kernel/types.h"

struct SLGInstance;

namespace matching {

struct PremiseRange {
  uint32_t first = 0, second = 0;
  char first_letter = 0, second_letter = 0;  // 0: none
  // Between the numbers that the range stands for, by RangeMatching; 0: only its ends count.
  uint16_t step = 0;
  size_t length = 0;  // of the text that was read
};

}  // namespace matching

// The range at the start of the text; between its numbers stands one of the given separators or of
// the instance's. Given a confidence, text behind a number of what looks like a range ("12-14AB")
// sets kPremiseSuffix and, unless that is excused, caps the confidence.
std::optional<matching::PremiseRange> SLGParsePremiseRange(const SLGInstance& instance,
                                                           std::string_view separators,
                                                           std::string_view text,
                                                           uint16_t* confidence = nullptr,
                                                           uint32_t* match_flags = nullptr);
