/*
 * Collects the letters and digits pressed while Ctrl and Shift are both down, and compares them
 * without regard to case with the beginnings of the candidate codes. The typed text grows from one
 * call of Feed to the next and is dropped as soon as a modifier is pressed or let go.
 */
#include "apps/zelfind/controls/shortcut_matcher.h"

#include <QKeyEvent>

#include "kernel/text/text.h"

namespace {

// The letter or digit of a key, or NUL.
char CharacterOf(const QKeyEvent& key) {
  const int code = key.key();
  if ((code >= 'A' && code <= 'Z') || (code >= '0' && code <= '9')) return static_cast<char>(code);

  // With Shift held the digits arrive as punctuation, so they are told by their place.
  constexpr std::string_view kDigitRow = "1234567890";
  constexpr uint32_t kScanCodeOfOne = 10;
  // Unsigned, so a scan code below 10 wraps to a huge number and the one comparison refuses it
  // too. Code 11 gives place 1, the digit 2.
  const uint32_t place = key.nativeScanCode() - kScanCodeOfOne;
  return place < kDigitRow.size() ? kDigitRow[place] : '\0';
}

}  // namespace

void CShortcutMatcher::SetCandidates(const std::vector<std::string>& data_sets) {
  constexpr size_t kUsualCodeLength = 3;
  candidates_.clear();
  for (const std::string& line : data_sets) {
    const size_t comma = line.find(',');
    candidates_.push_back(line.substr(0, comma != line.npos ? comma : kUsualCodeLength));
  }
}

std::string CShortcutMatcher::Feed(const QKeyEvent& key) {
  const bool are_held = key.modifiers().testFlags(Qt::ControlModifier | Qt::ShiftModifier);
  if (!are_held || key.key() == Qt::Key_Control || key.key() == Qt::Key_Shift) {
    Reset();
    return {};
  }
  const char character = CharacterOf(key);
  if (key.type() != QEvent::KeyPress || character == '\0') return {};

  // A key held down adds its letter once, but still gets the current answer.
  if (!key.isAutoRepeat()) typed_ += character;
  if (candidates_.empty()) return typed_;
  std::string match;
  for (const std::string& code : candidates_) {
    // A second hit turns the answer into kAmbiguous, and further ones leave it so. With DEU and
    // DNK, D is ambiguous and DE gives DEU.
    if (kernel::StartsWithNoCase(code, typed_)) match = match.empty() ? code : kAmbiguous;
  }
  return match;
}
