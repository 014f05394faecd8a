/*
 * Lays out the frame common to the pages and handles the keys, focus and mouse wheel for the
 * controls that derived pages put into it. The constructor makes the body first, and the page
 * fills it afterwards. PrepareForKeys, TakeFocus and TakeMnemonic search the finished page for its
 * controls, so they find only what has been added by then.
 */
#include "apps/zelsetup/window/cfg_view.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QEvent>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QVBoxLayout>

#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/labels.h"

// Starts with the widget itself and follows the parents, also from a dialog to the window that
// owns it. The cast is dynamic because EditorHost is not a widget class.
zelsetup::EditorHost* zelsetup::HostOf(QWidget* widget) {
  for (; widget != nullptr; widget = widget->parentWidget()) {
    if (auto* host = dynamic_cast<EditorHost*>(widget)) return host;
  }
  return nullptr;
}

CCfgView::CCfgView(zelsetup::EditorHost& host, int id, gui::TextId title, gui::TextId help)
    : host_(host), info_area_(new KXCInfoArea(this, help)) {
  gui::SetControlId(this, id);
  setAccessibleName(gui::QtText(title));
  QLabel* heading = gui::PlainLabel(accessibleName());
  heading->setFont(gui::Scaled(font(), 1.4, true));

  auto* content = new QWidget;
  body_ = new QVBoxLayout(content);
  body_->setContentsMargins({});
  QScrollArea* scroller = gui::NewScroller(this);
  scroller->setWidget(content);
  // Controls keep their distance from the scroll bar, while there is one.
  connect(scroller->verticalScrollBar(), &QScrollBar::rangeChanged, this, [this](int, int most) {
    body_->setContentsMargins(0, 0, most > 0 ? gui::Characters(this, 1) : 0, 0);
  });

  auto* layout = new QVBoxLayout(this);
  layout->setSpacing(gui::Lines(this, 0.6));
  layout->addWidget(heading);
  // Only the scroller stretches, so the heading and the information area stay in place while the
  // body moves between them.
  layout->addWidget(scroller, 1);
  layout->addWidget(info_area_);
}

void CCfgView::SpreadOutBody() { body_->setSpacing(gui::Lines(this, 0.9)); }

// Whoever scrolls the page must not change the settings that pass under the pointer.
void CCfgView::KeepWheelForPage(QWidget* control) {
  if (qobject_cast<QComboBox*>(control) == nullptr && qobject_cast<QSlider*>(control) == nullptr)
    return;
  // Strong focus means Tab and click but not the wheel. If turning the wheel could give a control
  // the focus, the filter below would then let it change the value.
  control->setFocusPolicy(Qt::StrongFocus);
  control->installEventFilter(this);
}

bool CCfgView::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() != QEvent::Wheel || static_cast<QWidget*>(receiver)->hasFocus()) return false;
  // Both steps are needed: the result true keeps the event from the control, and ignoring it makes
  // Qt offer it to the parents, up to the scroller.
  event->ignore();
  return true;
}

void CCfgView::PrepareForKeys() {
  for (auto* button : findChildren<QPushButton*>()) button->setAutoDefault(true);
  for (auto* choice : findChildren<QRadioButton*>()) {
    // Leaves only the chosen button in the Tab order; the others can still be clicked.
    if (!choice->isChecked()) choice->setFocusPolicy(Qt::ClickFocus);
  }
}

void CCfgView::TakeFocus() {
  // The focus chain is a ring through the whole window. The loop ends when it is back at the page,
  // and controls outside the page are passed over.
  for (QWidget* control = nextInFocusChain(); control != this;
       control = control->nextInFocusChain()) {
    const bool takes_focus = (control->focusPolicy() & Qt::TabFocus) != 0 && control->isEnabled();
    // Asks for visibility relative to the page, which itself need not be on the screen yet.
    if (takes_focus && isAncestorOf(control) && control->isVisibleTo(this)) {
      return control->setFocus(Qt::TabFocusReason);
    }
  }
}

// Buttons are tried before labels. Hidden and disabled controls are passed over, so a letter they
// share with a usable control still reaches that one.
bool CCfgView::TakeMnemonic(const QKeySequence& key) {
  auto is_usable = [](const QWidget* control) {
    return control->isEnabled() && control->isVisible();
  };
  for (QAbstractButton* button : findChildren<QAbstractButton*>()) {
    if (button->shortcut() != key || !is_usable(button)) continue;
    button->animateClick();
    return true;
  }
  for (const QLabel* label : findChildren<QLabel*>()) {
    QWidget* control = label->buddy();
    if (!control || !is_usable(control) || QKeySequence::mnemonic(label->text()) != key) continue;
    control->setFocus(Qt::ShortcutFocusReason);
    return true;
  }
  return false;
}

// The label has no parent yet; the caller must put it into a layout. The control also gets the
// caption as its accessible name, without the mark for the underlined letter.
QLabel* CCfgView::Caption(gui::TextId caption, QWidget* control) {
  auto* label = new QLabel(gui::QtText(caption));
  label->setBuddy(control);
  control->setAccessibleName(gui::WithoutMnemonic(label->text()));
  return label;
}
