// The page Dataset Manager: the base sets in use and the data mappings. Its commands do not wait
// for Save, and take no unsaved edit along.
#pragma once

#include <functional>

#include "apps/zelsetup/model/hkc_remote.h"
#include "apps/zelsetup/model/unused_data.h"
#include "apps/zelsetup/window/cfg_view.h"

class QBoxLayout;
class QPushButton;
namespace zelsetup {
class ColumnList;
}

class CFileLoc : public CCfgView {
 public:
  static constexpr int kInstalled = 1335, kAdd = 1153, kRemove = 1156, kTidyUp = 1207,
                       kAdditionalData = 1328, kMappings = 1401, kAddMapping = 1402,
                       kEditMapping = 1404, kRemoveMapping = 1403, kServerAddress = 177;

  explicit CFileLoc(zelsetup::EditorHost& host);

  void Reload() override { Refresh(); }
  void Update() override { Refresh(); }

 private:
  using Command = void (CFileLoc::*)();

  void CreateServerAddress();
  void CreateInstalledSets();
  void CreateMappings();
  // Gives the row for the list's buttons.
  QBoxLayout& AddGroup(gui::TextId title, zelsetup::ColumnList* list, Command on_delete_key);
  QPushButton* AddButton(QBoxLayout& row, gui::TextId caption, int id, gui::TextId help,
                         Command command);
  void Refresh();
  void UpdateButtons();

  zelsetup::SharedDataSet InstalledSet(std::string_view name) const;
  const KXDataMap* SelectedMapping() const;
  std::vector<zelsetup::UnusedData> FindUnusedData(const KXIni& configuration) const;
  const HKHDataSets& LoadedSets() const;
  bool Confirm(const QString& question);

  void OnAdd();
  void OnRemove();
  void OnTidyUp();
  void OnAdditionalData();
  void OnAddMapping();
  void OnEditMapping();
  void OnRemoveMapping();
  void RemoveMapping();

  // Both write the configuration, and bring the model, the tree and the page in line with it.
  void ApplyDataChanges(const std::function<void(zelsetup::DataKeys&)>& change);
  void ChangeConfiguration(const std::function<KXStatus(KXIni&)>& change);
  void TellWriteFailure(KXStatus status);

  const bool on_servers_, read_only_;
  zelsetup::ColumnList *installed_, *mappings_;
  QPushButton *add_, *remove_, *tidy_up_, *additional_data_;
  QPushButton *add_mapping_, *edit_mapping_, *remove_mapping_;
};
