// What the tokeniser has found out about a token. The values travel to the matching engine.
#pragma once

#include <cstddef>
#include <cstdint>

// An input is cut into at most so many tokens.
inline constexpr size_t kMostTokens = 32;

struct TokenFlags {
  static constexpr uint32_t kBox = 0x1;
  static constexpr uint32_t kBoxWithoutNumber = 0x2;
  static constexpr uint32_t kFlatPrefixAdded = 0x4;  // New Zealand
  static constexpr uint32_t kFlatPosition = 0x8;     // such as 2F1: scores 100 or nothing
  static constexpr uint32_t kBoxType = 0xF000;       // the tag of the box element

  static constexpr uint32_t BoxType(uint32_t flags) { return (flags & kBoxType) >> kBoxTypeShift; }
  static constexpr uint32_t OfBoxType(uint32_t tag) { return tag << kBoxTypeShift & kBoxType; }

 private:
  static constexpr unsigned kBoxTypeShift = 12;
};

struct PostcodeFlags {
  static constexpr uint32_t kSplitOff = 0x1;
  static constexpr uint32_t kMarker = 0x2;
};

// Whether a token is the postcode of its address.
enum class PostcodeMark : uint16_t { kNone = 0, kRecognised = 1, kBad = 2 };

// An object mask has a bit for each object type: ObjectBit(datafiles::kStreet).
constexpr uint32_t ObjectBit(uint16_t object) { return object < 32 ? uint32_t{1} << object : 0; }
template <typename... Objects>
constexpr uint32_t ObjectBits(Objects... objects) {
  return (ObjectBit(objects) | ...);
}
inline constexpr uint32_t kUnrestricted = 0xFFFF;
