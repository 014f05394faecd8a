// Texts with accents in the sources: u"février"_w is a constant in Windows-1252, made by the
// compiler. A character that the set lacks does not compile.
#pragma once

#include <cstddef>

namespace kernel {

template <size_t N>
struct WindowsText {
  consteval WindowsText(const char16_t (&source)[N]) {
    for (size_t i = 0; i < N; ++i) text[i] = static_cast<char>(Byte(source[i]));
  }
  static consteval unsigned Byte(char16_t character) {
    switch (character) {
      case u'€':
        return 0x80;
      case u'…':
        return 0x85;
      case u'Œ':
        return 0x8C;
      case u'’':
        return 0x92;
      case u'–':
        return 0x96;
      case u'œ':
        return 0x9C;
      default:
        if (character >= 0x100 || (character >= 0x80 && character < 0xA0)) throw "not in the set";
        return character;
    }
  }
  char text[N];
};

inline namespace literals {

template <WindowsText kText>
consteval const char* operator""_w() {
  return kText.text;
}

}  // namespace literals
}  // namespace kernel
