// Turns the names of keys, such as "Alt+Q" or "{PgDn}", and characters into key codes.
#pragma once

#include <string_view>

#include "platform/desktop/desktop.h"

// Uses the layout that is active now, and gives 0 for what has no key.
ReplayKeyCode KXFmxParseKey(const char* text);

namespace gui {

// The same for one layout, read once.
struct KeyParser {
  // For keys that are pressed elsewhere: each character is some key.
  static KeyParser OfAnyKeyboard();

  desktop::Layout layout;
  bool inverts_case = false;

  ReplayKeyCode Parse(std::string_view text) const;
  // Only a key by itself or with Shift will do.
  ReplayKeyCode KeyFor(char character) const;
  char InTypedCase(char character) const;
};

}  // namespace gui
