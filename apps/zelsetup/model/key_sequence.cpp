/*
 * Translates keys to text and back in two notations: hot keys joined by "+", and paste sequences
 * in which named keys stand in braces. Both take their names from the desktop key table, while
 * letters and digits stand for themselves. ValueOfKeys and KeysOfValue convert whole sequences for
 * storage, and KXKeySequence::Key supplies the name under which one is stored.
 */
#include "apps/zelsetup/model/key_sequence.h"

#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "platform/desktop/keys.h"

using zelsetup::HotKey;

namespace {

constexpr std::string_view kSpaceToken = "{Space}";

struct Modifier {
  uint16_t bit;
  ReplayKeyCode code;
  std::string_view name;
};
// The order here is the order of writing: Ctrl and Alt with F2 give "ALT+CTRL+F2", however they
// were entered.
constexpr Modifier kModifiers[] = {{HotKey::kAlt, desktop::kAlt, "ALT"},
                                   {HotKey::kCtrl, desktop::kCtrl, "CTRL"},
                                   {HotKey::kShift, desktop::kShift, "SHIFT"}};

// By KXKeySequence::Kind.
constexpr const char* kSequenceKeys[] = {"PasteSelect",   "PasteLine",   "PasteHeader",
                                         "PasteFooter",   "PasteSelect", "PasteLine",
                                         "PasteKeyBegin", "PasteKeyEnd"};

std::string_view NameOfKey(uint16_t key) {
  const desktop::Key* const row = desktop::KeyWithCode(key);
  return row != nullptr ? row->name : "";
}

std::string BareKeyText(uint16_t key) {
  const bool is_character = desktop::IsLetterKey(key) || (key >= '0' && key <= '9');
  return is_character ? std::string(1, static_cast<char>(key)) : std::string(NameOfKey(key));
}

uint16_t KeyOfText(std::string_view part) {
  if (part.empty()) return 0;
  // The table comes first, because "F2" would otherwise count as the letter "F".
  if (const desktop::Key* row = desktop::KeyNamed(part)) return row->virtual_key;
  // The codes of small letters are those of other keys: "q" would be F2.
  return static_cast<uint8_t>(part.size() == 1 ? kernel::ToUpper(part[0]) : part[0]);
}

uint16_t ModifierNamed(std::string_view part) {
  for (const Modifier& modifier : kModifiers) {
    if (kernel::EqualNoCase(part, modifier.name)) return modifier.bit;
  }
  return 0;
}

}  // namespace

std::string CfgFormatHotKey(HotKey hot_key) {
  std::string written;
  // Modifiers without a key are no hot key and give an empty text.
  if (hot_key.key == 0) return written;
  for (const Modifier& modifier : kModifiers) {
    if (hot_key.modifiers & modifier.bit) written.append(modifier.name).append("+");
  }
  return written + BareKeyText(hot_key.key);
}

HotKey CfgTextToKey(std::string_view written) {
  HotKey hot_key;
  for (const std::string_view part : kernel::Split(written, '+')) {
    const uint16_t bit = ModifierNamed(part);
    // The first part that is no modifier is the key and ends the reading. "ALT+CTRL+F2" collects
    // 4, then 4 | 2 = 6, and returns with F2.
    if (bit == 0) return {KeyOfText(part), hot_key.modifiers};
    hot_key.modifiers |= bit;
  }
  return hot_key;
}

bool CfgKeyToText(uint16_t key, std::string& out, bool ctrl, bool shift, bool alt) {
  // In a sequence the space bar is a blank like any other, which the caller adds.
  out = key != desktop::kSpaceKey ? BareKeyText(key) : "";
  // Shift alone makes no token of a character without a name in the table. A key without any text
  // stays empty, even with Ctrl.
  const bool is_token = !out.empty() && (ctrl || alt || !NameOfKey(key).empty());
  if (is_token) {
    out = kernel::Format("{%s%s%s%s}", ctrl ? "Ctrl-" : "", shift ? "Shift-" : "",
                         alt ? "Alt-" : "", out.c_str());
  }
  return is_token;
}

std::string KXKeySequence::Key(int line_index) const {
  // The cast turns a negative kind into a huge number, so one comparison covers both ends of the
  // table.
  if (static_cast<size_t>(kind) >= std::size(kSequenceKeys)) return "PasteLineInvalid";
  // Lines are numbered from 1 in the keys: index 0 gives "PasteSelect1", while the sequence for
  // the other lines is plain "PasteSelect".
  const bool of_line = kind == kBeforeLine || kind == kAfterLine;
  return kSequenceKeys[kind] + (of_line ? std::to_string(line_index + 1) : "");
}

ReplayKeyCode zelsetup::CodeOf(HotKey hot_key) {
  ReplayKeyCode code = hot_key.key;
  for (const Modifier& modifier : kModifiers) {
    if (hot_key.modifiers & modifier.bit) code |= modifier.code;
  }
  return code;
}

std::string zelsetup::ValueOfKeys(std::string_view keys) {
  std::string value;
  bool in_braces = false;
  for (const char character : keys) {
    if (character == '{' || character == '}') in_braces = character == '{';
    // A blank within braces belongs to the token and stays: "A {Ctrl-C}" becomes
    // "A{Space}{Ctrl-C}".
    if (character == ' ' && !in_braces) {
      value += kSpaceToken;
    } else {
      value += character;
    }
  }
  return value;
}

std::string zelsetup::KeysOfValue(std::string_view value) {
  std::string keys;
  while (!value.empty()) {
    // The token is recognised in any case, so "{space}" is a blank too.
    const bool is_space = kernel::StartsWithNoCase(value, kSpaceToken);
    keys += is_space ? ' ' : value.front();
    value.remove_prefix(is_space ? kSpaceToken.size() : 1);
  }
  return keys;
}
