#include "gui/framework/qt/placement.h"

#include <QGuiApplication>
#include <QScreen>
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
  const QRect area = window.screen()->availableVirtualGeometry();
  QRect place = window.geometry();
  if (place.size().boundedTo(area.size()) == place.size()) return;
  place.setSize(place.size().boundedTo(area.size() * kPartOfScreen));
  place.moveCenter(area.center());
  window.setGeometry(place);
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
