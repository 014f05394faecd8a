/*
 * Fills two lists, the installed sets and the mappings, and turns buttons and the Delete key into
 * changes of the stored configuration. A command takes the selected key from its list, asks or
 * opens a dialog where needed, and passes a function to ApplyDataChanges, or straight to
 * ChangeConfiguration. There the function is run on the configuration, the model is reloaded, the
 * tree is rebuilt and Refresh fills both lists again. Since a reload comes with each change, a
 * command copies beforehand the name or id that it still needs afterwards. The client/server and
 * read-only states are read once, in the constructor, and decide which commands are on offer.
 */
#include "apps/zelsetup/pages/dataset_manager.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>

#include "apps/zelsetup/controls/column_list.h"
#include "apps/zelsetup/dialogs/data_lists.h"
#include "apps/zelsetup/dialogs/file_choice.h"
#include "apps/zelsetup/dialogs/mapping_editor.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

using zelsetup::ColumnList;
using zelsetup::DataKeys;

// The base class is built before on_servers_ has a value, so the choice of its help topic asks the
// host instead.
CFileLoc::CFileLoc(zelsetup::EditorHost& host)
    : CCfgView(host, page::kDatasetManager, text::kDatasetManagerNode,
               host.Configuration().IsClientServer() ? help::kInstalledOnServer
                                                     : help::kDatasetManagerPage),
      on_servers_(Configuration().IsClientServer()),
      read_only_(Configuration().IsReadOnly()) {
  SpreadOutBody();
  if (on_servers_) CreateServerAddress();
  // Both lists and their buttons have to exist before Refresh puts rows in: a change of selection
  // calls UpdateButtons, which reads both lists and sets buttons of both groups.
  CreateInstalledSets();
  CreateMappings();
  if (on_servers_) {
    // Hidden rather than left out, because Refresh and UpdateButtons set the state of these
    // buttons with servers too.
    for (QPushButton* button : {add_, remove_, tidy_up_, remove_mapping_}) button->hide();
  }
  Refresh();
}

void CFileLoc::CreateServerAddress() {
  auto* address = Bound(new QLineEdit(gui::ToQt(Configuration().ServerAddress())), kServerAddress,
                        help::kServerAddress);
  // Read-only and not disabled, so that the address can still be selected and copied; the
  // transparent base takes away the look of an input field.
  address->setReadOnly(true);
  QPalette see_through;
  see_through.setColor(QPalette::Base, Qt::transparent);
  address->setPalette(see_through);
  auto* form = new QFormLayout;
  Body().addLayout(form);
  form->addRow(gui::QtText(text::kServerAddressLabel), address);
}

void CFileLoc::CreateInstalledSets() {
  installed_ =
      new ColumnList(text::kInstalledSetsGroup,
                     {text::kInstalledDataColumn, text::kReleaseColumn, text::kLocationColumn}, 3);
  Bound(installed_, kInstalled, on_servers_ ? help::kInstalledOnServer : help::kInstalledSets);
  installed_->SetEmptyText(gui::QtText(text::kNoDatasetInstalled));
  connect(installed_, &QTreeWidget::itemSelectionChanged, this, &CFileLoc::UpdateButtons);

  // For an installed set the Delete key runs the same command as the button, question included.
  QBoxLayout& row = AddGroup(text::kInstalledSetsGroup, installed_, &CFileLoc::OnRemove);
  add_ = AddButton(row, text::kAddDatasetButton, kAdd, help::kAddDataset, &CFileLoc::OnAdd);
  remove_ = AddButton(row, text::kRemoveDatasetButton, kRemove, help::kRemoveDataset,
                      &CFileLoc::OnRemove);
  tidy_up_ = AddButton(row, text::kTidyUpButton, kTidyUp, help::kTidyUp, &CFileLoc::OnTidyUp);
  row.addStretch();
  // This command only needs a selected set, so it stays usable in a read-only configuration.
  additional_data_ = AddButton(row, text::kAdditionalDataButton, kAdditionalData,
                               help::kAdditionalData, &CFileLoc::OnAdditionalData);
}

void CFileLoc::CreateMappings() {
  mappings_ =
      new ColumnList(text::kMappingsGroup, {text::kMappingIdColumn, text::kMappingNameColumn}, 3);
  Bound(mappings_, kMappings, on_servers_ ? help::kMappingsOnServer : help::kMappings);
  mappings_->SetEmptyText(gui::QtText(text::kNoMappingsYet));
  connect(mappings_, &QTreeWidget::itemSelectionChanged, this, &CFileLoc::UpdateButtons);

  // The Delete key removes a mapping without a question, whereas the button goes through
  // OnRemoveMapping, which asks first.
  QBoxLayout& row = AddGroup(text::kMappingsGroup, mappings_, &CFileLoc::RemoveMapping);
  add_mapping_ = AddButton(row, text::kAddMappingButton, kAddMapping, help::kAddMapping,
                           &CFileLoc::OnAddMapping);
  edit_mapping_ = AddButton(row, text::kEditMappingButton, kEditMapping, help::kEditMapping,
                            &CFileLoc::OnEditMapping);
  remove_mapping_ = AddButton(row, text::kRemoveMappingButton, kRemoveMapping, help::kRemoveMapping,
                              &CFileLoc::OnRemoveMapping);
  row.addStretch();
}

QBoxLayout& CFileLoc::AddGroup(gui::TextId title, zelsetup::ColumnList* list,
                               Command on_delete_key) {
  auto* group = new QGroupBox(gui::QtText(title));
  // Both groups get the stretch factor 1 and so share the spare height evenly.
  Body().addWidget(group, 1);
  auto* column = new QVBoxLayout(group);
  column->addWidget(list);
  auto* buttons = new QHBoxLayout;
  column->addLayout(buttons);

  // The key works apart from the buttons, so disabling those would not stop it: a read-only page
  // makes no shortcut at all.
  if (read_only_) {
    list->viewport()->setBackgroundRole(QPalette::Window);
  } else {
    // Each list has its own Delete shortcut. WidgetShortcut lets only the list with the focus
    // react, and without auto-repeat a key held down does not remove one row after another.
    auto* key = new QShortcut(Qt::Key_Delete, list, nullptr, nullptr, Qt::WidgetShortcut);
    key->setAutoRepeat(false);
    // The outer lambda runs long after this method has returned, so it holds a copy of
    // on_delete_key and not a reference to the parameter.
    connect(key, &QShortcut::activated, this,
            [=, this] { gui::Guarded([&] { (this->*on_delete_key)(); }); });
  }
  return *buttons;
}

QPushButton* CFileLoc::AddButton(QBoxLayout& row, gui::TextId caption, int id, gui::TextId help,
                                 Command command) {
  auto* button = Bound(new QPushButton(gui::QtText(caption)), id, help);
  row.addWidget(button);
  connect(button, &QPushButton::clicked, this,
          [=, this] { gui::Guarded([&] { (this->*command)(); }); });
  return button;
}

// The newest entries come first.
void CFileLoc::Refresh() {
  // Clearing the lists drops their selection, so both keys are noted first and selected again once
  // the rows are back.
  const std::string selected_set = installed_->SelectedKey();
  const std::string selected_mapping = mappings_->SelectedKey();
  installed_->clear();
  for (const zelsetup::SharedDataSet& set : Configuration().GetInstalledDataSets()) {
    QTreeWidgetItem* row =
        installed_->Prepend({set->name, kernel::DateText("dd/mm/yyyy", set->date)});
    row->setIcon(0, gui::FlagIcon(set->name));
    row->setText(2, gui::FileNameToQt(set->directory));
  }
  mappings_->clear();
  // Prepend turns the stored order round: WLS followed by GBA in the configuration shows as GBA
  // above WLS.
  for (const auto& mapping : Configuration().DataMaps()) {
    mappings_->Prepend({mapping->Name(), mapping->GetDescription()})
        ->setIcon(0, gui::FlagIcon(mapping->GetBaseDataSetName()));
  }

  installed_->AutoSizeColumns();
  mappings_->AutoSizeColumns();
  installed_->Select(selected_set);
  mappings_->Select(selected_mapping);
  // This looks at the model's own copy, which may be older than what is stored; OnTidyUp therefore
  // searches again in freshly fetched text. The state hangs on no selection, which is why
  // UpdateButtons leaves this button alone.
  tidy_up_->setEnabled(!read_only_ &&
                       !FindUnusedData(Configuration().Remote().PrivateCopy()).empty());
  // Called directly as well, because a refill that leaves the selection as it was need not raise
  // itemSelectionChanged.
  UpdateButtons();
}

void CFileLoc::UpdateButtons() {
  const bool has_set = !installed_->selectedItems().isEmpty();
  const bool has_mapping = !mappings_->selectedItems().isEmpty();
  // With servers, mappings can be added and edited even if the configuration counts as read-only.
  // Removing one still needs a writable configuration.
  const bool may_map = on_servers_ || !read_only_;
  add_->setEnabled(!read_only_);
  KXMfcEnableDlgItem(remove_, !read_only_ && has_set, installed_);
  additional_data_->setEnabled(has_set);
  add_mapping_->setEnabled(may_map);
  KXMfcEnableDlgItem(edit_mapping_, may_map && has_mapping, mappings_);
  KXMfcEnableDlgItem(remove_mapping_, !read_only_ && has_mapping, mappings_);
}

// Case does not count, so a set stored as "gbr" is found for "GBR". The result is null if no
// installed set has the name.
zelsetup::SharedDataSet CFileLoc::InstalledSet(std::string_view name) const {
  for (const zelsetup::SharedDataSet& set : Configuration().GetInstalledDataSets()) {
    if (kernel::EqualNoCase(set->name, name)) return set;
  }
  return nullptr;
}

// The mapping belongs to the model, so callers take what they need from the pointer before they
// start a change, which reloads the model. They also have to expect null.
const KXDataMap* CFileLoc::SelectedMapping() const {
  return Configuration().FindDataMap(mappings_->SelectedKey());
}

const HKHDataSets& CFileLoc::LoadedSets() const {
  // The method gives a reference, so the case without details needs an empty list that outlives
  // the call.
  static const HKHDataSets kNone;
  const auto& details = Configuration().Remote().GetDataDetails();
  return details != nullptr ? details->sets : kNone;
}

std::vector<zelsetup::UnusedData> CFileLoc::FindUnusedData(const KXIni& configuration) const {
  // The qualified name is needed: a plain FindUnusedData would find this method and not the
  // function of the model.
  return zelsetup::FindUnusedData(configuration, LoadedSets());
}

// Only Yes lets a command go on; whatever else comes back from the question counts as a refusal.
bool CFileLoc::Confirm(const QString& question) {
  using gui::Answer;
  return gui::Ask(this, {.text = question,
                         .tone = gui::Tone::kWarning,
                         .answers = {Answer::kYes, Answer::kNo},
                         .preferred = 1}) == Answer::kYes;
}

void CFileLoc::OnAdd() {
  std::vector<const HKDataMap_t*> maps;
  for (const auto& mapping : Configuration().DataMaps())
    maps.push_back(mapping->GetDataMapRecord());
  // The folder that the present mappings have in common is handed to the choice of a file.
  const auto added =
      zelsetup::ChooseDataSet(this, Configuration(), zelsetup::CommonDataFolder(maps));
  if (added == nullptr) return;

  const zelsetup::SharedDataSet replaced = InstalledSet(added->name);
  // A set of this name is already in use. From the same folder there is nothing to do; from
  // another folder it is a replacement, and the question shows both release dates.
  if (replaced != nullptr) {
    if (zelsetup::IsSameFolder(replaced->directory, added->directory)) return;
    if (!Confirm(gui::QtText(text::kConfirmReplaceDataset, replaced->date_text, added->date_text)))
      return;
  }
  ApplyDataChanges([&](DataKeys& keys) {
    keys.Activate(*added, replaced.get());
    // Only a set that is new here gets a mapping of its own. After a replacement the existing
    // mappings simply go on with the new files.
    if (replaced == nullptr) keys.AddMappingFor(*added);
  });
  // Refresh has restored the earlier selection, so the added set is selected after it.
  installed_->Select(added->name);
}

void CFileLoc::OnRemove() {
  const zelsetup::SharedDataSet set = InstalledSet(installed_->SelectedKey());
  if (set == nullptr || !Confirm(gui::QtText(text::kConfirmDeactivate, set->name))) return;
  ApplyDataChanges([&](DataKeys& keys) { keys.Deactivate(*set); });
}

void CFileLoc::OnTidyUp() {
  // Files are about to be deleted, so the search goes by the text as it is stored now and not by
  // the model's copy.
  KXIni current;
  if (const KXStatus status = Configuration().FetchCurrentText(current); status != 0) {
    return TellWriteFailure(status);
  }
  const std::vector<zelsetup::UnusedData> unused = FindUnusedData(current);
  // The button was enabled by the older copy, and by now nothing may be left to delete.
  if (unused.empty()) {
    tidy_up_->setEnabled(false);
    return gui::Tell(this, gui::QtText(text::kNothingToPurge), gui::Tone::kInformation);
  }

  constexpr char kNextListLine[] = "\r\n    ";
  // Each pattern goes on a line of its own, indented by four blanks. The separator follows every
  // pattern, so the list ends in a line of blanks before the closing question.
  std::string question = gui::Text(text::kFilesToPurge) + "\r\n" + kNextListLine;
  for (const zelsetup::UnusedData& set : unused) question += set.pattern + kNextListLine;
  if (!Confirm(gui::ToQt(question + gui::Text(text::kConfirmPurge)))) return;

  // The function gets the very list that was confirmed. It works on the whole configuration
  // instead of DataKeys, hence no ApplyDataChanges.
  ChangeConfiguration(
      [&](KXIni& configuration) { return DeleteUnusedData(unused, configuration, LoadedSets()); });
  // Refresh disables Tidy Up once nothing is left to delete, and a disabled button cannot keep the
  // focus.
  add_->setFocus();
}

void CFileLoc::OnAdditionalData() {
  const zelsetup::SharedDataSet set = InstalledSet(installed_->SelectedKey());
  if (set == nullptr) return;
  CAdditionalDataSets dialog(*set, this);
  gui::RunModal(dialog);
}

void CFileLoc::OnAddMapping() {
  HKHSetList bases;
  for (const auto& set : Configuration().GetInstalledDataSets()) bases.push_back(set.get());
  // A line keeps its id even while the engine can make no mapping of it.
  const DataKeys known = DataKeys::Read(Configuration().Remote().PrivateCopy());
  // The dialog asks known whether an id is taken, so known is declared before it and outlives it.
  CMappings dialog(
      bases, [&](const std::string& id) { return known.HasMapping(id); }, this);
  if (gui::RunModal(dialog) != QDialog::Accepted) return;

  // Taken out as a value, since it is needed both for the change and for the selection after the
  // reload.
  const kernel::DataMappingLine added = dialog.NewMapping();
  ApplyDataChanges([&](DataKeys& keys) { keys.AddMapping(added); });
  mappings_->Select(added.id);
}

void CFileLoc::OnEditMapping() {
  const KXDataMap* mapping = SelectedMapping();
  if (mapping == nullptr) return;
  CMappings dialog(*mapping->GetDataMapRecord(), this);
  if (gui::RunModal(dialog) != QDialog::Accepted) return;
  // The lambda owns its copy of the edit and needs neither the dialog nor the mapping any more.
  ApplyDataChanges([edit = dialog.Edit()](DataKeys& keys) { keys.EditMapping(edit); });
}

void CFileLoc::OnRemoveMapping() {
  const KXDataMap* mapping = SelectedMapping();
  if (mapping == nullptr) return;
  if (Confirm(gui::QtText(text::kConfirmRemoveMapping, mapping->GetDescription()))) RemoveMapping();
}

void CFileLoc::RemoveMapping() {
  const std::string id = mappings_->SelectedKey();
  // The Delete key also works with no row selected; the key is then empty and nothing is written.
  if (!id.empty()) ApplyDataChanges([&](DataKeys& keys) { keys.RemoveMapping(id); });
}

void CFileLoc::ApplyDataChanges(const std::function<void(DataKeys&)>& change) {
  ChangeConfiguration([&](KXIni& configuration) {
    // The keys come from the configuration that is handed in for writing, not from the model's
    // copy, so the change builds on what stands there.
    DataKeys keys = DataKeys::Read(configuration);
    change(keys);
    return keys.Write(configuration);
  });
}

void CFileLoc::ChangeConfiguration(const std::function<KXStatus(KXIni&)>& change) {
  const gui::WaitCursor writing;
  // The model has named the servers that it did not reach; the others have the change.
  const KXStatus status = Configuration().ChangeServerKeys(change);
  // kNotMirrored goes on as a success, because part of the servers now hold the change and the
  // page has to show it. Any other failure leaves model, tree and lists as they were.
  if (status != 0 && status != zelsetup::kNotMirrored) return TellWriteFailure(status);

  // Tree and lists are built from the model, so it is reloaded first. They are rebuilt even when
  // the reload reports an error.
  if (Configuration().Reload() < 0) CErrorLog::Instance().ShowErrorDialog();
  Host().RebuildTree(zelsetup::TreeMode::kDataSets);
  Refresh();
}

void CFileLoc::TellWriteFailure(KXStatus status) {
  gui::Tell(this, gui::QtText(text::kCannotWriteDataKeys, KXErrorText(status)));
}
