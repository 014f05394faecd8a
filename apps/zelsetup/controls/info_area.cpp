/*
 * Shows one help text at a time, chosen by mouse and focus. Bind stores a text per control and
 * installs an event filter: Enter shows that control's text, Leave falls back to the focused
 * control's, and focus changes in the application are followed too. TextOf finds the text for a
 * widget, and ShowText copies it into text_, which paintEvent draws. The height is measured over
 * the page's text and the bound ones, so Bind asks for a new layout.
 */
#include "apps/zelsetup/controls/info_area.h"

#include <QApplication>
#include <QLayout>
#include <QPainter>
#include <algorithm>

#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"
#include "kernel/program/language.h"

namespace {

constexpr uint16_t kAmericanEnglish = 1;
constexpr double kInfoPadding = 0.45;  // in lines
constexpr int kInfoTextFlags = Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap;

// The help texts that Americans spell otherwise.
constexpr gui::TextId kAmericanTexts[] = {
    {help::kCapitalisationPage.number,
     "Use this screen to choose which address elements are capitalized."}};

QString HelpText(gui::TextId id) {
  const auto* american = std::ranges::find(kAmericanTexts, id.number, &gui::TextId::number);
  const bool differs =
      KXCurrentLanguage() == kAmericanEnglish && american != std::end(kAmericanTexts);
  return gui::QtText(differs ? *american : id);
}

}  // namespace

KXCInfoArea::KXCInfoArea(QWidget* page, gui::TextId page_text)
    : QWidget(page), page_text_(HelpText(page_text)), text_(page_text_) {
  gui::SetControlId(this, kId);
  QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
  // Layouts ask heightForWidth only when the size policy says so.
  policy.setHeightForWidth(true);
  setSizePolicy(policy);
  page->setAccessibleDescription(page_text_);

  connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* focus) {
    // Focus on a control without a text leaves the current one standing; it does not bring back
    // the page's text.
    if (const QString* text = TextOf(focus)) ShowText(text);
  });
}

void KXCInfoArea::Bind(QWidget* control, gui::TextId text) {
  control->setAccessibleDescription(texts_[control] = HelpText(text));
  control->installEventFilter(this);
  // When destroyed is emitted only the QObject part is left, so the map is keyed by QObject
  // pointers. Erasing here keeps TextOf from matching a later widget at the same address.
  connect(control, &QObject::destroyed, this, [this](QObject* gone) { texts_.erase(gone); });
  updateGeometry();
}

void KXCInfoArea::Bind(QWidget* control, int id, gui::TextId text) {
  gui::SetControlId(control, id);
  Bind(control, text);
}

void KXCInfoArea::FitDialog() {
  const QLayout* content = window()->layout();
  const int width = std::max(content->totalMinimumSize().width(), gui::Characters(this, 66));
  window()->setMinimumSize(width, content->totalMinimumHeightForWidth(width));
}

// Climbs the parents, so a part such as the field inside a combo box finds the text of the nearest
// bound control.
const QString* KXCInfoArea::TextOf(const QWidget* control) const {
  for (; control != nullptr; control = control->parentWidget()) {
    if (const auto found = texts_.find(control); found != texts_.end()) return &found->second;
  }
  return nullptr;
}

void KXCInfoArea::ShowText(const QString* text) {
  text_ = text != nullptr ? *text : page_text_;
  update();
}

bool KXCInfoArea::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::Enter) ShowText(TextOf(static_cast<QWidget*>(receiver)));
  if (event->type() == QEvent::Leave) ShowText(TextOf(QApplication::focusWidget()));
  // The control must still get the event itself.
  return false;
}

QMargins KXCInfoArea::TextMargins() const {
  const int padding = gui::Lines(this, kInfoPadding);
  // From the left: padding, icon, padding. With a padding of 9 and a line of 20 the text starts at
  // 38.
  return {2 * padding + gui::Lines(this, 1), padding, padding, padding};
}

int KXCInfoArea::heightForWidth(int width) const {
  const QMargins margins = TextMargins();
  const QRect room = QRect(0, 0, width, QWIDGETSIZE_MAX).marginsRemoved(margins);
  auto height_of = [&](const QString& text) {
    return fontMetrics().boundingRect(room, kInfoTextFlags, text).height();
  };
  // At least two lines. Margins and flags are the ones paintEvent uses; if they differed, the
  // measured height might not hold the text.
  int height = std::max(2 * fontMetrics().lineSpacing(), height_of(page_text_));
  for (const auto& [control, text] : texts_) height = std::max(height, height_of(text));
  return height + margins.top() + margins.bottom();
}

QSize KXCInfoArea::sizeHint() const {
  const int width = gui::Characters(this, 60);
  return {width, heightForWidth(width)};
}

void KXCInfoArea::paintEvent(QPaintEvent*) {
  const int padding = gui::Lines(this, kInfoPadding), side = gui::Lines(this, 1);
  const QColor ground = gui::Tint(gui::Tone::kInformation, palette().color(QPalette::Window));

  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(ground);
  painter.drawRoundedRect(rect(), padding / 2.0, padding / 2.0);
  gui::ToneIcon(gui::Tone::kInformation).paint(&painter, padding, padding, side, side);
  painter.setPen(gui::QuietColour(palette().color(QPalette::WindowText), ground));
  painter.drawText(rect().marginsRemoved(TextMargins()), kInfoTextFlags, text_);
}
