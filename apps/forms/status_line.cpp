#include "apps/forms/status_line.h"

#include <QPainter>
#include <algorithm>

#include "apps/forms/form_window.h"
#include "apps/forms/metrics.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"

namespace forms {
namespace {

constexpr size_t kLongestStatus = 198;
constexpr uint16_t kStatusKindBits = 0xF0;
constexpr double kRuleStrength = 0.15;

// The form whose text lasts. It is only ever compared.
const Form* status_holder = nullptr;

}  // namespace

StatusLine::StatusLine(QWidget* window) : QLabel(window) { setTextFormat(Qt::PlainText); }

int StatusLine::Height() const { return TheMetrics().pitch; }

void StatusLine::Set(uint16_t kind, const QString& status) {
  kind_ = kind & kStatusKindBits;
  setText(status);
  // Long work may follow, during which nothing else is painted.
  repaint();
}

bool StatusLine::IsBanner() const { return kind_ == kWarningStatus || kind_ == kQuestionStatus; }

void StatusLine::paintEvent(QPaintEvent*) {
  const Metrics& metrics = TheMetrics();
  const QColor paper = palette().color(QPalette::Window);
  const QColor ink = palette().color(QPalette::WindowText);
  QRect room = rect().adjusted(metrics.margin, 1, -metrics.margin, 0);
  QPainter painter(this);

  if (IsBanner()) {
    const gui::Tone tone = kind_ == kWarningStatus ? gui::Tone::kWarning : gui::Tone::kInformation;
    painter.fillRect(rect(), gui::Tint(tone, paper));
    const int side = metrics.line;
    gui::ToneIcon(tone).paint(&painter, room.left(), (height() - side + 1) / 2, side, side);
    room.setLeft(room.left() + side + side / 2);
  }
  painter.fillRect(0, 0, width(), 1, gui::Mix(paper, ink, kRuleStrength));
  painter.setPen(IsBanner() ? ink : gui::QuietColour(ink, paper));
  painter.drawText(room, Qt::AlignVCenter,
                   fontMetrics().elidedText(text(), Qt::ElideRight, room.width()));
}

void ReleaseLastingStatus() { status_holder = nullptr; }

StatusKept::StatusKept(const Form& form) : holder_before_(status_holder) {
  const StatusLine* line = form.window->status_line;
  if (line != nullptr && line->IsBanner()) status_holder = &form;
}

StatusKept::~StatusKept() { status_holder = holder_before_; }

}  // namespace forms

void FRMSetStatusText(FormHandle form, uint16_t kind, std::string_view text) {
  using namespace forms;
  const bool lasts = (kind & kLastingStatus) != 0;
  if (!lasts && form != nullptr && form == status_holder) return;
  status_holder = lasts ? form : nullptr;
  if (!IsAlive(form) || form->window->status_line == nullptr) return;

  std::string line(text.substr(0, kLongestStatus));
  std::ranges::replace_if(
      line, [](char c) { return c == '\t' || c == '\r' || c == '\n'; }, ' ');
  form->window->status_line->Set(kind, gui::ToQt(line));
}
