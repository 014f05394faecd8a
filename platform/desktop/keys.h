// Key codes as hot keys, settings and the replay queue know them, and the one table that ties them
// to names, to the key symbols of X and to places on the keyboard.
#pragma once

#include <cstdint>
#include <string_view>

// A virtual key in the low 16 bits, with the modifier bits below. In the replay queue it may also
// be a wait or a character.
using ReplayKeyCode = uint32_t;

namespace desktop {

inline constexpr ReplayKeyCode kVirtualKeyBits = 0xFFFF;
inline constexpr ReplayKeyCode kAlt = 0x1000000;
inline constexpr ReplayKeyCode kShift = 0x2000000;
inline constexpr ReplayKeyCode kCtrl = 0x4000000;
inline constexpr ReplayKeyCode kModifierBits = kAlt | kShift | kCtrl;
// The low 16 bits are milliseconds.
inline constexpr ReplayKeyCode kWaitEntry = 0x8000000;
// The low byte is a character: of Windows-1252 with kAnsiCharacter, else of code page 850.
inline constexpr ReplayKeyCode kCharacterEntry = 0x10000000;
inline constexpr ReplayKeyCode kAnsiCharacter = 0x8000;

// The virtual key of a letter or a digit is its capital in ASCII.
inline constexpr ReplayKeyCode kTabKey = 0x09;
inline constexpr ReplayKeyCode kEnterKey = 0x0D;
inline constexpr ReplayKeyCode kSpaceKey = 0x20;

struct Key {
  uint8_t virtual_key;
  uint32_t symbol;    // without Shift on an American keyboard
  uint8_t scan_code;  // its place: the key code of X less 8
  std::string_view name = {};
  std::string_view other_name = {};  // read, but never written
};

// All four give null for a key that the table lacks.
const Key* KeyWithCode(ReplayKeyCode code);  // modifiers do not matter
const Key* KeyNamed(std::string_view name);  // in any case; letters and digits have no name
const Key* KeyWithSymbol(uint32_t symbol);
const Key* KeyAt(uint8_t scan_code);

// A letter's key is wherever the layout has that letter.
constexpr bool IsLetterKey(ReplayKeyCode code) {
  return (code & kVirtualKeyBits) >= 'A' && (code & kVirtualKeyBits) <= 'Z';
}
// A punctuation key is known by its place, whatever the layout prints on it.
bool IsOemKey(ReplayKeyCode code);

// Whether people press it to type, to save, to copy, to close a window and the like. As a hot key
// it would be taken from every program.
bool IsNeededInPrograms(ReplayKeyCode code);

}  // namespace desktop
