/*
 * Lays out one row in the status bar: a message that stretches, and two panes for engine and
 * matches. The message shares its place with a Stop button and a moving bar, and BeginBusy and
 * EndBusy swap the two by hiding one and showing the other. Texts set meanwhile are stored in the
 * hidden message, so they are there when it returns.
 */
#include "apps/zelfind/controls/status_bar.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>

#include "apps/zelfind/texts.h"
#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"

namespace {

// Wide enough for each of the texts, so that the panes do not move as they change.
QLabel* PaneFor(std::initializer_list<QString> texts) {
  // Made without a parent; the layout that takes it in gives it one, and with that an owner.
  auto* pane = new QLabel;
  pane->setTextFormat(Qt::PlainText);
  pane->setAlignment(Qt::AlignCenter);
  int width = 0;
  for (const QString& words : texts) {
    width = std::max(width, pane->fontMetrics().horizontalAdvance(words));
  }
  pane->setMinimumWidth(width + gui::Characters(pane, 1));
  return pane;
}

}  // namespace

// The message, cut at its end when it must be; with a severity, beside its sign and on a tint.
class KXCStatusBarCtrl::Banner : public QWidget {
 public:
  void Show(const QString& message, Style style) {
    message_ = message;
    // Without words there is no style either, or an empty tinted strip with a sign would be
    // painted.
    style_ = message.isEmpty() ? kPlain : style;
    setAccessibleName(message);
    gui::SetPlainTip(*this, message);
    update();
  }
  const QString& Message() const { return message_; }

 protected:
  void paintEvent(QPaintEvent*) override {
    constexpr double kCornerRadius = 3;
    const int gap = gui::Characters(this, 1), side = gui::Lines(this, 0.9);
    QPainter painter(this);
    QRect place = rect().adjusted(gap, 0, -gap, 0);
    if (style_ != kPlain) {
      const gui::Tone tone = style_ == kInformation ? gui::Tone::kInformation : gui::Tone::kWarning;
      painter.setRenderHint(QPainter::Antialiasing);
      painter.setPen(Qt::NoPen);
      painter.setBrush(gui::Tint(tone, palette().color(QPalette::Window)));
      painter.drawRoundedRect(rect(), kCornerRadius, kCornerRadius);
      gui::ToneIcon(tone).paint(&painter, gap, (height() - side) / 2, side, side);
      // The text makes room for the sign: its left edge moves from one gap to two gaps and the
      // sign's side.
      place.adjust(side + gap, 0, 0, 0);
    }
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine,
                     fontMetrics().elidedText(message_, Qt::ElideRight, place.width()));
  }

 private:
  QString message_;
  Style style_ = kPlain;
};

KXCStatusBarCtrl::KXCStatusBarCtrl(QWidget* parent)
    : QStatusBar(parent),
      message_(new Banner),
      activity_(new QWidget),
      stop_(new QPushButton(gui::Icon("stop-circle"), gui::QtText(text::kButtonStop))),
      engine_(PaneFor({gui::QtText(text::kPaneSingleLine), gui::QtText(text::kPaneTypedown)})),
      matches_(PaneFor({gui::QtText(text::kPaneMatches, 9999), gui::QtText(text::kPaneTooMany)})) {
  auto* bar = new QProgressBar;
  // An empty range makes Qt show a bar that moves without telling any progress.
  bar->setRange(0, 0);
  bar->setTextVisible(false);
  bar->setFixedHeight(gui::Lines(this, 0.4));
  bar->setAccessibleName(gui::QtText(text::kNameOfActivity));
  auto* busy = new QHBoxLayout(activity_);
  busy->setContentsMargins({});
  busy->addWidget(stop_);
  busy->addWidget(bar, 1);
  // The callback is looked up at the click, so the owner may set or change it after construction.
  connect(stop_, &QPushButton::clicked, [this] {
    if (on_stop) gui::Guarded(on_stop);
  });

  // The bar has the button's height at all times, or the list above would jump.
  auto* panes = new QWidget;
  panes->setFixedHeight(stop_->sizeHint().height());
  auto* row = new QHBoxLayout(panes);
  row->setContentsMargins({});
  // Both have the same stretch and one of them is hidden, so the other gets the whole place.
  row->addWidget(message_, 1);
  row->addWidget(activity_, 1);
  row->addWidget(engine_);
  row->addWidget(matches_);
  addPermanentWidget(panes, 1);
  activity_->hide();
}

void KXCStatusBarCtrl::SetPaneText(Pane pane, const QString& text, Style style) {
  // Also works while the message is hidden: Show only stores and asks for a repaint.
  if (pane == kMessage) return message_->Show(text, style);
  QLabel* label = pane == kEngine ? engine_ : matches_;
  label->setText(text);
  // An empty pane leaves its room to the message, which is longest beside a final address.
  label->setVisible(!text.isEmpty());
}

QString KXCStatusBarCtrl::PaneText(Pane pane) const {
  return pane == kMessage ? message_->Message() : (pane == kEngine ? engine_ : matches_)->text();
}

void KXCStatusBarCtrl::BeginBusy() {
  // Hidden before the other is shown, so that the two do not share the row for a moment. EndBusy
  // keeps the same order.
  message_->hide();
  activity_->show();
}

void KXCStatusBarCtrl::EndBusy() {
  activity_->hide();
  message_->show();
}

// isHidden tells what BeginBusy and EndBusy did. isVisible would also be false while the window
// around it is not shown.
QWidget* KXCStatusBarCtrl::StopButton() const { return activity_->isHidden() ? nullptr : stop_; }
