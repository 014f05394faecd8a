// How much of an address a match is. The client makes the code letter from these bits.
#pragma once

#include <cstdint>

struct ResultFlags {
  static constexpr uint32_t kPartial = 0x1;
  static constexpr uint32_t kAmbiguous = 0x2;  // what told equal matches apart was removed
  static constexpr uint32_t kPostcodeNotCounted =
      0x4;  // the client heeds it; our engine never sets it
  static constexpr uint32_t kPostcodeRemoved = 0x8;
  static constexpr uint32_t kNoPostcodeStatus =
      0x10;  // the client heeds it; our engine never sets it
  static constexpr uint32_t kHasFirms =
      0x20;  // there are firms at the address, and the match has none
};
