#include "gui/framework/windows/labels.h"

#include <QApplication>
#include <QEvent>
#include <QIcon>
#include <QPainter>

#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"

namespace gui {
namespace {

class Quiet : public QLabel {
 public:
  Quiet() { Recolour(); }

 protected:
  void changeEvent(QEvent* event) override {
    QLabel::changeEvent(event);
    if (event->type() == QEvent::PaletteChange) Recolour();
  }

 private:
  void Recolour() {
    const QPalette desktop = QApplication::palette();
    const QColor ink =
        QuietColour(desktop.color(QPalette::WindowText), desktop.color(QPalette::Window));
    if (palette().color(QPalette::WindowText) == ink) return;
    QPalette own;
    own.setColor(QPalette::WindowText, ink);
    setPalette(own);
  }
};

class IconPicture : public QWidget {
 public:
  IconPicture(QIcon icon, double lines) : icon_(std::move(icon)), lines_(lines) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  }
  QSize sizeHint() const override { return {Lines(this, lines_), Lines(this, lines_)}; }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    icon_.paint(&painter, rect());
  }

 private:
  QIcon icon_;
  double lines_;
};

QLabel* WithPlainText(QLabel* label, const QString& text) {
  label->setTextFormat(Qt::PlainText);
  label->setText(text);
  label->setTextInteractionFlags(Qt::TextSelectableByMouse);
  label->setFocusPolicy(Qt::NoFocus);
  return label;
}

}  // namespace

QLabel* PlainLabel(const QString& text) { return WithPlainText(new QLabel, text); }

QLabel* QuietLabel(const QString& text) { return WithPlainText(new Quiet, text); }

QWidget* Picture(const QIcon& icon, double lines) { return new IconPicture(icon, lines); }

}  // namespace gui
