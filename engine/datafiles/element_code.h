// Codes that name one element of an address: "S11" is the first text of the first street level.
// What a data set's elements are called and hold is the settings' business, not asked here.
#pragma once

#include <string_view>

#include "kernel/types.h"

inline constexpr uint16_t kAnyElement = 0xFFFF;

// Numbers count from 0; kAnyElement stands for any.
struct DDFElementCode {
  uint16_t object = kAnyElement;
  uint16_t level = kAnyElement;
  uint16_t tag = kAnyElement;
  uint16_t item = kAnyElement;

  friend bool operator==(const DDFElementCode&, const DDFElementCode&) = default;
};

// Letters of the object types 0 to 19 in written codes. U and D occur twice: read codes mean 19 and
// no object.
inline constexpr std::string_view kObjectLetters = "PROSCBLXIUVNDADZETKU";

// Object type of a letter, in either case, that may be read from a text; -1 for any other.
int DDFObjectFromLetter(char letter);

// Reads a code: the letter, then level, tag and item as hexadecimal digits counted from 1, "0" for
// any, and "#" as flag 4. Each output may be null. Returns the text behind the code and all blanks
// and commas after it, null at the end of the text. A bad letter gives object kAnyElement and the
// text itself.
const char* DDFParseElement(const char* text, uint16_t* object, uint16_t* level = nullptr,
                            uint16_t* tag = nullptr, uint16_t* item = nullptr,
                            uint16_t* flags = nullptr);

// Writes the code as it is read, at most 5 bytes with the NUL.
void DDFElementToText(const DDFElementCode& code, char* buffer);

namespace datafiles {

// Object types of an address.
inline constexpr uint16_t kPremise = 0;
inline constexpr uint16_t kRange = 1;  // a run of premises or other elements in one level
inline constexpr uint16_t kOrganisation = 2;
inline constexpr uint16_t kStreet = 3;
inline constexpr uint16_t kPostcode = 4;
inline constexpr uint16_t kPoBox = 5;
inline constexpr uint16_t kPlace = 6;
inline constexpr uint16_t kCountry = 7;
inline constexpr uint16_t kPlaceholder = 9;  // delivery id or "the building itself": has no texts
inline constexpr uint16_t kName = 11;
inline constexpr uint16_t kCodeText = 13;  // computed from ancillary bytes, never stored
inline constexpr uint16_t kFinding = 16;   // written by the engines
inline constexpr uint16_t kTelephoneKey = 17;
inline constexpr uint16_t kKey = 18;
inline constexpr uint16_t kUnplaced = 19;  // text for which the engines found no element
inline constexpr uint16_t kObjectTypes = 20;

// Whether two codes name the same element, any agreeing with everything. Items are not compared.
inline bool SameElement(const DDFElementCode& a, const DDFElementCode& b) {
  auto same = [](uint16_t x, uint16_t y) { return x == y || x == kAnyElement || y == kAnyElement; };
  return same(a.object, b.object) && same(a.level, b.level) && same(a.tag, b.tag);
}

}  // namespace datafiles
