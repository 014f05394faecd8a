// The base of every page in the right half of the main window: a title, a body that scrolls when
// the window is small, and the information area. A page is made when its item in the tree is
// selected, for the configuration's current data mapping and layout. The main window calls Store
// before it saves, closes or removes the page; destructors store nothing.
#pragma once

#include <QWidget>

#include "apps/zelsetup/controls/info_area.h"
#include "apps/zelsetup/window/editor_host.h"

class QLabel;
class QVBoxLayout;

class CCfgView : public QWidget {
 public:
  // The page's number chooses its page of help (window/help_topics.h).
  CCfgView(zelsetup::EditorHost& host, int id, gui::TextId title, gui::TextId help);

  // Puts what the controls show into the configuration. It may be called any number of times.
  virtual void Store() {}
  // The configuration has changed under the page, which shows it anew without storing. Only the
  // pages on which a command of the Layout menu works need it.
  virtual void Reload() {}
  // Advanced Mode was switched, or the installed data have changed. Edits on the page stay.
  virtual void Update() {}

  // Once all controls are there: Enter presses the button that has the focus, which Qt leaves to
  // dialogs, and Tab leads to the chosen one of several choices.
  void PrepareForKeys();
  // Gives the focus to the first control that takes it.
  void TakeFocus();
  // Works the control with this underlined letter. False when there is none.
  bool TakeMnemonic(const QKeySequence& key);

 protected:
  zelsetup::EditorHost& Host() const { return host_; }
  CCfgConfiguration& Configuration() const { return host_.Configuration(); }
  KXCInfoArea& InfoArea() const { return *info_area_; }
  // Where the page's controls go.
  QVBoxLayout& Body() const { return *body_; }
  // For a page made of group boxes, whose titles must not cling to the box above.
  void SpreadOutBody();

  // A label whose underlined letter leads to the control.
  static QLabel* Caption(gui::TextId caption, QWidget* control);
  // Gives a control its number and its text in the information area.
  template <typename Control>
  Control* Bound(Control* control, int id, gui::TextId help) {
    KeepWheelForPage(control);
    return info_area_->Bound(control, id, help);
  }

  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  void KeepWheelForPage(QWidget* control);

  zelsetup::EditorHost& host_;
  KXCInfoArea* info_area_;
  QVBoxLayout* body_;
};
