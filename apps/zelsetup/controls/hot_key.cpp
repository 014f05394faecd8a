#include "apps/zelsetup/controls/hot_key.h"

#include <QKeyEvent>
#include <algorithm>

#include "apps/zelsetup/texts.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/keys.h"
#include "gui/framework/qt/text.h"

using zelsetup::HotKey;

namespace {

constexpr Qt::Key kNeverHotKeys[] = {Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down};
// Without Ctrl or Alt these are meant for the field itself, or for its window.
constexpr Qt::Key kClearingKeys[] = {Qt::Key_Backspace, Qt::Key_Delete};
constexpr Qt::Key kWindowKeys[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Escape, Qt::Key_Space};

// A key alone, or with Shift alone, would be missed in every other program.
HotKey HotKeyOf(ReplayKeyCode code) {
  HotKey hot_key{.key = static_cast<uint16_t>(code & desktop::kVirtualKeyBits)};
  if ((code & (desktop::kAlt | desktop::kCtrl)) == 0) code = desktop::kCtrl;
  if ((code & desktop::kAlt) != 0) hot_key.modifiers |= HotKey::kAlt;
  if ((code & desktop::kCtrl) != 0) hot_key.modifiers |= HotKey::kCtrl;
  if ((code & desktop::kShift) != 0) hot_key.modifiers |= HotKey::kShift;
  return hot_key;
}

}  // namespace

KXCHotKey::KXCHotKey() {
  setPlaceholderText(gui::QtText(text::kNoHotKey));
  setContextMenuPolicy(Qt::NoContextMenu);
  setAcceptDrops(false);
  setAttribute(Qt::WA_InputMethodEnabled, false);
  // The middle mouse button would still paste.
  connect(this, &QLineEdit::textEdited, this, [this] { SetHotKey(hot_key_); });
}

void KXCHotKey::SetHotKey(HotKey hot_key) {
  hot_key_ = hot_key;
  setText(gui::ToQt(CfgFormatHotKey(hot_key)));
}

bool KXCHotKey::event(QEvent* event) {
  if (event->type() == QEvent::ShortcutOverride) {
    event->accept();
    return true;
  }
  return QLineEdit::event(event);
}

void KXCHotKey::keyPressEvent(QKeyEvent* event) {
  auto is_among = [&](const auto& keys) { return std::ranges::count(keys, event->key()) != 0; };
  if (!event->modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier)) {
    if (is_among(kClearingKeys)) return Offer({});
    if (is_among(kWindowKeys)) return event->ignore();
  }

  const HotKey pressed = HotKeyOf(gui::KeyCodeOf(*event));
  const bool can_be_written = pressed.key != 0 && CfgTextToKey(CfgFormatHotKey(pressed)) == pressed;
  if (can_be_written && !is_among(kNeverHotKeys)) return Offer(pressed);
  // A key without a text may be the first half of a combination, or switch the keyboard.
  if (!event->text().isEmpty()) gui::Tell(this, gui::QtText(text::kNoKeyForHotKeys));
}

void KXCHotKey::Offer(HotKey pressed) {
  std::string message;
  if (accepts && !accepts(pressed, message)) return gui::Tell(this, gui::ToQt(message));
  SetHotKey(pressed);
}
