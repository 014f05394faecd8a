/*
 * Shows a form as a top-level window, with its controls on a canvas that scrolls and an optional
 * status line below. The first Show measures the controls, then sizes and places the window;
 * changes of content or font measure again. Each measuring ends by placing the controls, and that
 * by moving the bottom buttons to where they stay in view, which scrolling also triggers. Requests
 * to close and commands from the menu are handed on as requests, not carried out here.
 */
#include "apps/forms/form_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenu>
#include <QScreen>
#include <QScrollBar>
#include <QStyle>
#include <QWindow>
#include <algorithm>

#include "apps/forms/controls/control.h"
#include "apps/forms/dialogs/log_window.h"
#include "apps/forms/focus.h"
#include "apps/forms/input.h"
#include "apps/forms/keys.h"
#include "apps/forms/library.h"
#include "apps/forms/metrics.h"
#include "apps/forms/minimising.h"
#include "apps/forms/status_line.h"
#include "gui/framework/qt/placement.h"
#include "kernel/error.h"

namespace forms {
namespace {

Qt::WindowFlags FlagsOf(const Form& form, const QString& title) {
  if (form.Kind() == kDialog) return Qt::Dialog;
  if (form.Kind() != kToolWindow) return Qt::Window;
  // A tool window without a title has no use for a title bar, so it gets no frame.
  return title.isEmpty() ? Qt::Tool | Qt::FramelessWindowHint : Qt::Tool;
}

}  // namespace

FormWindow::FormWindow(Form& shown_form, const QString& title)
    : QWidget(nullptr, FlagsOf(shown_form, title)),
      form(shown_form),
      status_line(form.Has(kStatusLine) ? new StatusLine(this) : nullptr),
      canvas(new QWidget),
      scroller_(gui::NewScroller(this)),
      foot_(new QWidget(canvas)) {
  scroller_->setWidget(canvas);
  // The foot paints its own background, or the controls scrolled beneath it would show through
  // between the buttons.
  foot_->setAutoFillBackground(true);
  foot_->hide();
  for (const QScrollBar* bar : {scroller_->verticalScrollBar(), scroller_->horizontalScrollBar()}) {
    connect(bar, &QScrollBar::valueChanged, this, &FormWindow::KeepFootInView);
    connect(bar, &QScrollBar::rangeChanged, this, &FormWindow::KeepFootInView);
  }
  setWindowTitle(title);
  if (!TheLibrary().settings.default_font.empty()) setFont(TheMetrics().font);
  setEnabled(!form.Has(kFormDisabled));

  // The corner is taken when the form is created, since another form may be the last active one by
  // the time this one is shown.
  const Form* base = form.Has(kRelative) ? TheFocus().last_active : nullptr;
  base_corner_ = base != nullptr ? base->window->geometry().topLeft() : WorkArea().topLeft();
}

QRect FormWindow::WorkArea() const {
  return (form.owner != nullptr ? form.owner->window->screen() : screen())->availableGeometry();
}

void FormWindow::Show(bool activate) {
  form.shown = true;
  // The wish to be shown is recorded above even when the program is minimised; only the window
  // itself stays away.
  if (IsMinimised()) return;

  Prepare();
  setAttribute(Qt::WA_ShowWithoutActivating, !activate);
  if (activate) setWindowState(windowState() & ~Qt::WindowMinimized);
  show();
  if (!activate) return;
  // The desktop may activate the window later. Until changeEvent sees that, FRMHideForm treats
  // this window as having the keyboard.
  awaits_activation_ = QApplication::activeWindow() != this;
  raise();
  activateWindow();
}

void FormWindow::Prepare() {
  // Only the first showing places the window, so one that is hidden and shown again is not moved
  // back.
  if (std::exchange(is_prepared_, true)) return;
  Measure();
  PlaceOnScreen();
  if (form.owner == nullptr) return;

  // As a child widget it would share the fate of its owner; it only has to stay above it.
  create();
  // The handle exists only once create() has made the native window.
  windowHandle()->setTransientParent(form.owner->window->windowHandle());
}

void FormWindow::Rearrange() {
  if (is_prepared_) Measure();
}

// Cells never narrow again: a form that changed its size with every text would not stand still.
void FormWindow::Measure() {
  const QSize screen = WorkArea().size();
  const int bar = scroller_->verticalScrollBar()->sizeHint().width();
  // The former cell is handed back in to keep cells from narrowing, and room for an upright scroll
  // bar is held back from the width.
  arrangement_ = Arrange(form, arrangement_.grid.cell, screen.width() - bar);
  const QSize below(0, status_line != nullptr ? status_line->Height() : 0);
  const QSize wanted = arrangement_.size + below;
  const auto fills = [](const auto& control) { return control->FillsForm(); };

  // When every control can fill the form, it may shrink to a third: 900 by 600 gives 300 by 200. A
  // form without controls counts as such.
  const QSize least = std::ranges::all_of(form.controls, fills) ? wanted / 3 : wanted;
  canvas->setMinimumSize(least - below);

  const QSize largest(screen.width(), screen.height() * 9 / 10);  // the window has a frame too
  const bool is_tall = wanted.height() > largest.height();
  // An upright bar takes width and can make a sideways one necessary. On a screen of 1000 by 800
  // with bars of 16, a form of 990 by 900 is too tall for 720, and 990 + 16 is then too wide, so
  // both bars are added and the result is cut to 1000 by 720.
  const bool is_wide = wanted.width() + (is_tall ? bar : 0) > largest.width();
  const QSize shown = (wanted + QSize(is_tall ? bar : 0, is_wide ? bar : 0)).boundedTo(largest);
  if (std::ranges::any_of(form.controls, fills) || form.Has(kFillsScreen)) {
    setMinimumSize(least.boundedTo(shown));
    // A visible window keeps the size the user may have given it.
    if (!isVisible()) resize(shown);
  } else {
    setFixedSize(shown);
  }
  PlaceControls();
}

void FormWindow::PlaceControls() {
  QRect client = rect();
  if (status_line != nullptr) {
    client.setHeight(height() - status_line->Height());
    status_line->setGeometry(0, client.height(), width(), status_line->Height());
  }
  scroller_->setGeometry(client);
  // When the canvas is larger than the view, the controls are laid out over all of it, not just
  // the visible part.
  client.setSize(client.size().expandedTo(canvas->minimumSize()));

  for (const auto& control : form.controls) {
    QRect place = PlaceOf(*control);
    // Zero rows stand for the full height and, below, zero columns for the full width. A control
    // with both covers the whole client area.
    if (control->FillsForm() && control->cells.rows == 0) {
      place.setRect(place.left(), 0, place.width(), client.height());
    }
    if (control->FillsForm() && control->cells.columns == 0) {
      place.setRect(0, place.top(), client.width(), place.height());
    }
    control->MoveTo(place & client);
  }
  KeepFootInView();
}

QRect FormWindow::PlaceOf(const Control& control) const {
  return control.Place(arrangement_.grid).translated(arrangement_.origin);
}

// The buttons below everything else. Of a form that is taller than the screen they stay in view,
// unless that would leave no room for anything else.
std::vector<Control*> FormWindow::Foot() const {
  constexpr int kLeastRows = 4;
  std::vector<Control*> foot;
  // With a pitch of 20, a view less than 80 high gets no foot, and its buttons scroll with the
  // rest.
  if (scroller_->height() < kLeastRows * TheMetrics().pitch) return foot;
  int end = 0;
  for (const auto& control : form.controls) {
    if (control->kind != Control::kButton) end = std::max(end, PlaceOf(*control).bottom());
  }
  for (const auto& control : form.controls) {
    // A button beside a list starts above the list's bottom edge and so is not part of the foot.
    const bool is_below = control->kind == Control::kButton && PlaceOf(*control).top() > end;
    if (is_below) foot.push_back(control.get());
  }
  return foot;
}

void FormWindow::KeepFootInView() {
  std::vector<Control*> foot = Foot();
  // The passes below push neighbours apart from left to right and back, so they need this order.
  std::ranges::sort(foot, {}, [](const Control* control) { return control->cells.column; });
  std::vector<QRect> places;
  for (const Control* control : foot) places.push_back(PlaceOf(*control));

  const QScrollBar& sideways = *scroller_->horizontalScrollBar();
  const int margin = TheMetrics().margin, gap = margin / 2;
  // The first pass pushes buttons right of the view's left edge, the second pulls them left of its
  // right edge. In a view 300 wide with margin 10 and gap 5, buttons 100 wide at 10 and 400 end at
  // 10 and 191.
  if (sideways.maximum() > 0) {
    int start = sideways.value() + margin;
    int end = sideways.value() + scroller_->viewport()->width() - margin;
    for (QRect& place : places) {
      place.moveLeft(std::max(place.left(), start));
      start = place.right() + gap;
    }
    for (auto place = places.rbegin(); place != places.rend(); ++place) {
      place->moveRight(std::min(place->right(), end));
      end = place->left() - gap;
    }
  }

  const QScrollBar& upright = *scroller_->verticalScrollBar();
  // This is how far the view is from the bottom of the canvas: at 100 of 300, the buttons are
  // lifted by 200. At the bottom it is 0, so they stand in their own places and the foot is
  // hidden.
  const int rise = upright.maximum() - upright.value();
  QRect row;
  // Raised before the buttons, which then lie on top of it.
  foot_->raise();
  for (size_t i = 0; i < foot.size(); ++i) {
    const QRect place = places[i].translated(0, -rise);
    foot[i]->MoveTo(place);
    foot[i]->widget.raise();
    row |= place;
  }
  foot_->setGeometry(0, row.top() - gap, canvas->width(), row.height() + gap + margin);
  foot_->setVisible(rise > 0 && !row.isEmpty());
}

void FormWindow::BringIntoView(QWidget& widget) {
  const auto is_meant = [&](const Control* control) { return &control->widget == &widget; };
  if (std::ranges::any_of(Foot(), is_meant)) return;
  scroller_->ensureWidgetVisible(&widget);
  if (foot_->isHidden()) return;
  QScrollBar& bar = *scroller_->verticalScrollBar();
  const QRect place = widget.geometry();
  // What the foot still hides is scrolled up, but no further than the widget's top allows. With
  // the foot at 380 and a widget from 360 to 399, 20 are covered; if its top is only 12 below the
  // view's edge, the bar moves by 12.
  const int covered = place.bottom() + 1 - foot_->y(), above = place.top() - bar.value();
  bar.setValue(bar.value() + std::clamp(covered, 0, std::max(above, 0)));
}

void FormWindow::PlaceOnScreen() {
  const Metrics& metrics = TheMetrics();
  const int title_bar = style()->pixelMetric(QStyle::PM_TitleBarHeight);
  // Geometry in Qt leaves out the frame, so the area starts lower to keep the title bar on the
  // screen.
  const QRect area = WorkArea().adjusted(0, title_bar, 0, 0);
  if (form.Has(kFillsScreen)) return setGeometry({area.topLeft(), area.size().expandedTo(size())});

  QRect place(base_corner_ +
                  QPoint(Grid{metrics.cell}.X(form.cells.column), form.cells.row * metrics.pitch),
              size());
  if (form.Has(kCentred)) {
    place.moveCenter((form.owner != nullptr ? form.owner->window->geometry() : area).center());
  }
  // Of a form that is too large, the top left stays in view.
  place.moveRight(std::min(place.right(), area.right()));
  place.moveBottom(std::min(place.bottom(), area.bottom()));
  // In an area from 0 to 999, a form 1200 wide has been moved to -200 by its right edge; this
  // brings it back to 0, so it has to come last.
  place.moveTo(std::max(place.left(), area.left()), std::max(place.top(), area.top()));
  setGeometry(place);
}

// Styles draw the focus only after Qt's own Tab has been used, which never happens here. Qt forgets
// the attribute whenever the window is shown.
void FormWindow::showEvent(QShowEvent*) { setAttribute(Qt::WA_KeyboardFocusChange); }

void FormWindow::closeEvent(QCloseEvent* event) {
  // Qt would otherwise hide the window by itself, whatever the form's rules on closing say.
  event->ignore();
  RequestClose(form);
}

void FormWindow::changeEvent(QEvent* event) {
  // Setting the font in the constructor already causes a change event, before there is anything to
  // measure.
  if (!is_prepared_ || form.dying) return;
  if (QApplication::activeWindow() == this) awaits_activation_ = false;
  if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange) {
    MeasureCells();
    // Emptied because Measure never narrows cells; a smaller font would otherwise keep the width
    // of the larger one.
    arrangement_ = {};
    Measure();
  } else if (event->type() == QEvent::WindowStateChange && form.Kind() == kMainForm) {
    FollowWindowState(form);
  }
}

void FormWindow::resizeEvent(QResizeEvent*) {
  if (is_prepared_ && !form.dying) PlaceControls();
}

// The menu of the title bar is the window manager's, so the library's own commands stand here.
void FormWindow::contextMenuEvent(QContextMenuEvent* event) {
  auto* menu = new QMenu(this);
  // popup() returns at once, so the menu has to delete itself, or each opening would leave one
  // behind until the window goes.
  menu->setAttribute(Qt::WA_DeleteOnClose);
  const auto add = [&](const char* text, ReplayKeyCode key, bool enabled) {
    // An entry sends the same key as its shortcut, so both take the same path.
    menu->addAction(text, this, [this, key] { RequestKey(form, key); })->setEnabled(enabled);
  };

  add("System &Information\tAlt+=", kSystemInfoKey, !IsSystemInformationOpen());
  if (const Form* log = LogForm()) {
    // The log cannot be hidden or shown from its own menu, nor when it is set to be always shown.
    const bool may_choose = log != &form && !IsLogAlwaysShown();
    log->shown ? add("Hide &Log\tAlt+<", kHideLogKey, may_choose)
               : add("Show &Log\tAlt+>", kShowLogKey, may_choose);
  }
  menu->popup(event->globalPos());
}

}  // namespace forms
