#include "gui/framework/qt/placement.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QLabel>
#include <QMessageBox>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QStyle>
#include <QTimer>
#include <QVBoxLayout>
#include <QWidget>
#include <algorithm>

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/user_store.h"

namespace gui {
namespace {

constexpr int kLeastOverlap = 100;  // pixels, in width and in height
constexpr int kNoPlacement = -1;
constexpr int kDefaultEdge = 300;
constexpr int kFarthestEdge = 1 << 20;  // keeps the sums of a damaged store from overflowing
constexpr double kPartOfScreen = 0.95;  // which leaves room for the window's frame
// Values of ShowCmd.
constexpr int kShowNormal = 1, kShowMaximised = 3;

std::string PlacementSection() { return CAppCommon::Instance().ProgramKey("Settings"); }

// A message keeps its buttons in view, and only its text scrolls.
void ScrollText(QMessageBox& box, int tallest) {
  auto* text = box.findChild<QLabel*>("qt_msgbox_label");
  if (text == nullptr || text->heightForWidth(text->sizeHint().width()) <= tallest) return;
  QScrollArea* scroller = NewScroller(&box);
  delete box.layout()->replaceWidget(text, scroller);
  scroller->setWidget(text);
  const int bar = scroller->verticalScrollBar()->sizeHint().width();
  scroller->setMinimumSize(text->minimumSizeHint().width() + bar, tallest);
  // It has been placed for its whole text.
  QTimer::singleShot(0, &box, [&box] { CentreOnScreen(box); });
}

// The row of buttons at the end of a dialog stays in view, if there is one.
void ScrollContent(QDialog& dialog) {
  // In the dialog from the first, so that the focus stays where it is.
  QScrollArea* scroller = NewScroller(&dialog);
  auto* content = new QWidget(&dialog);
  QLayout* layout = dialog.layout();
  QLayoutItem* last = layout->itemAt(layout->count() - 1);
  auto* buttons = qobject_cast<QDialogButtonBox*>(last != nullptr ? last->widget() : nullptr);
  const QMargins margins = layout->contentsMargins();
  if (buttons != nullptr) layout->removeWidget(buttons);
  content->setLayout(layout);
  scroller->setWidget(content);

  auto* whole = new QVBoxLayout(&dialog);
  whole->setContentsMargins({});
  whole->addWidget(scroller, 1);
  scroller->show();
  if (buttons == nullptr) return;
  auto* row = new QVBoxLayout;
  row->setContentsMargins(margins);
  row->addWidget(buttons);
  whole->addLayout(row);
}

// With large letters a dialog can be larger than the screen, and its buttons would be out of reach.
void ScrollIfLarge(QDialog& dialog) {
  const QSize largest = dialog.screen()->availableSize() * kPartOfScreen;
  const QSize needed = dialog.minimumSizeHint().expandedTo(dialog.minimumSize());
  if (needed.boundedTo(largest) == needed || dialog.layout() == nullptr) return;
  ScrollContent(dialog);
  dialog.setMinimumSize(0, 0);
  const int bar = dialog.style()->pixelMetric(QStyle::PM_ScrollBarExtent);
  dialog.resize((dialog.size() + QSize(bar, bar)).boundedTo(largest));
}

}  // namespace

bool IsWithinReach(const QRect& rectangle) {
  return rectangle.isValid() &&
         std::ranges::any_of(QGuiApplication::screens(), [&](const QScreen* screen) {
           const QRect overlap = rectangle & screen->availableGeometry();
           return overlap.width() >= kLeastOverlap && overlap.height() >= kLeastOverlap;
         });
}

void CentreOnScreen(QWidget& window) {
  const QRect area = window.screen()->availableGeometry();
  QRect place({}, window.size());
  place.moveCenter(area.center());
  window.move(std::max(place.left(), area.left()), std::max(place.top(), area.top()));
}

void FitIntoScreen(QWidget& window) {
  // These find their own size and place.
  if (auto* box = qobject_cast<QMessageBox*>(&window)) {
    return ScrollText(*box, box->screen()->availableSize().height() / 2);
  }
  if (auto* dialog = qobject_cast<QDialog*>(&window)) ScrollIfLarge(*dialog);
  const QRect area = window.screen()->availableVirtualGeometry();
  QRect place = window.geometry();
  if (place.size().boundedTo(area.size()) == place.size()) return;
  place.setSize(place.size().boundedTo(area.size() * kPartOfScreen));
  place.moveCenter(area.center());
  window.setGeometry(place);
}

void FitGrownDialog(QDialog& dialog) {
  if (!dialog.isVisible()) return;  // it will fit when it is shown
  dialog.layout()->activate();
  FitIntoScreen(dialog);
  if (!dialog.screen()->availableGeometry().contains(dialog.frameGeometry()))
    CentreOnScreen(dialog);
}

QScrollArea* NewScroller(QWidget* parent) {
  auto* scroller = new QScrollArea(parent);
  scroller->setFrameShape(QFrame::NoFrame);
  scroller->setFocusPolicy(Qt::NoFocus);
  scroller->setWidgetResizable(true);
  return scroller;
}

bool RestorePlacement(QWidget& window) {
  KXIni store = ReadUserStore();
  const std::string section = PlacementSection();
  auto read = [&](const char* key, int fallback) {
    return std::clamp(KXIniGetLong(store, section.c_str(), key, fallback), -kFarthestEdge,
                      kFarthestEdge);
  };
  const int top = read("NormTop", kNoPlacement), left = read("NormLeft", 0);
  QRect place(left, top, read("NormRight", kDefaultEdge) - left,
              read("NormBottom", kDefaultEdge) - top);
  if (top == kNoPlacement || !IsWithinReach(place)) return false;

  window.setGeometry(place);
  FitIntoScreen(window);
  if (read("ShowCmd", kShowNormal) == kShowMaximised) window.setWindowState(Qt::WindowMaximized);
  return true;
}

bool SavePlacement(const QWidget& window) {
  const bool has_normal_place = window.isMaximized() && window.normalGeometry().isValid();
  const QRect place = has_normal_place ? window.normalGeometry() : window.geometry();
  const std::pair<const char*, int> values[] = {
      {"ShowCmd", window.isMaximized() ? kShowMaximised : kShowNormal},
      {"NormTop", place.top()},
      {"NormLeft", place.left()},
      {"NormBottom", place.top() + place.height()},
      {"NormRight", place.left() + place.width()}};
  return ChangeUserStore([&](KXIni& store) -> KXStatus {
           for (const auto& [key, value] : values) {
             RETURN_IF_ERROR(KXIniSetLong(store, PlacementSection().c_str(), key, value));
           }
           return 0;
         }) == 0;
}

}  // namespace gui
