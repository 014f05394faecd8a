// The fourth flag word of a match, for the United States and Canada. A name that is only an
// element, such as kCity, says that the input did not match it.
#pragma once

#include <cstdint>

struct CheckFlags {
  // The first of five bits, one for each level of retained text. The United States begin with the
  // second.
  static constexpr uint32_t kRetained = 0x1;
  static constexpr uint32_t kUnitLeftOver = 0x2;

  static constexpr uint32_t kZip = 0x100000;
  static constexpr uint32_t kPlusFour = 0x200000;
  static constexpr uint32_t kOtherCityMatched = 0x400000;
  static constexpr uint32_t kPostalCode = 0x800000;
  static constexpr uint32_t kCity = 0x1000000;
  static constexpr uint32_t kHasCity = 0x2000000;
  static constexpr uint32_t kState = 0x4000000;
  static constexpr uint32_t kNumber = 0x8000000;
  static constexpr uint32_t kOrganisation = 0x10000000;
  static constexpr uint32_t kUrbanization = 0x20000000;
  static constexpr uint32_t kStreet = 0x40000000;
  static constexpr uint32_t kRouteNumberEqual = 0x80000000;
};
