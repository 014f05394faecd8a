// Static texts and group boxes.
#include <QGroupBox>
#include <QLabel>
#include <QPainter>
#include <QStyle>
#include <algorithm>

#include "apps/forms/controls/control.h"
#include "apps/forms/form_window.h"
#include "apps/forms/metrics.h"
#include "gui/framework/qt/text.h"

namespace forms {
namespace {

constexpr int kSmallestGroup = 2;  // in cells, both ways

// The words are kept twice. words_ is what the program set and gets back from Text(); marked_ is
// the converted text that TextWidth() measures and paintEvent() draws. The string given to QLabel
// itself is not painted.
class StaticText : public QLabel, public Control {
 public:
  StaticText(const Request& request, std::string_view words) : Control(request, kText, *this) {
    const bool is_left = (bits & kAlignBits) < kAlignRight;
    // Only a left-aligned text of automatic width may reach past its cells; Place() then widens it
    // to its measured width.
    takes_free_room = request.cells.columns == kAutoWidth && is_left;
    if (request.cells.columns == kAutoWidth) {
      // In a label the "&" takes up no cell: "&Name:" has 6 characters and 1 mark, so it needs 5
      // columns. The minimum can only narrow what Control has set.
      const auto marks = Has(kLabel) ? std::ranges::count(words, '&') : 0;
      cells.columns = std::min(cells.columns, static_cast<int>(std::ssize(words) - marks));
    }
    // QLabel would otherwise guess the format and could read words that look like HTML as markup.
    setTextFormat(Qt::PlainText);
    StaticText::SetText(words);
  }

  // The widget is no wider than its text, which is where the mouse counts as being on it.
  QRect Place(const Grid& grid) const override {
    QRect place = grid.Line(cells, bits, TheMetrics().line);
    if (takes_free_room) {
      // With kEllipsis the text ends at the form's right edge at the latest: 300 pixels of text
      // with 200 left give 200. Without it the full width stands.
      const int to_the_edge = grid.X(form.cells.columns) - place.left();
      place.setWidth(std::min(TextWidth(), Has(kEllipsis) ? to_the_edge : TextWidth()));
    }
    return place;
  }
  void MoveTo(const QRect& place) override {
    setGeometry(QStyle::alignedRect(Qt::LeftToRight, Alignment(),
                                    {std::min(TextWidth(), place.width()), place.height()}, place));
    gui::SetPlainTip(*this, TextWidth() > place.width() ? text() : QString());
  }
  int NeededWidth() const override { return Has(kEllipsis) ? 0 : TextWidth(); }

  std::optional<std::string> Text() const override { return words_; }
  void SetText(std::string_view words) override {
    words_ = words;
    marked_ = gui::WithSystemPaths(gui::ToQt(words));
    // MoveTo() passes text() on as the tip, so a mark that stands for a key is taken out here.
    setText(HasKey() ? gui::WithoutMnemonic(marked_) : marked_);
    // The new words may need another width. This also runs from the constructor, before Adopt()
    // has the control.
    form.window->Rearrange();
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    int flags = Flags() | Qt::AlignVCenter;
    if (HasKey() && style()->styleHint(QStyle::SH_UnderlineShortcut, nullptr, this) == 0) {
      flags |= Qt::TextHideMnemonic;
    }
    // The shortening below gets the same Flags() as the measuring, so that the "&" of a key adds
    // no width in either.
    const bool fits = TextWidth() <= width();
    QPainter painter(this);
    style()->drawItemText(
        &painter, rect(), flags, palette(), isEnabled(),
        fits ? marked_ : fontMetrics().elidedText(marked_, Qt::ElideRight, width(), Flags()),
        QPalette::WindowText);
  }

 private:
  bool HasKey() const { return Has(kLabel) && !Has(kLiteralCaption); }
  int Flags() const { return Qt::TextExpandTabs | (HasKey() ? Qt::TextShowMnemonic : 0); }
  int TextWidth() const {
    return words_.empty() ? 0 : fontMetrics().size(Flags(), marked_).width() + 1;
  }
  Qt::Alignment Alignment() const {
    if ((bits & kAlignBits) == kAlignRight) return Qt::AlignRight;
    return (bits & kAlignBits) == kAlignCentre ? Qt::AlignHCenter : Qt::AlignLeft;
  }

  std::string words_;
  QString marked_;  // with its "&"
};

// It is only a frame behind its neighbours, and not their parent.
class Group : public QGroupBox, public Control {
 public:
  Group(const Request& request, std::string_view caption) : Control(request, kGroup, *this) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    Group::SetText(caption);
  }

  // The caption is the first row's line of text, and the frame ends inside the last row.
  QRect Place(const Grid& grid) const override {
    const Metrics& metrics = TheMetrics();
    // Without a caption the frame begins half a step lower. With a half step of 8, a box from 100
    // to 200 becomes 108 to 192, and with a caption 100 to 192.
    const int top = caption_.empty() ? metrics.HalfStep() : 0;
    return grid.Box(cells, bits).adjusted(0, top, 0, -metrics.HalfStep());
  }
  int NeededWidth() const override {
    return fontMetrics().size(Qt::TextShowMnemonic, title()).width() + fontMetrics().height();
  }

  std::optional<std::string> Text() const override { return caption_; }
  void SetText(std::string_view caption) override {
    caption_ = caption;
    setTitle(Caption(caption));
    form.window->Rearrange();
  }

 private:
  std::string caption_;
};

}  // namespace
}  // namespace forms

KXStatus FRMAddText(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                    int width, std::string_view text) {
  RETURN_IF_ERROR(CheckForm(form));
  const forms::Request request{form, id, style, {row, column, 1, width}};
  Adopt(std::make_unique<forms::StaticText>(request, text),
        (style & forms::kLabel) != 0 ? text : "");
  return 0;
}

KXStatus FRMAddGroup(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                     int rows, int columns, std::string_view caption) {
  using namespace forms;
  RETURN_IF_ERROR(CheckForm(form));
  const Cells cells{row, column, std::max(rows, kSmallestGroup), std::max(columns, kSmallestGroup)};
  auto group = std::make_unique<Group>(Request{form, id, style, cells}, caption);

  // Behind all but the pictures, in whatever order the program adds them.
  const auto front = std::ranges::find_if(
      form->controls, [](const auto& control) { return control->kind < Control::kGroup; });
  // The first control with a kind below kGroup marks the place; if there is none, the group keeps
  // its place in the stack. This has to come before std::move, which leaves the pointer null.
  if (front != form->controls.end()) group->stackUnder(&(*front)->widget);
  Adopt(std::move(group), caption);
  return 0;
}
