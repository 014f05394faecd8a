#include "platform/desktop/keys.h"

#include <algorithm>
#include <utility>

#include "platform/desktop/code_pages.h"

namespace desktop {
namespace {

// clang-format off
constexpr Key kKeys[] = {
    {0x09, 0xFF09, 15, "Tab"},
    {0x0D, 0xFF0D, 28, "Enter", "Return"},
    {0x1B, 0xFF1B, 1, "Escape", "Esc"},
    {0x20, 0x0020, 57, "Space"},
    {0x24, 0xFF50, 102, "Home"},
    {0x23, 0xFF57, 107, "End"},
    {0x25, 0xFF51, 105, "Left"},
    {0x26, 0xFF52, 103, "Up"},
    {0x27, 0xFF53, 106, "Right"},
    {0x28, 0xFF54, 108, "Down"},
    {0x21, 0xFF55, 104, "PgUp", "PageUp"},
    {0x22, 0xFF56, 109, "PgDn", "PageDown"},
    {0x2D, 0xFF63, 110, "Ins", "Insert"},
    {0x08, 0xFF08, 14, "BkSp", "BackSpace"},
    {0x2E, 0xFFFF, 111, "Del", "Delete"},
    {0x70, 0xFFBE, 59, "F1"},
    {0x71, 0xFFBF, 60, "F2"},
    {0x72, 0xFFC0, 61, "F3"},
    {0x73, 0xFFC1, 62, "F4"},
    {0x74, 0xFFC2, 63, "F5"},
    {0x75, 0xFFC3, 64, "F6"},
    {0x76, 0xFFC4, 65, "F7"},
    {0x77, 0xFFC5, 66, "F8"},
    {0x78, 0xFFC6, 67, "F9"},
    {0x79, 0xFFC7, 68, "F10"},
    {0x7A, 0xFFC8, 87, "F11"},
    {0x7B, 0xFFC9, 88, "F12"},
    {'1', '1', 2}, {'2', '2', 3}, {'3', '3', 4}, {'4', '4', 5}, {'5', '5', 6},
    {'6', '6', 7}, {'7', '7', 8}, {'8', '8', 9}, {'9', '9', 10}, {'0', '0', 11},
    {'Q', 'q', 16}, {'W', 'w', 17}, {'E', 'e', 18}, {'R', 'r', 19}, {'T', 't', 20},
    {'Y', 'y', 21}, {'U', 'u', 22}, {'I', 'i', 23}, {'O', 'o', 24}, {'P', 'p', 25},
    {'A', 'a', 30}, {'S', 's', 31}, {'D', 'd', 32}, {'F', 'f', 33}, {'G', 'g', 34},
    {'H', 'h', 35}, {'J', 'j', 36}, {'K', 'k', 37}, {'L', 'l', 38},
    {'Z', 'z', 44}, {'X', 'x', 45}, {'C', 'c', 46}, {'V', 'v', 47}, {'B', 'b', 48},
    {'N', 'n', 49}, {'M', 'm', 50},
    {0xBA, ';', 39}, {0xBB, '=', 13}, {0xBC, ',', 51}, {0xBD, '-', 12}, {0xBE, '.', 52},
    {0xBF, '/', 53}, {0xC0, '`', 41}, {0xDB, '[', 26}, {0xDC, '\\', 43}, {0xDD, ']', 27},
    {0xDE, '\'', 40}, {0xE2, '<', 86},
    // The numeric keypad, then the two system keys and the menu key.
    {0x60, 0xFFB0, 82}, {0x61, 0xFFB1, 79}, {0x62, 0xFFB2, 80}, {0x63, 0xFFB3, 81},
    {0x64, 0xFFB4, 75}, {0x65, 0xFFB5, 76}, {0x66, 0xFFB6, 77}, {0x67, 0xFFB7, 71},
    {0x68, 0xFFB8, 72}, {0x69, 0xFFB9, 73}, {0x6A, 0xFFAA, 55}, {0x6B, 0xFFAB, 78},
    {0x6D, 0xFFAD, 74}, {0x6E, 0xFFAE, 83}, {0x6F, 0xFFAF, 98}, {0x5B, 0xFFEB, 125},
    {0x5C, 0xFFEC, 126}, {0x5D, 0xFF67, 127},
};

constexpr ReplayKeyCode kBackspace = 0x08, kEscape = 0x1B, kPageUp = 0x21, kPageDown = 0x22,
                        kEnd = 0x23, kHome = 0x24, kInsert = 0x2D, kDelete = 0x2E,
                        kF1 = 0x70, kF4 = 0x73;
constexpr ReplayKeyCode kKeysOfPrograms[] = {
    kCtrl | 'A', kCtrl | 'B', kCtrl | 'C', kCtrl | 'F', kCtrl | 'H', kCtrl | 'I', kCtrl | 'N',
    kCtrl | 'O', kCtrl | 'P', kCtrl | 'Q', kCtrl | 'R', kCtrl | 'S', kCtrl | 'T', kCtrl | 'U',
    kCtrl | 'V', kCtrl | 'W', kCtrl | 'X', kCtrl | 'Y', kCtrl | 'Z', kCtrl | kShift | 'S',
    kCtrl | kShift | 'Z',
    kCtrl | kTabKey, kCtrl | kShift | kTabKey, kCtrl | kEnterKey, kCtrl | kBackspace,
    kCtrl | kEscape, kCtrl | kPageUp, kCtrl | kPageDown, kCtrl | kEnd, kCtrl | kHome,
    kCtrl | kInsert, kCtrl | kDelete, kCtrl | kF1, kCtrl | kF4, kCtrl | kAlt | kDelete,
    kAlt | kTabKey, kAlt | kShift | kTabKey, kAlt | kSpaceKey, kAlt | kF4,
};
// clang-format on

constexpr std::pair<ReplayKeyCode, ReplayKeyCode> kOemKeyRanges[] = {
    {0xBA, 0xC0}, {0xDB, 0xDF}, {0xE1, 0xE4}, {0xE6, 0xE6}, {0xE9, 0xF5}};

template <typename Test>
const Key* FirstKey(Test test) {
  const Key* found = std::ranges::find_if(kKeys, test);
  return found == std::end(kKeys) ? nullptr : found;
}

}  // namespace

const Key* KeyWithCode(ReplayKeyCode code) {
  return FirstKey([&](const Key& key) { return key.virtual_key == (code & kVirtualKeyBits); });
}

const Key* KeyNamed(std::string_view name) {
  if (name.empty()) return nullptr;
  return FirstKey([&](const Key& key) {
    return EqualNoCase(key.name, name) || EqualNoCase(key.other_name, name);
  });
}

const Key* KeyWithSymbol(uint32_t symbol) {
  return FirstKey([&](const Key& key) { return key.symbol == symbol; });
}

const Key* KeyAt(uint8_t scan_code) {
  return FirstKey([&](const Key& key) { return key.scan_code == scan_code; });
}

bool IsOemKey(ReplayKeyCode code) {
  const ReplayKeyCode key = code & kVirtualKeyBits;
  return std::ranges::any_of(
      kOemKeyRanges, [&](const auto& range) { return key >= range.first && key <= range.second; });
}

bool IsNeededInPrograms(ReplayKeyCode code) {
  return (code & (kAlt | kCtrl)) == 0 || std::ranges::count(kKeysOfPrograms, code) != 0;
}

}  // namespace desktop
