#include "gui/framework/paste/key_parser.h"

#include "gui/framework/paste/forms_extension.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "platform/desktop/code_pages.h"

ReplayKeyCode KXFmxParseKey(const char* text) {
  return gui::KeyParser{gui::TheDesktop().ActiveLayout()}.Parse(kernel::OrEmpty(text));
}

namespace gui {
namespace {

struct ModifierName {
  std::string_view name;
  ReplayKeyCode bit;
};
constexpr ModifierName kModifierNames[] = {{"Alt", desktop::kAlt},
                                           {"Shift", desktop::kShift},
                                           {"Control", desktop::kCtrl},
                                           {"Ctrl", desktop::kCtrl}};

const ModifierName* ModifierAtStart(std::string_view text) {
  for (const ModifierName& modifier : kModifierNames) {
    if (kernel::StartsWithNoCase(text, modifier.name)) return &modifier;
  }
  return nullptr;
}

}  // namespace

KeyParser KeyParser::OfAnyKeyboard() {
  constexpr ReplayKeyCode kSomeKey = 0xFF;
  KeyParser parser;
  for (unsigned character = '!'; character <= UINT8_MAX; ++character) {
    parser.layout.entries.push_back({kSomeKey, desktop::FromAnsi(character)});
  }
  return parser;
}

ReplayKeyCode KeyParser::Parse(std::string_view text) const {
  if (const size_t close = text.find('}'); text.starts_with('{') && close != text.npos) {
    text = text.substr(1, close - 1);
  }

  ReplayKeyCode modifiers = 0;
  while (const ModifierName* modifier = ModifierAtStart(text)) {
    if (!kernel::IsAmong(kernel::CharAt(text, modifier->name.size()), "+-")) return 0;
    modifiers |= modifier->bit;
    text.remove_prefix(modifier->name.size() + 1);
  }

  ReplayKeyCode key = 0;
  if (text.size() != 1) {
    if (const desktop::Key* named = desktop::KeyNamed(text)) key = named->virtual_key;
  } else if ((modifiers & (desktop::kAlt | desktop::kCtrl)) != 0 && kernel::IsAnyLetter(text[0])) {
    key = static_cast<uint8_t>(kernel::ToUpper(text[0]));
  } else {
    key = KeyFor(text[0]);
  }
  return key != 0 ? key | modifiers : 0;
}

ReplayKeyCode KeyParser::KeyFor(char character) const {
  // The virtual keys of Backspace, Tab, Enter and Escape are their characters.
  if (kernel::IsAmong(character, "\b\t\r\x1B")) return character;
  return layout.KeyFor(desktop::FromAnsi(InTypedCase(character)));
}

char KeyParser::InTypedCase(char character) const {
  if (!inverts_case) return character;
  const char capital = kernel::ToUpper(character);
  return capital != character ? capital : kernel::ToLower(character);
}

}  // namespace gui
