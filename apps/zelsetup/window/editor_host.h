// What pages, dialogs and controls may ask of the editor's main window.
#pragma once

class CCfgConfiguration;
class KXDataMap;
class KXLayout;
class QWidget;

namespace zelsetup {

// The four parts of the tree.
enum class TreeMode { kLayouts, kUserInterface, kDataSets, kNotifications };

class EditorHost {
 public:
  virtual CCfgConfiguration& Configuration() = 0;
  virtual bool AdvancedMode() const = 0;
  // One of commands.def, if it is enabled.
  virtual void RunCommand(int id) = 0;
  // While a control takes raw keys, the menus and the keys of all commands are switched off.
  virtual void SetBusy(bool busy) = 0;

  // Brings the tree in line with the data mappings and shows that part of it.
  virtual void RebuildTree(TreeMode mode) = 0;
  // Before a data mapping is deleted or its layouts are replaced.
  virtual void RemoveMappingItem(const KXDataMap& mapping) = 0;
  // Replaces the page on show. That page stays valid until the event loop runs again.
  virtual void SelectLayout(const KXLayout& layout) = 0;

 protected:
  ~EditorHost() = default;
};

// The main window above a widget, also above one in a dialog. None when the widget stands alone.
EditorHost* HostOf(QWidget* widget);

}  // namespace zelsetup
