/*
 * Turns a Qt key event into a virtual key with modifier bits. VirtualKeyOf tries three sources in
 * turn: the table of special keys, the Latin letters, and the place of the key on the keyboard,
 * with the character as a fallback for ASCII. KeyCodeOf adds the modifiers, but just to a key that
 * was found.
 */
#include "gui/framework/qt/keys.h"

#include <QKeyEvent>
#include <string_view>
#include <utility>

namespace gui {
namespace {

// The keys whose code in Qt is not that of their character.
struct SpecialKey {
  Qt::Key key;
  uint8_t virtual_key;
  // When set, the entry counts only for events with the keypad modifier; the other entries match
  // with or without it.
  bool on_keypad = false;
};
// clang-format off
constexpr SpecialKey kSpecialKeys[] = {
    {Qt::Key_Tab, 0x09}, {Qt::Key_Backtab, 0x09}, {Qt::Key_Return, 0x0D}, {Qt::Key_Enter, 0x0D},
    {Qt::Key_Escape, 0x1B}, {Qt::Key_Backspace, 0x08}, {Qt::Key_Space, 0x20},
    {Qt::Key_PageUp, 0x21}, {Qt::Key_PageDown, 0x22}, {Qt::Key_End, 0x23}, {Qt::Key_Home, 0x24},
    {Qt::Key_Left, 0x25}, {Qt::Key_Up, 0x26}, {Qt::Key_Right, 0x27}, {Qt::Key_Down, 0x28},
    {Qt::Key_Insert, 0x2D}, {Qt::Key_Delete, 0x2E},
    {Qt::Key_Super_L, 0x5B}, {Qt::Key_Super_R, 0x5C}, {Qt::Key_Menu, 0x5D},
    {Qt::Key_F1, 0x70}, {Qt::Key_F2, 0x71}, {Qt::Key_F3, 0x72}, {Qt::Key_F4, 0x73},
    {Qt::Key_F5, 0x74}, {Qt::Key_F6, 0x75}, {Qt::Key_F7, 0x76}, {Qt::Key_F8, 0x77},
    {Qt::Key_F9, 0x78}, {Qt::Key_F10, 0x79}, {Qt::Key_F11, 0x7A}, {Qt::Key_F12, 0x7B},
    {Qt::Key_0, 0x60, true}, {Qt::Key_1, 0x61, true}, {Qt::Key_2, 0x62, true},
    {Qt::Key_3, 0x63, true}, {Qt::Key_4, 0x64, true}, {Qt::Key_5, 0x65, true},
    {Qt::Key_6, 0x66, true}, {Qt::Key_7, 0x67, true}, {Qt::Key_8, 0x68, true},
    {Qt::Key_9, 0x69, true}, {Qt::Key_Asterisk, 0x6A, true}, {Qt::Key_Plus, 0x6B, true},
    {Qt::Key_Minus, 0x6D, true}, {Qt::Key_Period, 0x6E, true}, {Qt::Key_Comma, 0x6E, true},
    {Qt::Key_Slash, 0x6F, true},
};
// clang-format on

constexpr std::pair<Qt::KeyboardModifier, ReplayKeyCode> kModifiersOfQt[] = {
    {Qt::AltModifier, desktop::kAlt},
    {Qt::ShiftModifier, desktop::kShift},
    {Qt::ControlModifier, desktop::kCtrl}};

// What Shift makes of the characters of an American keyboard.
constexpr std::string_view kWithShift = "!@#$%^&*()_+{}|:\"<>?~";
// Pairs with kWithShift by position, so both strings must keep the same length and order: "!" at 0
// gives "1", and "?" at 19 gives "/".
constexpr std::string_view kWithoutShift = "1234567890-=[]\\;',./`";

// X counts the places of the keyboard from here.
constexpr uint32_t kFirstXKeyCode = 8;
constexpr uint32_t kLastXKeyCode = 255;

const desktop::Key* KeyAtPlaceOf(const QKeyEvent& event) {
  const uint32_t place = event.nativeScanCode();
  // The bounds keep the difference within a uint8_t and above 0: scan code 10 is place 2, and 255
  // is place 247. Events without a usable scan code end here.
  if (place <= kFirstXKeyCode || place > kLastXKeyCode) return nullptr;
  return desktop::KeyAt(static_cast<uint8_t>(place - kFirstXKeyCode));
}

const desktop::Key* KeyWithCharacter(char character) {
  const size_t shifted = kWithShift.find(character);
  if (shifted != std::string_view::npos) character = kWithoutShift[shifted];
  return desktop::KeyWithSymbol(static_cast<uint32_t>(character));
}

ReplayKeyCode VirtualKeyOf(const QKeyEvent& event) {
  const int key = event.key();
  const bool on_keypad = event.modifiers().testFlag(Qt::KeypadModifier);
  for (const SpecialKey& special : kSpecialKeys) {
    // A 5 on the keypad is 0x65. The 5 of the main row fails this test and is found by its place
    // below.
    if (special.key == key && (on_keypad || !special.on_keypad)) return special.virtual_key;
  }
  // Qt's codes for A to Z are the capital letters in ASCII, and so are the virtual keys.
  if (key >= Qt::Key_A && key <= Qt::Key_Z) return static_cast<ReplayKeyCode>(key);

  // Digits, punctuation and the letters of other scripts are known by their place. Punctuation
  // where an American keyboard has a letter must not pass for that letter, which lies elsewhere.
  const bool is_ascii = key > Qt::Key_Space && key <= Qt::Key_AsciiTilde;
  const desktop::Key* found = KeyAtPlaceOf(event);
  // On a French keyboard the comma lies where an American one has M. The place would give M, so
  // the comma is looked up by its character instead. A Cyrillic letter is not ASCII and keeps the
  // key of its place.
  if (is_ascii && (found == nullptr || desktop::IsLetterKey(found->virtual_key))) {
    found = KeyWithCharacter(static_cast<char>(key));
  }
  return found != nullptr ? found->virtual_key : 0;
}

}  // namespace

ReplayKeyCode KeyCodeOf(const QKeyEvent& event) {
  const ReplayKeyCode key = VirtualKeyOf(event);
  // Without this, Ctrl alone would come out as a bare modifier bit and not as 0.
  if (key == 0) return 0;
  // Qt gives Shift+Tab a key of its own, which the table maps to plain Tab. Shift is added here,
  // and does no harm if the event has it too.
  const ReplayKeyCode implied = event.key() == Qt::Key_Backtab ? desktop::kShift : 0;
  return key | implied | ModifierBitsOf(event.modifiers());
}

ReplayKeyCode ModifierBitsOf(Qt::KeyboardModifiers modifiers) {
  ReplayKeyCode bits = 0;
  // Modifiers outside the table, such as the keypad's, are dropped.
  for (const auto& [modifier, bit] : kModifiersOfQt) {
    if (modifiers.testFlag(modifier)) bits |= bit;
  }
  return bits;
}

}  // namespace gui
