#include "apps/zelsetup/pages/pasting.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <span>

#include "apps/zelsetup/controls/paste_edit.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

namespace {

enum PastingColumn { kBeforeColumn, kLineNameColumn, kAfterColumn };

}  // namespace

CPasting::CPasting(zelsetup::EditorHost& host)
    : CCfgView(host, page::kPasting, text::kPastingNode, help::kPastingPage),
      layout_(*Configuration().CurrentLayout()) {
  header_ = AddAddressBox(text::kPasteBeforeAddress, kHeader, help::kPasteHeader);
  Body().addSpacing(gui::Lines(this, 0.5));
  Body().addWidget(list_ = new QWidget);
  Body().addSpacing(gui::Lines(this, 0.5));
  footer_ = AddAddressBox(text::kPasteAfterAddress, kFooter, help::kPasteFooter);
  Body().addStretch();
  CPasting::Reload();
}

KXCPasteEdit* CPasting::AddAddressBox(gui::TextId label, int id, gui::TextId help) {
  auto* box = Bound(new KXCPasteEdit(&InfoArea()), id, help);
  Body().addWidget(Caption(label, box));
  Body().addWidget(box);
  return box;
}

QWidget* CPasting::CreateLineList() {
  auto* frame = new QGroupBox;
  gui::SetControlId(frame, kLineList);
  auto* grid = new QGridLayout(frame);
  grid->setHorizontalSpacing(gui::Characters(this, 2));

  rows_.clear();
  AddRow(*grid, gui::QtText(text::kDefaultChoice));
  for (size_t line = 1; line <= layout_.address_lines.size(); ++line) {
    AddRow(*grid, gui::QtText(text::kAddressLineRow, line));
  }
  for (size_t line = 1; line <= layout_.addenza_lines.size(); ++line) {
    AddRow(*grid, gui::QtText(text::kAddenzaLineRow, line));
  }
  grid->addWidget(Caption(text::kPasteBeforeLine, rows_.front().before), 0, kBeforeColumn);
  grid->addWidget(Caption(text::kPasteAfterLine, rows_.front().after), 0, kAfterColumn);
  for (const KXCPasteEdit* box : {rows_.front().before, rows_.front().after}) {
    connect(box, &QTextEdit::textChanged, this, &CPasting::ShowDefaults);
  }
  return frame;
}

void CPasting::AddRow(QGridLayout& grid, const QString& label) {
  const int row = static_cast<int>(rows_.size());
  const bool is_default = row == 0;
  auto add_box = [&](PastingColumn column, int id, gui::TextId heading, gui::TextId help) {
    auto* box = Bound(new KXCPasteEdit(&InfoArea()), id, help);
    box->setAccessibleName(gui::WithoutMnemonic(gui::QtText(heading)) + u' ' + label);
    grid.addWidget(box, row + 1, column);
    return box;
  };
  rows_.push_back({add_box(kBeforeColumn, BeforeLine(row), text::kPasteBeforeLine,
                           is_default ? help::kDefaultBeforeLine : help::kBeforeLine),
                   add_box(kAfterColumn, AfterLine(row), text::kPasteAfterLine,
                           is_default ? help::kDefaultAfterLine : help::kAfterLine)});

  auto* name = new QLabel(label);
  name->setFont(gui::Scaled(font(), 1, is_default));
  grid.addWidget(name, row + 1, kLineNameColumn, Qt::AlignCenter);
}

void CPasting::ShowDefaults() {
  for (const KXCPasteLine& row : std::span(rows_).subspan(1)) {
    row.before->SetFallback(rows_.front().before->Text());
    row.after->SetFallback(rows_.front().after->Text());
  }
}

std::vector<CPasting::Sequences> CPasting::SequencesOfRows() const {
  std::vector<Sequences> rows = {{layout_.paste_select, layout_.paste_line}};
  for (KXAddrLine& line : layout_.address_lines) rows.push_back({line.before, line.after});
  for (KXAddrLine& line : layout_.addenza_lines) rows.push_back({line.before, line.after});
  return rows;
}

// The layout may have other lines than before, so the list is made anew.
void CPasting::Reload() {
  QWidget* const old_list = std::exchange(list_, CreateLineList());
  delete Body().replaceWidget(old_list, list_);
  delete old_list;

  header_->SetText(layout_.paste_header.text);
  footer_->SetText(layout_.paste_footer.text);
  QWidget* last_stop = header_;
  auto row = rows_.begin();
  for (const Sequences& sequences : SequencesOfRows()) {
    row->before->SetText(sequences.before.text);
    row->after->SetText(sequences.after.text);
    for (QWidget* box : {row->before, row->after}) setTabOrder(std::exchange(last_stop, box), box);
    ++row;
  }
  setTabOrder(last_stop, footer_);
}

void CPasting::Store() {
  layout_.paste_header.text = header_->Text();
  layout_.paste_footer.text = footer_->Text();
  const std::vector<Sequences> sequences = SequencesOfRows();
  for (size_t row = 0; row < std::min(rows_.size(), sequences.size()); ++row) {
    sequences[row].before.text = rows_[row].before->Text();
    sequences[row].after.text = rows_[row].after->Text();
  }
}

// Tab goes round the boxes.
bool CPasting::focusNextPrevChild(bool next) {
  if (!(next ? footer_ : header_)->hasFocus()) return CCfgView::focusNextPrevChild(next);
  (next ? header_ : footer_)->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
  return true;
}
