#include "engine/datafiles/element_code.h"

#include "kernel/characters.h"

namespace {

// A written position: hexadecimal digits count from 1, all else is any.
uint16_t ReadPart(char c) {
  if (c >= '1' && c <= '9') return static_cast<uint16_t>(c - '1');
  if (c >= 'A' && c <= 'F') return static_cast<uint16_t>(c - 'A' + 9);
  return kAnyElement;
}

char WritePart(uint16_t part) { return part < 15 ? "123456789ABCDEF"[part] : '0'; }

}  // namespace

int DDFObjectFromLetter(char letter) {
  switch (kernel::ToUpper(letter)) {
    case 'P':
      return 0;
    case 'O':
      return 2;
    case 'S':
      return 3;
    case 'C':
      return 4;
    case 'B':
      return 5;
    case 'L':
      return 6;
    case 'X':
      return 7;
    case 'N':
      return 11;
    case 'A':
      return 13;
    case 'T':
      return 17;
    case 'K':
      return 18;
    case 'U':
      return 19;
    default:
      return -1;
  }
}

const char* DDFParseElement(const char* text, uint16_t* object, uint16_t* level, uint16_t* tag,
                            uint16_t* item, uint16_t* flags) {
  uint16_t found[3] = {kAnyElement, kAnyElement, kAnyElement};
  uint16_t found_flags = 0;
  int letter = DDFObjectFromLetter(*text);
  if (letter >= 0) {
    ++text;
    for (uint16_t& part : found) {
      if (!kernel::IsDigit(*text) && !kernel::IsLetter(*text)) break;
      part = ReadPart(*text++);
    }
    if (*text == '#') {
      found_flags = 4;
      ++text;
    }
    while (*text == ' ' || *text == ',') ++text;
  }
  if (object != nullptr) *object = static_cast<uint16_t>(letter);
  if (level != nullptr) *level = found[0];
  if (tag != nullptr) *tag = found[1];
  if (item != nullptr) *item = found[2];
  if (flags != nullptr) *flags = found_flags;
  return *text == '\0' ? nullptr : text;
}

void DDFElementToText(const DDFElementCode& code, char* buffer) {
  *buffer++ = code.object < kObjectLetters.size() ? kObjectLetters[code.object] : '?';
  if (code.level != kAnyElement) {
    *buffer++ = WritePart(code.level);
    *buffer++ = WritePart(code.tag);
    if (code.item != kAnyElement) *buffer++ = WritePart(code.item);
  }
  *buffer = '\0';
}
