// The short code of an address that some countries print or scan (delivery point suffix, delivery
// point identifier), kept as ancillary bytes of its level.
#pragma once

#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"

namespace datafiles {

inline constexpr KXStatus kNoCodeText = -2419;  // an answer, not an error: it is never reported
inline constexpr KXStatus kHasAncillary = -2420;
inline constexpr KXStatus kSchemeNotServed = -2421;
inline constexpr uint16_t kWholeCode = 0xFFFF;
inline constexpr char kNextMember = 0x01;  // between the codes of a range's members

enum class CodeScheme : int16_t {
  kNone = -1,
  kIdentifier = 0,  // Australia: kind letter and 8 digits
  kSuffix = 1,      // United Kingdom: "1A"
  kNumeric = 2,     // a number of 1 to 8 bytes
  kSuffixAndNumber = 3,
};

// Delivery point suffixes count from 1: 1A to 1Z, 2A to 2Z and so on. Empty for 0 and behind 9Z.
std::string SuffixText(uint8_t suffix);

// Gives the code of the deepest level that has one. Variants are parts of a
// code: kIdentifier 0 the digits, 1 the letter; kSuffixAndNumber 0 the suffix, 1 the number.
// `parameter` is the number of bytes of a kNumeric code, 0 for all there are. -2419, which is not
// reported, and an empty text when the address has no code.
[[nodiscard]] KXStatus CodeText(const LL2Data& data, CodeScheme scheme, uint16_t variant,
                                uint32_t parameter, std::string* text);

// Sets the ancillary bytes of a level from a code; codes for the members of a range are separated
// by kNextMember. -2419 when the text does not fit the scheme, -2420 when the level has such bytes.
[[nodiscard]] KXStatus AncillaryFromCode(LL2Level& level, std::string_view code, CodeScheme scheme,
                                         uint32_t parameter);

}  // namespace datafiles
