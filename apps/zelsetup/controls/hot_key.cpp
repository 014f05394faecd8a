#include "apps/zelsetup/controls/hot_key.h"

#include <QKeyEvent>
#include <algorithm>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/editor_host.h"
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
  if (event->type() == QEvent::FocusIn) has_recorded_ = false;
  if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
    if (auto* host = zelsetup::HostOf(this)) host->SetBusy(event->type() == QEvent::FocusIn);
  }
  return QLineEdit::event(event);
}

void KXCHotKey::keyPressEvent(QKeyEvent* event) {
  // Ctrl+Tab may have led here from the tree, and must lead back without becoming the hot key.
  if (event->key() == Qt::Key_Tab || event->key() == Qt::Key_Backtab) {
    zelsetup::EditorHost* const host = zelsetup::HostOf(this);
    if (host != nullptr && event->modifiers().testFlag(Qt::ControlModifier)) {
      host->RunCommand(setup_command::kOtherPane);
    }
    return;
  }

  // Behind a key that was recorded, Ctrl+S saves it instead of taking its place.
  if (has_recorded_ && event->matches(QKeySequence::Save) && !window()->isModal()) {
    if (auto* host = zelsetup::HostOf(this)) return host->RunCommand(setup_command::kSave);
  }

  auto is_among = [&](const auto& keys) { return std::ranges::count(keys, event->key()) != 0; };
  if (!event->modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier)) {
    if (is_among(kClearingKeys)) return Offer({});
    if (is_among(kWindowKeys)) return event->ignore();
  }

  const HotKey pressed = HotKeyOf(gui::KeyCodeOf(*event));
  const bool can_be_written = pressed.key != 0 && CfgTextToKey(CfgFormatHotKey(pressed)) == pressed;
  if (can_be_written && !is_among(kNeverHotKeys)) Offer(pressed);
}

void KXCHotKey::Offer(HotKey pressed) {
  std::string message;
  if (accepts && !accepts(pressed, message)) return gui::Tell(this, gui::ToQt(message));
  SetHotKey(pressed);
  has_recorded_ = true;
}
