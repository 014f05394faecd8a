// The window of a form. It is a plain widget, since a dialog of Qt would take Enter and Esc.
#pragma once

#include <QScrollArea>
#include <vector>

#include "apps/forms/grid.h"

namespace forms {

class Control;
class StatusLine;

class FormWindow : public QWidget {
 public:
  FormWindow(Form& shown_form, const QString& title);

  // While the program is minimised the form is only marked as shown.
  void Show(bool activate);
  // Gives the window its size and its place on the screen, without showing it.
  void Prepare();
  // After a control has come or its text has changed.
  void Rearrange();

  // It has asked the desktop for the keyboard, and the answer is still to come.
  bool AwaitsActivation() const { return awaits_activation_; }

  // Scrolls where the form is taller than the screen.
  void BringIntoView(QWidget& widget);

  Form& form;
  StatusLine* const status_line;  // null for a form without one
  QWidget* const canvas;          // on which the controls stand

 protected:
  bool focusNextPrevChild(bool) override { return false; }
  void showEvent(QShowEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void changeEvent(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;

 private:
  void Measure();
  void PlaceControls();
  QRect PlaceOf(const Control& control) const;
  std::vector<Control*> Foot() const;
  void KeepFootInView();
  void PlaceOnScreen();
  QRect WorkArea() const;

  QScrollArea* const scroller_;
  QWidget* const foot_;  // behind the buttons that stay in view, over what scrolls
  Arrangement arrangement_;
  QPoint base_corner_;  // from where the form's place counts
  bool is_prepared_ = false;
  bool awaits_activation_ = false;
};

}  // namespace forms
