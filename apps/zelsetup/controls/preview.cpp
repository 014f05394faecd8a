#include "apps/zelsetup/controls/preview.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QToolButton>

#include "apps/zelsetup/controls/info_area.h"
#include "apps/zelsetup/controls/line_grid.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/labels.h"

namespace {

constexpr char kVisiblePadding = '\xB7';  // a middle dot
constexpr double kCardRowHeight = 1.2;    // in lines
constexpr int kCardRows = 7;

// The numbers before the lines make the empty ones visible.
class CPreviewAddr : public CListCtrlEx {
 public:
  CPreviewAddr() {
    setColumnCount(2);
    setHeaderHidden(true);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    header()->setMinimumSectionSize(0);
    setSelectionMode(NoSelection);
    SetRowHeight(gui::Lines(this, kCardRowHeight));
    setAccessibleName(gui::QtText(text::kPreviewGroup));
  }

  QSize sizeHint() const override { return {gui::Characters(this, 40), Height(kCardRows)}; }
  QSize minimumSizeHint() const override { return {gui::Characters(this, 24), Height(4)}; }

 private:
  int Height(int rows) const { return rows * RowHeight() + 2 * frameWidth(); }
};

}  // namespace

CFmtPrevw::CFmtPrevw(CCfgConfiguration& model, KXLayout& layout, KXCInfoArea& info_area,
                     Padding padding)
    : QGroupBox(gui::QtText(text::kPreviewGroup)),
      model_(model),
      layout_(layout),
      padding_(padding),
      previous_(ArrowButton("chevron-left", gui::QtText(text::kPreviousExampleName), -1)),
      next_(ArrowButton("chevron-right", gui::QtText(text::kNextExampleName), 1)),
      caption_(gui::PlainLabel({})),
      card_(new CPreviewAddr) {
  gui::SetControlId(caption_, kCaptionId);
  caption_->setWordWrap(true);
  caption_->setAlignment(Qt::AlignTop);
  caption_->setFixedWidth(gui::Characters(this, 22));

  auto* arrows = new QHBoxLayout;
  arrows->addWidget(info_area.Bound(previous_, kPreviousId, help::kPreviousExample));
  arrows->addWidget(info_area.Bound(next_, kNextId, help::kNextExample));
  arrows->addStretch();
  auto* chooser = new QVBoxLayout;
  chooser->addLayout(arrows);
  chooser->addWidget(caption_, 1);
  auto* whole = new QHBoxLayout(this);
  whole->addLayout(chooser);
  whole->addWidget(info_area.Bound(card_, kCardId, help::kPreviewCard), 1);
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);

  Reformat();
}

QToolButton* CFmtPrevw::ArrowButton(const char* icon, const QString& name, int step) {
  auto* button = new QToolButton;
  button->setIcon(gui::Icon(icon));
  button->setToolTip(name);
  button->setAccessibleName(name);
  connect(button, &QToolButton::clicked, this,
          [this, step] { SelectExample(model_.current_example + step); });
  return button;
}

void CFmtPrevw::Reformat() {
  model_.CopyLayoutToPreview(layout_);
  // A layout that is half made may not load, and the card says so.
  if (model_.PreparePreview() != 0) CErrorLog::Instance().Clear();
  SelectExample(model_.current_example);
}

void CFmtPrevw::SelectExample(int example) {
  const CCfgFormatter& examples = layout_.owner->settings.formatter;
  CCfgFormatter& formatter = layout_.owner->preview_formatter;
  // The formatter's first example is an empty address, which is not shown.
  const int count = formatter.HasLayout() ? std::max(examples.GetExampleCount() - 1, 0) : 0;
  example = model_.current_example = std::clamp(example, 0, std::max(count - 1, 0));

  std::string description;
  UFElementData address;
  std::vector<std::string> lines;
  const bool formatted = count > 0 &&
                         !gui::IsError(examples.GetExampleText(example + 1, description)) &&
                         !gui::IsError(examples.GetExampleAddress(example + 1, address)) &&
                         !gui::IsError(formatter.FormatAddress(address, lines));
  if (!formatted) lines.clear();
  if (padding_ == Padding::kVisible && layout_.padding) Pad(lines);
  ShowAddress(lines);

  const QString invalid = formatter.HasLayout() ? QString() : gui::QtText(text::kInvalidExample);
  card_->SetEmptyText(formatter.HasLayout() ? invalid
                                            : invalid + u'\n' + gui::ToQt(formatter.Objection()));
  caption_->setText(count > 0
                        ? gui::QtText(text::kExampleCaption, example + 1) + gui::ToQt(description)
                        : invalid);

  // Both are switched on first, so that the one that goes off can hand the focus to the other.
  previous_->setEnabled(true);
  next_->setEnabled(true);
  KXMfcEnableDlgItem(previous_, example > 0, next_);
  KXMfcEnableDlgItem(next_, example + 1 < count, previous_);
}

// Lines are padded when they are pasted, not by the formatter.
void CFmtPrevw::Pad(std::vector<std::string>& lines) const {
  for (size_t i = 0; i < std::min(lines.size(), layout_.address_lines.size()); ++i) {
    const size_t width =
        std::clamp(layout_.address_lines[i].width, 0, zelsetup::LineGrid::kWidestLine);
    if (lines[i].size() < width) lines[i].resize(width, kVisiblePadding);
  }
}

void CFmtPrevw::ShowAddress(const std::vector<std::string>& lines) {
  const QColor quiet =
      gui::QuietColour(palette().color(QPalette::Text), palette().color(QPalette::Base));
  const int count = static_cast<int>(lines.size());
  while (card_->topLevelItemCount() > count) delete card_->topLevelItem(count);
  for (int row = 0; row < count; ++row) {
    QTreeWidgetItem* item = card_->topLevelItem(row);
    if (item == nullptr) item = new QTreeWidgetItem(card_, {QString::number(row + 1)});
    item->setForeground(0, quiet);
    item->setText(1, gui::ToQt(lines[row]));
  }
}
