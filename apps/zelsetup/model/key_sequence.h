// Keys as texts: the sequences that are typed around a pasted address, and hot keys.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desktop/keys.h"

namespace zelsetup {

struct HotKey {
  // Bits of `modifiers`.
  static constexpr uint16_t kShift = 1, kCtrl = 2, kAlt = 4;

  uint16_t key = 0;  // a virtual key (platform/desktop/keys.h); 0: none
  uint16_t modifiers = 0;

  friend bool operator==(const HotKey&, const HotKey&) = default;
};

ReplayKeyCode CodeOf(HotKey hot_key);

// The keys of a sequence as a value in the configuration, and back. Blanks outside braces are
// written "{Space}", since a value loses those at its ends.
std::string ValueOfKeys(std::string_view keys);
std::string KeysOfValue(std::string_view value);

}  // namespace zelsetup

// "ALT+CTRL+F2". Empty for no key.
std::string CfgFormatHotKey(zelsetup::HotKey hot_key);
// The other way round, in any case and with blanks around the parts.
zelsetup::HotKey CfgTextToKey(std::string_view written);
// A key as sequences have it: "A", "{Enter}", "{Ctrl-C}"; empty for a key without a name. Returns
// whether it is a token in braces.
bool CfgKeyToText(uint16_t key, std::string& out, bool ctrl, bool shift, bool alt);

struct KXKeySequence {
  enum Kind : int32_t {
    kPasteSelect = 0,  // before every line that has no sequence of its own
    kPasteLine = 1,    // after every such line
    kPasteHeader = 2,
    kPasteFooter = 3,
    kBeforeLine = 4,  // of one line
    kAfterLine = 5,
    kPasteKeyBegin = 6,
    kPasteKeyEnd = 7,
  };

  // The key in a layout's section; only kBeforeLine and kAfterLine need the line, counted from 0.
  std::string Key(int line_index = -1) const;
  std::string Value() const { return zelsetup::ValueOfKeys(text); }
  std::string FormatKeyLine(int line_index = -1) const { return Key(line_index) + "=" + Value(); }
  void SetFromValue(std::string_view value) { text = zelsetup::KeysOfValue(value); }
  bool IsEqual(const KXKeySequence& other) const {
    return kind == other.kind && text == other.text;
  }

  Kind kind;
  std::string text = {};  // with real blanks
  // Of a value with several lines. The editor shows only the first, and keeps these behind it.
  std::vector<std::string> further_lines = {};
};
