// The first flag word of a match: what was imperfect about it, in any country. The engine charges
// a deficit for some of the bits, unless the request's mask holds them; the bit is set either way.
#pragma once

#include <cstdint>

struct MatchFlags {
  static constexpr uint32_t kTestFailed = 0x1;  // the rule TestFail held
  static constexpr uint32_t kPremisePartial = 0x2;
  static constexpr uint32_t kStreetPartial = 0x4;
  static constexpr uint32_t kPlacePartial = 0x8;

  // The client sets these while it makes the final address.
  static constexpr uint32_t kUnusedPlaced = 0x10;  // unused input stands in the lines
  static constexpr uint32_t kOutputDiffers = 0x20;
  static constexpr uint32_t kInputWasRight = 0x40;
  static constexpr uint32_t kLayoutMismatch =
      0x80;  // the input has another number of lines than its layout
  static constexpr uint32_t kTruncated = 0x100;
  static constexpr uint32_t kOverflowed = 0x200;
  static constexpr uint32_t kAddenzaFailed = 0x400;
  static constexpr uint32_t kUnusedDidNotFit = 0x800;

  static constexpr uint32_t kElementRuleFailed = 0x2000;
  static constexpr uint32_t kNameMatched = 0x8000;
  static constexpr uint32_t kUnmatchedNumber = 0x10000;  // a number of the data was not typed
  static constexpr uint32_t kUnusedText = 0x40000;       // words are left over
  static constexpr uint32_t kEssentialFailed = 0x100000;
  static constexpr uint32_t kTimedOut = 0x200000;
  static constexpr uint32_t kTextBeforePremise = 0x400000;
  static constexpr uint32_t kLeadingNumber = 0x800000;   // left over before the first match
  static constexpr uint32_t kInnerNumber = 0x1000000;    // left over between two matches
  static constexpr uint32_t kPremiseSuffix = 0x2000000;  // a letter or text beside the house number
  static constexpr uint32_t kNoPlace = 0x4000000;
  static constexpr uint32_t kPremiseOutOfOrder = 0x8000000;  // or nothing was mapped at all
  static constexpr uint32_t kOutOfOrder = 0x10000000;
  static constexpr uint32_t kPreferredFailed = 0x20000000;
  static constexpr uint32_t kFlaggedClose = 0x40000000;
};
