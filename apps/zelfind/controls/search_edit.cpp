/*
 * Takes the typed search and shows the address so far. In the field one flag says whether the text
 * is marked; setting it, clearing it and each change of palette bring the text colour into line
 * with it. Key presses are sorted before the line edit sees them, so that some are dropped and
 * others announce an edit that changed nothing. The strip only keeps its text and paints it, cut
 * to the width there is.
 */
#include "apps/zelfind/controls/search_edit.h"

#include <QKeyEvent>
#include <QPainter>

#include "apps/zelfind/texts.h"
#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"

CSearchEdit::CSearchEdit(QWidget* parent) : QLineEdit(parent) {
  constexpr double kOneStepLarger = 1.2;
  setFont(gui::Scaled(font(), kOneStepLarger));
}

void CSearchEdit::SetMark() {
  marked_ = true;
  ChooseTextColour();
}

void CSearchEdit::ClearMark() {
  // The empty palette hands the colours back to those inherited. Without a mark nothing is
  // touched, which spares a needless palette change.
  if (std::exchange(marked_, false)) setPalette({});
}

void CSearchEdit::ChooseTextColour() {
  const QColor red =
      gui::ToneColour(gui::Tone::kError, palette().color(QPalette::Active, QPalette::Base));
  // Ends the recursion: setPalette below sends a PaletteChange, and changeEvent then calls this
  // method again.
  if (palette().color(QPalette::Active, QPalette::Text) == red) return;
  QPalette marked;
  marked.setColor(QPalette::Text, red);
  setPalette(marked);
}

void CSearchEdit::changeEvent(QEvent* event) {
  QLineEdit::changeEvent(event);
  if (marked_ && event->type() == QEvent::PaletteChange) ChooseTextColour();
}

void CSearchEdit::keyPressEvent(QKeyEvent* key) {
  const int code = key->key();
  const bool is_the_pick_lists = code == Qt::Key_Up || code == Qt::Key_Down ||
                                 code == Qt::Key_PageUp || code == Qt::Key_PageDown;
  // The event stays accepted, so these keys reach neither the line edit's own handling nor the
  // parent.
  if (is_the_pick_lists) return;

  // Typing asks for a search even when it leaves the text as it was, after a cancelled one, say.
  const QString before = text();
  QLineEdit::keyPressEvent(key);
  const bool is_typing = code == Qt::Key_Delete || code == Qt::Key_Backspace ||
                         (!key->text().isEmpty() && key->text().front().isPrint());
  // Where the text did change, QLineEdit has sent the signal itself. Backspace in an empty field
  // is a case that needs this one.
  if (is_typing && key->isAccepted() && text() == before) Q_EMIT textEdited(before);
}

CPartialAddrCtrl::CPartialAddrCtrl(QWidget* parent) : QWidget(parent) {
  // With the width ignored, a long address cannot widen the window.
  setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  setAccessibleName(gui::QtText(text::kNameOfPartialAddress));
}

void CPartialAddrCtrl::SetText(const QString& text) {
  text_ = text;
  gui::SetPlainTip(*this, text);
  update();
}

QSize CPartialAddrCtrl::sizeHint() const { return {0, gui::Lines(this, 1.6)}; }

void CPartialAddrCtrl::paintEvent(QPaintEvent*) {
  constexpr double kCornerRadius = 3;
  const int gap = gui::Characters(this, 1), side = gui::Lines(this, 0.9);
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(gui::Tint(gui::Tone::kInformation, palette().color(QPalette::Window)));
  painter.drawRoundedRect(rect(), kCornerRadius, kCornerRadius);

  gui::Icon("geo-alt").paint(&painter, gap, (height() - side) / 2, side, side, Qt::AlignCenter,
                             text_.isEmpty() ? QIcon::Disabled : QIcon::Normal);
  // The text starts behind the sign with a gap on either side of it: a gap of 8 and a side of 14
  // make 30.
  const QRect place = rect().adjusted(side + 2 * gap, 0, -gap, 0);
  painter.setPen(palette().color(QPalette::WindowText));
  painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine,
                   fontMetrics().elidedText(text_, Qt::ElideRight, place.width()));
}
