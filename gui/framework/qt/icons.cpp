/*
 * Draws SVG resources as icons through a QIconEngine, in the colour and size that are wanted at
 * the time of painting. The public functions merely choose names and tones for a DrawnIcon. Its
 * paint asks pixmap for a picture in device pixels, and pixmap looks in QPixmapCache before it
 * draws. The cache key contains the colours, so a changed palette leads to new drawings and not to
 * old ones.
 */
#include "gui/framework/qt/icons.h"

#include <QFile>
#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QSvgRenderer>
#include <optional>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/text.h"

namespace gui {
namespace {

constexpr double kMarkShare = 0.62;  // of the icon's width
constexpr double kDisabledOpacity = 0.38;

struct Drawing {
  QString name;  // empty: none
  std::optional<Tone> tone = {};
};

QColor InkOf(const Drawing& drawing, QIcon::Mode mode) {
  const QPalette palette = QGuiApplication::palette();
  // Selection comes before the tone, as a toned icon could vanish against the highlight. A
  // disabled icon gets its normal ink here and is faded in pixmap.
  if (mode == QIcon::Selected) return palette.color(QPalette::Active, QPalette::HighlightedText);
  if (drawing.tone) return ToneColour(*drawing.tone, palette.color(QPalette::Window));
  return palette.color(QPalette::Active, QPalette::WindowText);
}

// Returns the part of the box that the picture covers.
QRectF Draw(QPainter& painter, const QString& name, const QColor& ink, const QRectF& box) {
  QFile file(":/icons/" + name + ".svg");
  // Without such a drawing nothing is painted, and the covered part is empty.
  if (!file.open(QIODevice::ReadOnly)) return {};
  // The colour goes into the SVG text itself as "#rrggbb". Parts with colours of their own keep
  // them.
  QSvgRenderer renderer(file.readAll().replace("currentColor", ink.name().toLatin1()));
  // A view box of 40 by 30 in a box of 32 by 32 becomes 32 by 24, placed 4 pixels down. Rounding
  // to whole pixels keeps the edges sharp.
  QRectF covered({}, renderer.viewBoxF().size().scaled(box.size(), Qt::KeepAspectRatio));
  covered.moveCenter(box.center());
  covered = covered.toRect();

  painter.save();
  painter.setClipRect(covered);
  renderer.render(&painter, covered);
  painter.restore();
  return covered;
}

class DrawnIcon : public QIconEngine {
 public:
  explicit DrawnIcon(Drawing picture, Drawing mark = {})
      : picture_(std::move(picture)), mark_(std::move(mark)) {}

  QIconEngine* clone() const override { return new DrawnIcon(picture_, mark_); }

  // A window manager and a tray ask which sizes there are.
  QList<QSize> availableSizes(QIcon::Mode, QIcon::State) override {
    return {{16, 16}, {24, 24}, {32, 32}, {48, 48}, {64, 64}, {128, 128}};
  }

  void paint(QPainter* painter, const QRect& box, QIcon::Mode mode, QIcon::State state) override {
    // On a screen with scale 1.5, a box of 16 asks for a pixmap of 24 pixels, which is drawn back
    // into the 16 units without blur.
    painter->drawPixmap(box,
                        pixmap(box.size() * painter->device()->devicePixelRatioF(), mode, state));
  }

  QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
    const QColor ink = InkOf(picture_, mode), mark_ink = InkOf(mark_, mode);
    // The mode is part of the key because a disabled icon has the same inks as a normal one. The
    // state is left out, since on and off look alike.
    const QString key = picture_.name + ink.name() + mark_.name + mark_ink.name() +
                        QString::asprintf(" %d %d %d", size.width(), size.height(), mode);
    QPixmap drawn;
    if (size.isEmpty() || QPixmapCache::find(key, &drawn)) return drawn;

    drawn = QPixmap(size);
    drawn.fill(Qt::transparent);
    QPainter painter(&drawn);
    const QRectF covered = Draw(painter, picture_.name, ink, drawn.rect());
    if (picture_.name.startsWith("flags/")) Outline(painter, covered, ink);
    if (!mark_.name.isEmpty()) AddMark(painter, drawn.rect(), mark_ink);
    if (mode == QIcon::Disabled) {
      // This multiplies the opacity already there and keeps the colours. It comes last so that
      // picture, outline and mark fade as one.
      painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
      painter.fillRect(drawn.rect(), QColor::fromRgbF(0, 0, 0, kDisabledOpacity));
    }
    // The painter must let go of the pixmap before the cache takes a copy.
    painter.end();
    QPixmapCache::insert(key, drawn);
    return drawn;
  }

 private:
  // Without an edge, the white of a flag would run into the window.
  static void Outline(QPainter& painter, const QRectF& flag, QColor ink) {
    ink.setAlphaF(0.25F);
    painter.setPen(ink);
    // With a pen one pixel wide, drawRect reaches a pixel past the width and height, hence the
    // smaller rectangle.
    painter.drawRect(flag.adjusted(0, 0, -1, -1));
  }

  void AddMark(QPainter& painter, const QRectF& box, const QColor& ink) const {
    QRectF place({}, box.size() * kMarkShare);
    place.moveBottomRight(box.bottomRight());
    painter.setRenderHint(QPainter::Antialiasing);
    // Clears a disc for the mark, whatever the pen's colour. In an icon of 32 pixels the disc is
    // 19.84 wide, and half of the 3.2 pixel pen widens it by 1.6 all round, which leaves a gap
    // between picture and mark. The normal mode must return before the mark is drawn, or it would
    // erase as well.
    painter.setCompositionMode(QPainter::CompositionMode_Clear);
    painter.setPen(QPen(ink, box.width() / 10));
    painter.setBrush(ink);
    painter.drawEllipse(place);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    Draw(painter, mark_.name, ink, place);
  }

  Drawing picture_, mark_;
};

}  // namespace

QIcon Icon(std::string_view name) { return QIcon(new DrawnIcon({ToQt(name)})); }

QIcon Icon(std::string_view name, Tone tone) { return QIcon(new DrawnIcon({ToQt(name), tone})); }

QIcon MarkedIcon(std::string_view name, std::string_view mark) {
  return QIcon(new DrawnIcon({ToQt(name)}, {ToQt(mark), Tone::kInformation}));
}

QIcon ToneIcon(Tone tone) {
  // Indexed by the value of Tone, so the order and number of signs must follow that enum.
  constexpr const char* kSigns[] = {"check-circle", "info-circle", "exclamation-triangle",
                                    "x-octagon"};
  return Icon(kSigns[static_cast<int>(tone)], tone);
}

QIcon FlagIcon(std::string_view data_set) {
  const std::string_view flag = FlagOfDataSet(data_set);
  // The prefix "flags/" is also what makes pixmap draw an outline.
  return Icon(flag.empty() ? "globe" : "flags/" + std::string(flag));
}

QIcon ProgramIcon() { return Icon("program"); }

}  // namespace gui
