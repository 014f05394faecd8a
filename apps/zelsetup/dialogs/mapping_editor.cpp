/*
 * Asks for the parts of a data mapping in one dialog with two modes, told apart by whether edited_
 * is null. Both constructors build the same controls and list base sets; the chosen base then
 * decides which additional sets are offered. Changes to the id, the name, the base or a check box
 * end in UpdateOk(), which decides whether OK can be pressed. The result stays in the controls
 * until the caller reads it with NewMapping() or Edit(), whichever fits the constructor used.
 */
#include "apps/zelsetup/dialogs/mapping_editor.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <algorithm>

#include "apps/zelsetup/controls/column_list.h"
#include "apps/zelsetup/controls/info_area.h"
#include "apps/zelsetup/model/hkc_remote.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"
#include "kernel/text/text.h"

using zelsetup::ColumnList;

namespace {

constexpr int kMappingIdLength = 3;

}  // namespace

CMappings::CMappings(HKHSetList installed, IdTest is_taken, QWidget* parent)
    : QDialog(parent), installed_(std::move(installed)), is_taken_(std::move(is_taken)) {
  CreateControls();
  ShowBaseSets();
  OfferAdditionalSets();
}

// The mapping's own base is the sole entry of installed_, and is_taken_ stays empty, so it must
// not be called in this mode. Selecting the base fills the additional list through the signal
// connected in CreateControls(), which also runs UpdateOk(); OK is therefore disabled last.
CMappings::CMappings(const HKDataMap_t& edited, QWidget* parent)
    : QDialog(parent), installed_{edited.base}, edited_(&edited) {
  CreateControls();
  id_->setText(gui::ToQt(edited.name));
  id_->setEnabled(false);
  name_->setText(gui::ToQt(edited.description));
  name_->selectAll();
  ShowBaseSets();
  bases_->Select(edited.base->name);
  bases_->setEnabled(false);
  // OK waits for a change.
  ok_->setEnabled(false);
}

void CMappings::CreateControls() {
  gui::SetControlId(this, page::kMappingEditor);
  setWindowTitle(gui::QtText(text::kMappingEditorTitle));
  auto* info = new KXCInfoArea(this, help::kMappingEditor);
  const bool is_new = edited_ == nullptr;

  id_ = info->Bound(new QLineEdit, kId, help::kMappingId);
  id_->setPlaceholderText(gui::QtText(text::kMappingIdHint));
  name_ = info->Bound(new QLineEdit, kName, help::kMappingName);
  name_->setMaxLength(housekeeping::kLongestText);
  bases_ = info->Bound(new ColumnList(text::kSelectBaseLabel,
                                      {text::kBaseIdColumn, text::kBaseNameColumn}, is_new ? 8 : 1),
                       kBaseList, help::kMappingBase);
  bases_->SetEmptyText(gui::QtText(text::kNoDatasetInstalled));
  additional_ = info->Bound(new ColumnList(text::kSelectAdditionalLabel,
                                           {text::kDatasetIdColumn, text::kDatasetNameColumn}, 4),
                            kAdditionalList, help::kMappingAdditional);
  additional_label_ = new QLabel;
  gui::SetControlId(additional_label_, kAdditionalLabel);

  auto* fields = new QFormLayout;
  fields->addRow(gui::QtText(text::kMappingIdLabel), id_);
  fields->addRow(gui::QtText(text::kMappingNameLabel), name_);
  auto* layout = new QVBoxLayout(this);
  layout->addLayout(fields);
  layout->addSpacing(gui::Lines(this, 0.4));
  layout->addWidget(new QLabel(gui::QtText(text::kSelectBaseLabel)));
  // When editing, the base list takes no share of spare height and leaves it to the additional
  // list; for a new mapping the two share it two to one.
  layout->addWidget(bases_, is_new ? 2 : 0);
  layout->addSpacing(gui::Lines(this, 0.4));
  layout->addWidget(additional_label_);
  layout->addWidget(additional_, 1);
  layout->addWidget(info);
  QDialogButtonBox* buttons = gui::DialogButtons(this, true);
  layout->addWidget(buttons);
  info->FitDialog();
  ok_ = static_cast<QPushButton*>(buttons->buttons().front());
  gui::SetControlId(ok_, kOk);

  // textEdited reports typing but not setText(), so the cleaners can correct a field without
  // calling themselves, and an existing id such as GBR_0001 is not cut when the constructor shows
  // it.
  connect(id_, &QLineEdit::textEdited, this, &CMappings::CleanId);
  connect(name_, &QLineEdit::textEdited, this, &CMappings::CleanName);
  connect(bases_, &QTreeWidget::itemSelectionChanged, this, &CMappings::OfferAdditionalSets);
  connect(additional_, &QTreeWidget::itemClicked, this, &CMappings::UpdateOk);
  connect(additional_, &QTreeWidget::itemChanged, this, &CMappings::UpdateOk);
}

void CMappings::ShowBaseSets() {
  for (const HKHDataSet* base : installed_) {
    // A set gets a row when looking up its name as a base set leads back to this very record;
    // other kinds and further records of the same name are passed over.
    if (HKHFindDataSetInList(base->name, HKHDataSet::kBase, installed_) != base) continue;
    bases_->Prepend({base->name, base->description})->setIcon(0, gui::FlagIcon(base->name));
  }
  bases_->AutoSizeColumns();
}

const HKHDataSet* CMappings::ChosenBase() const {
  return HKHFindDataSetInList(bases_->SelectedKey(), HKHDataSet::kBase, installed_);
}

void CMappings::OfferAdditionalSets() {
  additional_->clear();
  const HKHDataSet* base = ChosenBase();
  for (const HKHDataSet* set :
       base != nullptr ? zelsetup::ListedAdditionalSets(*base) : HKHSetList()) {
    if (!CfgSameDataFamily(base->name, set->name)) continue;
    const bool included = edited_ != nullptr &&
                          HKHFindDataSet(set->name, HKHDataSet::kAdditional, *edited_) != nullptr;
    additional_->Prepend({set->name, set->description})
        ->setCheckState(0, included ? Qt::Checked : Qt::Unchecked);
  }
  additional_->AutoSizeColumns();

  const bool has_rows = additional_->topLevelItemCount() > 0;
  additional_->setEnabled(has_rows);
  additional_->SetEmptyText(
      gui::QtText(base == nullptr ? text::kSelectBaseFirst : text::kNoAdditionalData));
  additional_label_->setText(gui::QtText(has_rows || base == nullptr ? text::kSelectAdditionalLabel
                                                                     : text::kNoAdditionalLabel));
  UpdateOk();
}

// The id becomes the prefix of keys, which have no accents.
void CMappings::CleanId() {
  const QString typed = id_->text();
  const auto end = std::ranges::find_if_not(typed, [](QChar character) {
    return character < QChar(0x80) && character.isLetterOrNumber();
  });
  // Keeps the leading run of ASCII letters and digits, at most three: GB-R becomes GB and GBRX
  // becomes GBR.
  const QString clean = typed.left(std::min<qsizetype>(end - typed.begin(), kMappingIdLength));
  if (clean != typed) id_->setText(clean);
  UpdateOk();
}

void CMappings::CleanName() {
  // A comma separates the fields of a stored mapping, so none may stay in the name. Trimming waits
  // for that case; done on each edit, it would swallow the blank typed between two words.
  if (name_->text().contains(u',')) name_->setText(name_->text().remove(u',').trimmed());
  UpdateOk();
}

void CMappings::UpdateOk() {
  // Other programs make longer ids, such as GBR_0001.
  const bool has_id = edited_ != nullptr || id_->text().size() == kMappingIdLength;
  ok_->setEnabled(has_id && !Name().empty() && ChosenBase() != nullptr);
}

std::string CMappings::Name() const { return gui::FromQt(name_->text().trimmed()); }

std::vector<std::string> CMappings::AdditionalSets(bool only_checked) const {
  std::vector<std::string> names;
  // Prepend() put the rows in reverse, so going from the last to the first restores the order of
  // the sets.
  for (int row = additional_->topLevelItemCount() - 1; row >= 0; --row) {
    const QTreeWidgetItem* item = additional_->topLevelItem(row);
    if (!only_checked || item->checkState(0) == Qt::Checked)
      names.push_back(gui::FromQt(item->text(0)));
  }
  return names;
}

kernel::DataMappingLine CMappings::NewMapping() const {
  kernel::DataMappingLine line{kernel::Upper(gui::FromQt(id_->text())), Name(),
                               AdditionalSets(true)};
  line.sets.insert(line.sets.begin(), bases_->SelectedKey());
  return line;
}

// Needs the constructor that takes an existing mapping, as edited_ is dereferenced. With the
// offered sets beside the chosen ones, an unchecked set can be told from one that was not in the
// list.
zelsetup::MappingEdit CMappings::Edit() const {
  zelsetup::MappingEdit edit{
      .id = edited_->name, .offered = AdditionalSets(false), .chosen = AdditionalSets(true)};
  if (Name() != kernel::Trim(edited_->description)) edit.name = Name();
  return edit;
}

void CMappings::accept() {
  // The test for edited_ comes first because is_taken_ is empty when editing, and calling it would
  // throw. The id is tested in upper case, as NewMapping() returns it.
  if (edited_ == nullptr && is_taken_(NewMapping().id)) {
    gui::Tell(this, gui::QtText(text::kMappingIdTaken));
    id_->setFocus();
    return id_->selectAll();
  }
  QDialog::accept();
}
