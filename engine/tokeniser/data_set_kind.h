// The groups of data sets whose addresses follow the same rules. The verification engine and its
// client branch on this, never on a data set's code.
#pragma once

#include <cstdint>

enum class DataSetKind : uint16_t {
  kUnknown = 0,
  kOther = 1,  // a country that has no data set
  kApr = 2,
  kAus = 3,
  kAug = 4,
  kAue = 5,
  kCan = 6,
  kDeu = 7,
  kDnk = 8,
  kEsp = 9,
  kFra = 10,
  kFrp = 11,
  kFrx = 12,
  kFrc = 13,
  kGbrVariant = 14,  // no code has it
  kGbr = 15,
  kIrl = 16,
  kLpg = 17,
  kLux = 18,
  kNld = 19,
  kNzl = 20,
  kNzg = 21,
  kSgp = 22,
  kSgf = 23,
  kUsa = 24,
};

template <typename... Kinds>
constexpr bool IsOneOf(DataSetKind kind, Kinds... kinds) {
  return ((kind == kinds) || ...);
}
