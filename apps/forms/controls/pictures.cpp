// Pictures and icons. A picture is an image file in the folder that the setting BitMapDll names, or
// else one that the program has defined: a large icon on a tinted panel.
#include <QFile>
#include <QImage>
#include <QPainter>
#include <QWidget>
#include <algorithm>
#include <map>

#include "apps/forms/controls/control.h"
#include "apps/forms/library.h"
#include "apps/forms/metrics.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/lasting.h"

namespace forms {
namespace {

// Tried in this order, so a png wins over a bmp of the same name.
constexpr const char* kImageTypes[] = {"png", "bmp"};
constexpr double kIconShare = 0.5;  // of the panel's shorter side
constexpr int kLargestIconLines = 6;

struct DefinedPictures {
  // Maps a picture's name to that of its icon. The comparison with less<> lets Load search by
  // string_view without building a string.
  std::map<std::string, std::string, std::less<>> icons;
};

QImage ImageInFolder(const std::string& name) {
  const std::string& folder = TheLibrary().settings.picture_folder;
  if (folder.empty()) return {};

  // It is normal that a file is missing under one of the types, so the search must not raise
  // errors for it.
  const KXErrorSuppression quiet;
  for (const char* type : kImageTypes) {
    std::string full_name, host_path;
    if (KXFileExists(&full_name, folder.c_str(), name.c_str(), type) &&
        KXHostPath(full_name.c_str(), &host_path) == 0) {
      // The first file found decides. If Qt cannot read it, the result is a null image, and the
      // next type is not tried.
      return QImage(QString::fromStdString(host_path));
    }
  }
  return {};
}

class Picture : public QWidget, public Control {
 public:
  explicit Picture(const Request& request) : Control(request, kPicture, *this) {
    // A picture is a backdrop: clicks go through it, and lower() puts it behind the widgets that
    // the form already has.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    lower();
  }

  // No name is a picture of nothing.
  bool Load(std::string_view name) {
    if (!name.empty()) image_ = ImageInFolder(std::string(name));
    const auto& defined = kernel::OfProcess<DefinedPictures>().icons;
    const auto icon = defined.find(name);
    if (icon != defined.end()) icon_ = gui::Icon(icon->second, gui::Tone::kInformation);
    // Fails only if a name was given and neither a file nor a definition was found. When both
    // exist, both are kept and paintEvent prefers the file.
    return name.empty() || !image_.isNull() || !icon_.isNull();
  }

  // A panel ends level with a group beside it.
  QRect Place(const Grid& grid) const override {
    return FillsForm() ? grid.Box(cells, 0)
                       : grid.Box(cells, bits).adjusted(0, 0, 0, -TheMetrics().HalfStep());
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    if (!image_.isNull()) {
      PaintImage(painter);
    } else if (!icon_.isNull()) {
      PaintPanel(painter);
    }
  }

 private:
  // In a widget of 100 by 80, a size of 40 by 40 lands at 30, 20.
  QRect Centred(const QSize& wanted) const {
    return {QPoint(width() - wanted.width(), height() - wanted.height()) / 2, wanted};
  }

  void PaintImage(QPainter& painter) const {
    // Without an alignment the image is stretched over the whole widget. With one it keeps its
    // size as far as it fits; width and height are limited separately, so 400 by 100 in a widget
    // of 200 by 200 is drawn as 200 by 100.
    painter.drawImage(Has(kAlignBits) ? Centred(image_.size().boundedTo(size())) : rect(), image_);
  }

  void PaintPanel(QPainter& painter) const {
    const int line = TheMetrics().line;
    painter.setPen(Qt::NoPen);
    painter.setBrush(gui::Tint(gui::Tone::kInformation, palette().color(QPalette::Window)));
    painter.drawRoundedRect(rect(), line / 3.0, line / 3.0);
    // A panel of 300 by 240 would get an icon of 120, but with a line of 16 the limit is 96.
    const int side = std::min(static_cast<int>(std::min(width(), height()) * kIconShare),
                              kLargestIconLines * line);
    icon_.paint(&painter, Centred({side, side}));
  }

  QImage image_;
  QIcon icon_;
};

// It has no id, so programs cannot reach it.
class Sign : public QWidget, public Control {
 public:
  Sign(const Request& request, QIcon icon)
      : Control(request, kPicture, *this), icon_(std::move(icon)) {}

  QRect Place(const Grid& grid) const override {
    const int line = TheMetrics().line;
    // The cells give only the position. The size follows the line height, so a line of 16 makes a
    // sign of 32 by 32.
    return {grid.Line(cells, bits, line).topLeft(), QSize(2 * line, 2 * line)};
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    icon_.paint(&painter, rect());
  }

 private:
  const QIcon icon_;
};

// The signs of warnings and errors have their colours, as everywhere in the suite.
QIcon SignNamed(std::string_view name) {
  if (name == "exclamation-triangle") return gui::ToneIcon(gui::Tone::kWarning);
  if (name == "x-octagon") return gui::ToneIcon(gui::Tone::kError);
  return gui::Icon(name, gui::Tone::kInformation);
}

}  // namespace

void DefinePicture(std::string_view name, std::string_view icon) {
  // A second definition of a name replaces the first. Load looks the icon up once, so pictures
  // already on a form keep theirs, and a name has to be defined before FRMAddBitmap uses it.
  kernel::OfProcess<DefinedPictures>().icons[std::string(name)] = icon;
}

}  // namespace forms

KXStatus FRMAddBitmap(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                      int rows, int columns, std::string_view name) {
  using namespace forms;
  RETURN_IF_ERROR(CheckForm(form));
  auto picture = std::make_unique<Picture>(Request{form, id, style, {row, column, rows, columns}});
  // Adopt has not been called yet, so the unique_ptr destroys the picture on this way out.
  if (!picture->Load(name)) return KXReportError(kOutOfMemory, std::string(name));
  Adopt(std::move(picture));
  return 0;
}

KXStatus FRMAddIcon(FormHandle form, forms::ControlId, uint32_t style, int row, int column,
                    std::string_view name) {
  using namespace forms;
  RETURN_IF_ERROR(CheckForm(form));
  // Checked beforehand, because SignNamed returns an icon for any name and has no way to report a
  // missing one.
  if (!QFile::exists(":/icons/" + gui::ToQt(name) + ".svg")) {
    return KXReportError(kOutOfMemory, std::string(name));
  }
  // A sign has a size of its own, so the style that fills the form is taken out.
  const Request request{form, kNoControl, style & ~kFillsForm, {row, column, 1, 1}};
  Adopt(std::make_unique<Sign>(request, SignNamed(name)));
  return 0;
}
