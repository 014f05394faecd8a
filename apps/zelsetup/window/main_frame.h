// The editor's main window: menus and tool bar, the tree on the left, and on the right the page of
// the tree's selected item.
#pragma once

#include <QMainWindow>

#include "apps/zelsetup/pages/pages.h"
#include "apps/zelsetup/window/context_help.h"
#include "apps/zelsetup/window/editor_host.h"
#include "gui/framework/qt/commands.h"

class CCfgTree;
class CCfgView;
class QSplitter;

class CMainFrame final : public QMainWindow, public zelsetup::EditorHost {
 public:
  // The configuration is open, and outlives the window.
  explicit CMainFrame(CCfgConfiguration& model);
  ~CMainFrame() override;

  // Shows the window where it was last, on the Layout Manager.
  void Start();
  // Offers to save what is unsaved. False when the editor must stay open.
  bool MayClose();

  CCfgConfiguration& Configuration() override { return model_; }
  bool AdvancedMode() const override;
  void RunCommand(int id) override;
  void SetBusy(bool busy) override;
  void RebuildTree(zelsetup::TreeMode mode) override;
  void RemoveMappingItem(const KXDataMap& mapping) override;
  void SelectLayout(const KXLayout& layout) override;

  // For the tree. The page that ShowPage replaces has been stored.
  void StorePage();
  void ReloadPage();
  void ShowPage(zelsetup::PageKind kind, KXDataMap* mapping, KXLayout* layout);

  CCfgTree& Tree() const { return *tree_; }
  CCfgView* Page() const { return page_; }
  QAction* Action(int id) const { return commands_.Action(id); }
  zelsetup::ContextHelp& Help() { return help_; }
  QSize sizeHint() const override;

 protected:
  void closeEvent(QCloseEvent* event) override;
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  void PrepareCommands();
  void BuildMenus();
  void BuildToolBar();
  void UpdateCommands();

  void Execute(int id);
  void ExecuteOnConfiguration(int id);
  bool Save();
  void EditKeywords();
  void SwitchPane();

  CCfgConfiguration& model_;
  gui::Commands commands_;
  zelsetup::ContextHelp help_;
  QSplitter* splitter_;
  CCfgTree* tree_;
  QWidget* page_holder_;
  CCfgView* page_ = nullptr;
};
