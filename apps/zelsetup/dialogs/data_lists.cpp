#include "apps/zelsetup/dialogs/data_lists.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

#include "apps/zelsetup/controls/column_list.h"
#include "apps/zelsetup/model/hkc_remote.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/labels.h"

namespace {

constexpr int kDataListRows = 9;

void LayOutDataList(QDialog* dialog, QLabel* introduction, zelsetup::ColumnList* list) {
  list->AutoSizeColumns();
  auto* layout = new QVBoxLayout(dialog);
  layout->addWidget(introduction);
  layout->addWidget(list, 1);
  layout->addWidget(gui::DialogButtons(dialog, false));
}

}  // namespace

CAdditionalDataSets::CAdditionalDataSets(const HKHDataSet& base, QWidget* parent)
    : QDialog(parent) {
  gui::SetControlId(this, page::kAdditionalData);
  setWindowTitle(gui::QtText(text::kAdditionalDataTitle));

  auto* list = new zelsetup::ColumnList(text::kAdditionalDataTitle,
                                        {text::kSetIdentifierColumn, text::kSetDescriptionColumn},
                                        kDataListRows);
  gui::SetControlId(list, kList);
  list->SetEmptyText(gui::QtText(text::kNoAdditionalData));
  for (const HKHSetList& sets : {zelsetup::ListedAdditionalSets(base), base.addenza}) {
    for (const HKHDataSet* set : sets) list->Append({set->name, set->description});
  }
  LayOutDataList(this, gui::PlainLabel(gui::ToQt(base.name + " - " + base.description)), list);
}

CAddenzaDlg::CAddenzaDlg(const HKDataMap_t& map, QWidget* parent) : QDialog(parent) {
  gui::SetControlId(this, page::kAddenzaSets);
  setWindowTitle(gui::QtText(text::kAddenzaSetsTitle, map.name.substr(0, 3)));

  auto* list = new zelsetup::ColumnList(text::kAddenzaNode,
                                        {text::kAddenzaDataColumn, text::kAddenzaInformationColumn},
                                        kDataListRows);
  gui::SetControlId(list, kList);
  list->SetEmptyText(gui::QtText(text::kNoAddenzaSets));
  HKHSetList owners = map.additional;
  owners.insert(owners.begin(), map.base);
  for (const HKHDataSet* owner : owners) {
    for (const HKHDataSet* set : owner->addenza) {
      list->Append({set->name, owner->name + " - " + set->description});
    }
  }

  QLabel* introduction =
      gui::PlainLabel(gui::QtText(text::kAddenzaSetsIntroduction, map.description));
  gui::SetControlId(introduction, kIntroduction);
  LayOutDataList(this, introduction, list);
}
