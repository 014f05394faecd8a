// What a piece of input is that the match did not take, and where it stood.
#pragma once

#include <cstdint>

struct UnusedFlags {
  static constexpr uint32_t kWholeToken = 0x1;
  static constexpr uint32_t kPartOfToken = 0x2;
  static constexpr uint32_t kLeavesNoDoubt = 0x8;
  static constexpr uint32_t kSuffixLetter = 0x10;  // the B of 12B
  static constexpr uint32_t kCareOf = 0x20;
  static constexpr uint32_t kName = 0x40;
  static constexpr uint32_t kFirm = 0x80;  // by the data, but it was looked for as a place
  static constexpr uint32_t kBesideStreet = 0x100;
  static constexpr uint32_t kTokenBeforeStreet = 0x200;
  static constexpr uint32_t kAfterMatch = 0x400;
  static constexpr uint32_t kBeforeMatch = 0x800;
  static constexpr uint32_t kOpen = 0x1000;  // no line has taken it yet
  static constexpr uint32_t kPartlySpent = 0x2000;
  static constexpr uint32_t kConsumed = 0x4000;  // the client does not list it
};
