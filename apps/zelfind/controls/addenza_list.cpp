#include "apps/zelfind/controls/addenza_list.h"

#include <QCheckBox>
#include <QFontDatabase>
#include <QFormLayout>
#include <QHeaderView>
#include <QLabel>
#include <QToolButton>
#include <optional>

#include "apps/zelfind/texts.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/text.h"
#include "kernel/logs/log.h"

namespace {

constexpr int kCaptionColumn = 0, kValueColumn = 1;
// The numbers of the first pager's controls.
constexpr int kFirstNext = 3551, kFirstPrevious = 3601, kFirstTick = 3651, kFirstCounter = 3701;

// A layout names a font for such things as bar codes, which are drawn somewhat larger than the
// text.
std::optional<QFont> FontOf(const CAddenzaLine& line, const QFont& usual) {
  constexpr double kLarger = 16.0 / 13;
  for (const std::string& face : line.faces) {
    if (!QFontDatabase::hasFamily(gui::ToQt(face))) {
      KXLogWrite(("Font not available ('" + face + "')\n").c_str());
      continue;
    }
    QFont font = usual;
    font.setFamily(gui::ToQt(face));
    const double own_height = std::max(QFontMetrics(font).lineSpacing(), 1);
    return gui::Scaled(font, kLarger * QFontMetrics(usual).lineSpacing() / own_height, line.bold);
  }
  return std::nullopt;
}

QToolButton* PageButton(std::string_view icon, gui::TextId name) {
  auto* button = new QToolButton;
  button->setIcon(gui::Icon(icon));
  button->setToolTip(gui::QtText(name));
  button->setAccessibleName(gui::QtText(name));
  return button;
}

}  // namespace

CAddenzaListCtrl::CAddenzaListCtrl() : list_(new CListCtrlEx), pager_rows_(new QFormLayout) {
  list_->setHeaderLabels(
      {gui::QtText(text::kColumnAddenzaSet), gui::QtText(text::kColumnAddenzaValue)});
  list_->header()->setSectionResizeMode(kCaptionColumn, QHeaderView::ResizeToContents);
  list_->setAccessibleName(gui::QtText(text::kAddenzaTab));
  auto* column = new QVBoxLayout(this);
  column->addWidget(list_, 1);
  column->addLayout(pager_rows_);
}

void CAddenzaListCtrl::Rebuild(std::vector<CAddenzaLine> lines) {
  if (lines == lines_) return;
  lines_ = std::move(lines);
  groups_.clear();
  pagers_.clear();
  list_->clear();
  while (pager_rows_->rowCount() > 0) pager_rows_->removeRow(0);

  for (const CAddenzaLine& line : lines_) {
    line.AddGroups(groups_);
    auto* row = new QTreeWidgetItem(list_, {gui::ToQt(line.caption)});
    if (const std::optional<QFont> font = FontOf(line, list_->font())) {
      row->setFont(kValueColumn, *font);
    }
  }
  for (size_t group = 0; group < groups_.size(); ++group) {
    if (groups_[group].returned.size() > 1) AddPager(group);
  }
  ShowPages();
}

void CAddenzaListCtrl::AddPager(size_t group) {
  const Pager pager{group, PageButton("chevron-left", text::kPreviousValue),
                    PageButton("chevron-right", text::kNextValue), new QLabel,
                    new QCheckBox(gui::QtText(text::kReturnThis))};
  const int number = static_cast<int>(pagers_.size());
  gui::SetControlId(pager.previous, kFirstPrevious + number);
  gui::SetControlId(pager.counter, kFirstCounter + number);
  gui::SetControlId(pager.next, kFirstNext + number);
  gui::SetControlId(pager.returned, kFirstTick + number);
  connect(pager.previous, &QToolButton::clicked, [this, group] { TurnPage(group, -1); });
  connect(pager.next, &QToolButton::clicked, [this, group] { TurnPage(group, 1); });
  connect(pager.returned, &QCheckBox::clicked,
          [this, group](bool ticked) { groups_[group].returned[groups_[group].page] = ticked; });

  auto* row = new QHBoxLayout;
  row->addWidget(pager.previous);
  row->addWidget(pager.counter);
  row->addWidget(pager.next);
  row->addSpacing(gui::Characters(this, 2));
  row->addWidget(pager.returned, 1);
  pager_rows_->addRow(gui::ToQt(groups_[group].Caption()), row);
  pagers_.push_back(pager);
}

// The button that would lead beyond the pages is disabled.
void CAddenzaListCtrl::TurnPage(size_t group, int step) {
  groups_[group].page += static_cast<size_t>(step);
  ShowPages();
}

void CAddenzaListCtrl::ShowPages() {
  for (size_t i = 0; i < lines_.size(); ++i) {
    const std::string shown = lines_[i].DisplayText(groups_, i + 1 == lines_.size());
    list_->topLevelItem(static_cast<int>(i))->setText(kValueColumn, gui::ToQt(shown));
  }
  for (const Pager& pager : pagers_) {
    const CAddenzaGroup& group = groups_[pager.group];
    KXMfcEnableDlgItem(pager.previous, group.page > 0, pager.returned);
    KXMfcEnableDlgItem(pager.next, group.page + 1 < group.returned.size(), pager.returned);
    pager.counter->setText(QString(" %1/%2 ").arg(group.page + 1).arg(group.returned.size()));
    pager.returned->setChecked(group.returned[group.page]);
  }
}

std::string CAddenzaListCtrl::GetReturnText(size_t line) const {
  return lines_.at(line).ReturnText(groups_, line + 1 == lines_.size());
}

std::vector<QWidget*> CAddenzaListCtrl::Controls() const {
  std::vector<QWidget*> controls = {list_};
  for (const Pager& pager : pagers_) {
    controls.insert(controls.end(), {pager.previous, pager.next, pager.returned});
  }
  return controls;
}
