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

// The range at the start of the text. Either set of characters may stand between its numbers.
// *bad_suffix is set for what looks like a range but has text behind a number: "12A B-14", "12-14AB".
std::optional<PremiseRange> ReadPremiseRange(std::string_view text, std::string_view separators,
                                             std::string_view more_separators = {},
                                             bool* bad_suffix = nullptr);

}  // namespace matching

// The same with the instance's separators beside the given ones, and with the step. With a
// confidence, a bad suffix sets kPremiseSuffix and, unless that is excused, caps the confidence.
std::optional<matching::PremiseRange> SLGParsePremiseRange(const SLGInstance& instance,
                                                           std::string_view separators,
                                                           std::string_view text,
                                                           uint16_t* confidence = nullptr,
                                                           uint32_t* match_flags = nullptr);
