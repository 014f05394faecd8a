#include "apps/forms/metrics.h"

#include <QApplication>
#include <QComboBox>
#include <QFontDatabase>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QStyle>
#include <algorithm>
#include <cmath>

#include "apps/forms/library.h"
#include "gui/framework/qt/text.h"
#include "kernel/lasting.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace forms {
namespace {

// The widest form, a log, has 105 columns, and MostColumns leaves out two.
constexpr int kFewestScreenRows = 24, kFewestScreenColumns = 107;
constexpr int kLargestFontNumber = 200;
constexpr int kGapBetweenRows = 3;
// Programs count on about five characters of prose in four cells. With that much room few forms
// need to widen, and the pages of a wizard have one size.
constexpr double kCellInCharacters = 1.28;
constexpr char kProse[] = "the quick brown fox jumps over the lazy dog and is in the street";

double AverageWidth(const QFont& font, const QString& sample) {
  return QFontMetricsF(font).horizontalAdvance(sample) / static_cast<double>(sample.size());
}

template <typename Widget>
int HeightOf(const QFont& font) {
  Widget widget;
  widget.setFont(font);
  return widget.sizeHint().height();
}

// A face that is nothing but the word keeps it.
bool CutSuffix(std::string_view& face, std::string_view suffix) {
  face = kernel::Trim(face);
  if (face.size() <= suffix.size()) return false;
  const std::string_view end = face.substr(face.size() - suffix.size());
  if (!std::ranges::equal(end, suffix, {}, kernel::ToUpper, kernel::ToUpper)) return false;
  face.remove_suffix(suffix.size());
  return true;
}

QFont DesktopFixedFont(const QFont& beside) {
  QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
  font.setStyleHint(QFont::Monospace);
  if (beside.pointSizeF() > 0) font.setPointSizeF(beside.pointSizeF());
  return font;
}

int CellsFor(double pixels) { return static_cast<int>(std::ceil(pixels / TheMetrics().cell)); }

}  // namespace

FontDefinition ReadFontDefinition(std::string_view text, const QFont& usual) {
  FontDefinition definition{usual};
  const size_t semicolon = text.find(';');
  std::string_view face = text.substr(0, semicolon);
  for (;;) {
    if (CutSuffix(face, " Bold")) {
      definition.font.setBold(true);
    } else if (CutSuffix(face, " Italic")) {
      definition.font.setItalic(true);
    } else {
      break;
    }
  }
  if (!face.empty()) definition.font.setFamily(gui::ToQt(face));
  if (semicolon == std::string_view::npos) return definition;

  const std::string numbers(text.substr(semicolon + 1));
  const char* rest = numbers.c_str();
  const auto next = [&] { return std::clamp(KXStrToLongSep(rest, &rest), 0, kLargestFontNumber); };
  if (const int points = next()) definition.font.setPointSize(points);
  if (const int width = next()) {
    const double stretch =
        double{QFont::Unstretched} * (width / AverageWidth(definition.font, kProse));
    definition.font.setStretch(
        std::clamp<int>(static_cast<int>(stretch), QFont::UltraCondensed, QFont::UltraExpanded));
  }
  definition.extra_row = next();
  definition.extra_cell = next();
  return definition;
}

void MeasureCells() {
  const Settings& settings = TheLibrary().settings;
  const FontDefinition usual = ReadFontDefinition(settings.default_font, QApplication::font());
  const FontDefinition fixed =
      ReadFontDefinition(settings.fixed_font, DesktopFixedFont(usual.font));

  Metrics& metrics = kernel::OfProcess<Metrics>();
  metrics.font = usual.font;
  metrics.fixed_font = fixed.font;
  const double character = AverageWidth(usual.font, kProse);
  metrics.cell = character * kCellInCharacters + usual.extra_cell;
  metrics.wide_cell = std::max(
      metrics.cell, AverageWidth(usual.font, "ABCDEFGHIJKLMNOPQRSTUVWXYZ") + usual.extra_cell);
  metrics.fixed_cell = AverageWidth(fixed.font, "0") + fixed.extra_cell;

  metrics.line = std::max(QFontMetrics(usual.font).height(), QFontMetrics(fixed.font).height());
  metrics.control_height =
      std::max({HeightOf<QLineEdit>(usual.font), HeightOf<QPushButton>(usual.font),
                HeightOf<QComboBox>(usual.font)});
  const int pitch = std::max(metrics.control_height + kGapBetweenRows, (metrics.line * 3 + 1) / 2) +
                    usual.extra_row;
  metrics.pitch = (pitch + 2) / 3 * 3;
  metrics.margin = std::max(QApplication::style()->pixelMetric(QStyle::PM_LayoutLeftMargin),
                            metrics.line * 4 / 5);

  // On a small screen cells shrink to the width of a character before a form is refused.
  const QSize screen = QGuiApplication::primaryScreen()->availableSize();
  metrics.screen_rows = std::max(screen.height() / metrics.pitch, kFewestScreenRows);
  metrics.screen_columns =
      std::max(static_cast<int>(screen.width() / character), kFewestScreenColumns);
}

const Metrics& TheMetrics() {
  NeedScreen();
  return kernel::OfProcess<Metrics>();
}

}  // namespace forms

int FRMTextWidth(std::string_view text) {
  const QFontMetricsF font(forms::TheMetrics().font);
  return forms::CellsFor(font.horizontalAdvance(gui::ToQt(text)));
}
