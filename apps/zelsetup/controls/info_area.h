// The strip at the foot of a page or dialog that explains the control under the mouse or, failing
// that, the one with the focus. Its texts stand in help_texts.def.
#pragma once

#include <QWidget>
#include <map>

#include "gui/framework/base/texts.h"

// A text's number in language files is this and its index.
#define ZEL_HELP(name, index, english) ZEL_TEXT(name, 31000 + (index), english)
namespace help {
#include "apps/zelsetup/help_texts.def"
}
#undef ZEL_HELP

class KXCInfoArea : public QWidget {
 public:
  static constexpr int kId = 1077;

  // The page's own text shows while no control has a claim.
  KXCInfoArea(QWidget* page, gui::TextId page_text);

  // The text is also the control's description for screen readers. It covers the control's parts.
  void Bind(QWidget* control, gui::TextId text);
  // Gives the control its number as well.
  template <typename Control>
  Control* Bound(Control* control, int id, gui::TextId text) {
    Bind(control, id, text);
    return control;
  }

  // For a dialog, once it is laid out. Qt would let it shrink until wrapped texts squeeze the rest.
  void FitDialog();

  const QString& Text() const { return text_; }

  // High enough for the longest of its texts, so that the page does not move with the mouse.
  int heightForWidth(int width) const override;
  QSize sizeHint() const override;

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  void Bind(QWidget* control, int id, gui::TextId text);
  const QString* TextOf(const QWidget* control) const;
  void ShowText(const QString* text);
  QMargins TextMargins() const;

  const QString page_text_;
  QString text_;
  std::map<const QObject*, QString> texts_;
};
