// Element codes: which part of an address is meant. Data files, settings and layouts use the same.
//
// Written, a code is an object letter followed by level, tag and item, each one hexadecimal digit
// counted from 1: "S11" is the first text of the first street level, "S112" the second item in it.
// "0" or nothing is any. In memory all numbers count from 0.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

inline constexpr uint16_t kAnyElement = 0xFFFF;

struct DDFElementCode {
  uint16_t object = kAnyElement;
  uint16_t level = kAnyElement;
  uint16_t tag = kAnyElement;
  uint16_t item = kAnyElement;

  friend bool operator==(const DDFElementCode&, const DDFElementCode&) = default;
};

// Letters of the objects 0 to 19, as codes are written.
inline constexpr std::string_view kObjectLetters = "PROSCBLXIUVNDADZETKU";

// The object of a letter that may be read from a text, in either case; -1 for any other. The
// letters of objects that only exist inside the engine are refused.
constexpr int DDFObjectFromLetter(char letter) {
  if (letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 'a' + 'A');
  if (std::string_view("POSCBLXNATKU").find(letter) == std::string_view::npos) return -1;
  return static_cast<int>(kObjectLetters.rfind(letter));
}

// A "#" behind a code asks for the element as it was submitted.
inline constexpr uint32_t kSubmittedElement = 4;

// Reads the code at the start of the text and returns what follows it and the blanks and commas
// behind it. A bad letter gives object kAnyElement and the text unchanged: test it before going on.
std::string_view DDFParseElement(std::string_view text, DDFElementCode& code,
                                 uint32_t* flags = nullptr);
std::string DDFElementToText(const DDFElementCode& code);

// Order by object, level and tag. A tag kAnyElement equals every tag; items are not compared.
int DDFCompareElements(const DDFElementCode& a, const DDFElementCode& b);

// Searches a list in this order. *index is the code's first place, or where it would be inserted.
bool DDFSearchElementList(std::span<const DDFElementCode> list, const DDFElementCode& code,
                          size_t* index = nullptr);

// Whether some entry agrees with the code, as below.
bool DDFElementInList(std::span<const DDFElementCode> list, const DDFElementCode& code);

namespace kernel {

// Whether the codes agree in all four parts, kAnyElement on either side agreeing with everything.
constexpr bool ElementsAgree(const DDFElementCode& a, const DDFElementCode& b) {
  auto agree = [](uint16_t x, uint16_t y) {
    return x == y || x == kAnyElement || y == kAnyElement;
  };
  return agree(a.object, b.object) && agree(a.level, b.level) && agree(a.tag, b.tag) &&
         agree(a.item, b.item);
}

// Whatever their items; kAnyElement is a part like any other.
constexpr bool SameElement(const DDFElementCode& a, const DDFElementCode& b) {
  return a.object == b.object && a.level == b.level && a.tag == b.tag;
}

// Keeps the list as DDFSearchElementList needs it; a code that is there already is not added.
void InsertElement(std::vector<DDFElementCode>& list, const DDFElementCode& code);

}  // namespace kernel
