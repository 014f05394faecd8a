/*
 * Builds the about box, which opens small and can grow once. The constructor lays out the product,
 * a hidden list and the buttons. ShowDetails fills and shows the list, either straight from the
 * constructor or on a click, and disables its button, so that the lines are not added twice.
 */
#include "gui/framework/windows/about.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/hyperlink.h"
#include "gui/framework/windows/labels.h"

QIcon gui::ProductPicture() {
  return CAppCommon::Instance().alternative_branding ? Icon("geo-alt", Tone::kInformation)
                                                     : ProgramIcon();
}

CAboutDlg::CAboutDlg(bool with_details, QWidget* parent) : QDialog(parent) {
  setWindowTitle(gui::QtText(text::kAboutTitle, CAppCommon::Instance().product_name));

  list_ = new CListCtrlEx;
  list_->setHeaderLabels({gui::QtText(text::kSetting), gui::QtText(text::kValue)});
  list_->setAccessibleName(gui::QtText(text::kApplicationDetails));
  list_->setMinimumSize(gui::LeastWidth(this, 80), gui::Lines(this, 16));
  gui::SetControlId(list_, kListId);

  auto* buttons = new QDialogButtonBox;
  details_ = buttons->addButton(gui::QtText(text::kDetails), QDialogButtonBox::HelpRole);
  QPushButton* ok = buttons->addButton(gui::QtText(text::kOk), QDialogButtonBox::AcceptRole);
  connect(details_, &QPushButton::clicked, [this] { ShowDetails(); });
  connect(ok, &QPushButton::clicked, this, &QDialog::accept);

  auto* layout = new QVBoxLayout(this);
  // The dialog's least size follows the layout, so it grows when the list appears. While hidden,
  // the list takes no room.
  layout->setSizeConstraint(QLayout::SetMinimumSize);
  layout->setSpacing(gui::Lines(this, 0.9));
  layout->addLayout(CreateProduct());
  layout->addWidget(list_, 1);
  layout->addWidget(buttons);
  list_->hide();
  ok->setDefault(true);
  ok->setFocus();
  // This comes last: ShowDetails needs the list, the button and the finished layout, and moves the
  // focus from the OK button to the list.
  if (with_details) ShowDetails();
}

QLayout* CAboutDlg::CreateProduct() {
  const CAppCommon& common = CAppCommon::Instance();
  QLabel* name = gui::PlainLabel(gui::ToQt(common.product_name));
  name->setFont(gui::Scaled(font(), 1.6, true));
  // The hint is measured in the larger font, which therefore has to be set before. The label is
  // never narrower than the name, nor than 34 characters.
  name->setMinimumWidth(std::max(name->sizeHint().width(), gui::Characters(this, 34)));
  auto* link = new CHyperlink;
  link->SetURL(common.WithCustomer(common.web_link));
  gui::SetControlId(link, kLinkId);

  auto* words = new QVBoxLayout;
  words->setSpacing(gui::Lines(this, 0.3));
  words->addWidget(name);
  words->addWidget(gui::QuietLabel(gui::QtText(text::kVersion, common.version)));
  if (!common.notice.empty()) {
    // A line break goes in before the name wherever the notice has it. Without a notice there is
    // no label, and so no gap in the column.
    words->addWidget(gui::PlainLabel(gui::ToQt(common.notice).replace("Halvorn", "\nHalvorn")));
  }
  words->addWidget(link, 0, Qt::AlignLeft);

  auto* row = new QHBoxLayout;
  const int margin = gui::Lines(this, 0.6);
  row->setContentsMargins(margin, margin, margin, 0);
  row->setSpacing(gui::Lines(this, 1.2));
  row->addWidget(gui::Picture(gui::ProductPicture(), 5), 0, Qt::AlignTop);
  row->addLayout(words, 1);
  return row;
}

void CAboutDlg::ShowDetails() {
  const gui::WaitCursor waiting;
  for (const std::string& line : CAppCommon::Instance().GetApplicationDetails()) {
    // Only the first tab divides: "a\tb\tc" gives the setting "a" and the value "b\tc". A line
    // without a tab goes whole into the value column, beside an empty setting.
    const size_t tab = line.find('\t');
    const QString setting = tab != line.npos ? gui::ToQt(line.substr(0, tab)) : QString();
    const QString value = gui::ToQt(tab != line.npos ? line.substr(tab + 1) : line);
    (new QTreeWidgetItem(list_, {setting, value}))->setToolTip(1, gui::PlainTip(value));
  }
  list_->AutoSizeColumn(0);
  list_->show();
  // The list takes the focus before the button is disabled. The button may hold it after a click,
  // and Qt would then pass it on to a widget of its own choice.
  list_->setFocus();
  details_->setEnabled(false);
  // The dialog is fitted last, when the list is visible and counts in its size.
  gui::FitGrownDialog(*this);
}
