#include "gui/framework/windows/message_box.h"

#include <QAction>
#include <QApplication>
#include <QClipboard>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QPushButton>
#include <QVBoxLayout>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/hyperlink.h"
#include "gui/framework/windows/labels.h"

namespace {

gui::TextId ButtonOfStyle(uint32_t style) {
  switch (style & kBoxButtonMask) {
    case kBoxOk:
      return text::kOk;
    case kBoxExit:
      return text::kExit;
    case kBoxClose:
      return text::kClose;
    default:
      return text::kCancel;
  }
}

QIcon IconOfStyle(uint32_t style) {
  switch (style & kBoxIconMask) {
    case kBoxError:
      return gui::ToneIcon(gui::Tone::kError);
    case kBoxQuestion:
      return gui::Icon("question-circle", gui::Tone::kInformation);
    case kBoxInformation:
      return gui::ToneIcon(gui::Tone::kInformation);
    default:
      return gui::ToneIcon(gui::Tone::kWarning);
  }
}

}  // namespace

CMessageBox::CMessageBox(gui::ErrorReport report, QWidget* parent)
    : QDialog(parent), report_(std::move(report)) {
  QString title = gui::ToQt(CAppCommon::Instance().product_name);
  if ((report_.style & kBoxPlainTitle) == 0) title += " - " + gui::QtText(text::kApplicationError);
  setWindowTitle(title);

  tree_ = new CListCtrlEx;
  tree_->setRootIsDecorated(true);
  tree_->setHeaderHidden(true);
  tree_->header()->setStretchLastSection(false);
  tree_->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  tree_->setAccessibleName(gui::QtText(text::kErrorDetails));
  tree_->setMinimumSize(gui::LeastWidth(this, 80), gui::Lines(this, 14));
  gui::SetControlId(tree_, kTreeId);

  auto* layout = new QVBoxLayout(this);
  layout->setSizeConstraint(QLayout::SetMinimumSize);
  layout->setSpacing(gui::Lines(this, 0.9));
  layout->addLayout(CreateMessage());
  layout->addWidget(tree_, 1);
  layout->addWidget(CreateButtons());
  addAction({}, QKeySequence::Copy, [this] { CopyAll(); });
  tree_->hide();
  close_->setFocus();
}

QLayout* CMessageBox::CreateMessage() {
  QLabel* sentence = gui::PlainLabel(gui::BoxText(gui::ToQt(report_.text)));
  sentence->setWordWrap(true);
  const int widest_line = sentence->fontMetrics().size(0, sentence->text()).width();
  const int widest = gui::LeastWidth(this, 72, 0.85);
  const int narrowest =
      std::clamp(gui::WidthForTitle(this), gui::LeastWidth(this, 44, 0.85), widest);
  sentence->setMinimumWidth(std::clamp(widest_line + 2, narrowest, widest));
  gui::SetControlId(sentence, kTextId);

  auto* words = new QVBoxLayout;
  words->addWidget(sentence);
  if ((report_.style & kBoxNoLink) == 0) {
    const CAppCommon& common = CAppCommon::Instance();
    auto* link = new CHyperlink;
    link->SetURL(report_.link.empty() ? common.GetSupportLink() : report_.link);
    link->SetLinkText(report_.link_label.empty() ? common.GetSupportLinkLabel()
                                                 : report_.link_label);
    gui::SetControlId(link, kLinkId);
    words->addWidget(link, 0, Qt::AlignLeft);
  }

  auto* row = new QHBoxLayout;
  row->addWidget(gui::Picture(IconOfStyle(report_.style), 2.4), 0, Qt::AlignTop);
  row->addLayout(words, 1);
  return row;
}

QWidget* CMessageBox::CreateButtons() {
  auto* buttons = new QDialogButtonBox;
  details_ = buttons->addButton(gui::QtText(text::kDetails), QDialogButtonBox::HelpRole);
  close_ =
      buttons->addButton(gui::QtText(ButtonOfStyle(report_.style)), QDialogButtonBox::RejectRole);
  close_->setDefault(true);
  gui::SetControlId(details_, kDetailsId);
  connect(details_, &QPushButton::clicked, [this] { ShowDetails(); });
  connect(close_, &QPushButton::clicked, this, &QDialog::reject);
  return buttons;
}

int CMessageBox::Present(const gui::ErrorReport& report) {
  CMessageBox box(report, QApplication::activeWindow());
  gui::RunModal(box);
  return gui::kDialogCancelled;
}

void CMessageBox::ShowDetails() {
  if (!report_.history) {
    const bool all_threads = QApplication::keyboardModifiers().testFlag(Qt::ShiftModifier);
    CErrorLog::Instance().GetErrorHistory(all_threads, report_.history.emplace());
  }
  AddBranch(gui::QtText(text::kErrorDetails), *report_.history, true);
  AddBranch(gui::QtText(text::kApplicationDetails), CAppCommon::Instance().GetApplicationDetails(),
            false);

  tree_->show();
  tree_->setFocus();
  details_->setEnabled(false);
  gui::FitGrownDialog(*this);
  close_->setDefault(true);
}

void CMessageBox::AddBranch(const QString& title, const std::vector<std::string>& lines,
                            bool open) {
  auto* branch = new QTreeWidgetItem(tree_, {title});
  branch->setFont(0, gui::Scaled(font(), 1, true));
  for (const std::string& line : lines) {
    if (!line.empty())
      new QTreeWidgetItem(branch, {gui::ToQt(line).replace(u'\t', u' ').trimmed()});
  }
  branch->setExpanded(open);
}

void CMessageBox::CopyAll() const {
  QString all = gui::ToQt(report_.text).remove(u'\r');
  for (QTreeWidgetItemIterator line(tree_); *line != nullptr; ++line)
    all += u'\n' + (*line)->text(0);
  QApplication::clipboard()->setText(all);
}

void CMessageBox::showEvent(QShowEvent* event) {
  QDialog::showEvent(event);
  raise();
  activateWindow();
}
