#include "apps/zelsetup/dialogs/form_of_address.h"

#include <QAbstractButton>
#include <QDialogButtonBox>
#include <QVBoxLayout>
#include <algorithm>

#include "apps/zelsetup/controls/column_list.h"
#include "apps/zelsetup/model/data_map.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"

CDdfVariationDlg::CDdfVariationDlg(const KXDataMapSettings& settings, QWidget* parent)
    : QDialog(parent) {
  gui::SetControlId(this, page::kFormOfAddress);
  setWindowTitle(gui::QtText(text::kFormOfAddressTitle));

  auto* list = new zelsetup::ColumnList(text::kFormOfAddressTitle, {text::kFormColumn}, 5);
  list_ = list;
  gui::SetControlId(list, kList);
  for (int form = 0; form < settings.GetVariationCount(); ++form) {
    list->Append({settings.GetVariationName(form)})->setIcon(0, gui::Icon("card-text"));
  }
  list->setCurrentItem(list->topLevelItem(0));

  // What joins the dialog first has the focus.
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(list);
  QDialogButtonBox* buttons = gui::DialogButtons(this, true);
  layout->addWidget(buttons);

  connect(list, &QTreeWidget::itemSelectionChanged, this,
          [this, ok = buttons->buttons().front()] { ok->setEnabled(SelectedForm() > 0); });
  connect(list, &QTreeWidget::itemDoubleClicked, this, [this] {
    if (SelectedForm() > 0) accept();
  });
}

int CDdfVariationDlg::SelectedForm() const {
  const QList<QTreeWidgetItem*> selected = list_->selectedItems();
  return selected.isEmpty() ? -1 : list_->indexOfTopLevelItem(selected.front()) + 1;
}

int zelsetup::ChooseFormOfAddress(QWidget* parent, KXDataMap& mapping) {
  const int forms = mapping.settings.GetVariationCount();
  if (forms <= 1) return forms;
  CDdfVariationDlg dialog(mapping.settings, parent);
  return gui::RunModal(dialog) == QDialog::Accepted ? std::max(dialog.SelectedForm(), 0) : 0;
}
