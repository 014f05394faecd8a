// The page Addenza Format: the lines of extra data items that follow the address in the current
// layout.
#pragma once

#include <functional>
#include <vector>

#include "apps/zelsetup/window/cfg_view.h"

class CAddenzaLineBox;
class KXLayout;
class QBoxLayout;
class QMenu;
class QPushButton;
struct KXAddrElem;

class CAddenza : public CCfgView {
 public:
  static constexpr int kLines = 1189, kInsertLine = 1192, kDeleteLine = 1193, kAddItem = 119,
                       kRemoveItem = 1187, kEditWidth = 1188;

  explicit CAddenza(zelsetup::EditorHost& host);

  void Store() override;
  void Reload() override;
  void Update() override;

 private:
  // Each is a button and an item of the context menu.
  struct Command {
    QPushButton* button;
    QAction* item;
    void Enable(bool enabled, QWidget* focus) const;
  };
  Command AddCommand(int id, gui::TextId caption, gui::TextId item, gui::TextId help,
                     void (CAddenza::*run)());
  void BuildAddItemMenu();
  void UpdateButtons();

  void OnInsertLine();
  void OnDeleteLine();
  void OnAddItem(const KXAddrElem& item);
  void OnRemoveItem();
  void OnEditWidth();
  bool HasRoomForLine();
  // Asks if these DPV items are the last of the layout.
  bool MayRemoveDpvItems(int count);

  KXLayout& layout_;
  CAddenzaLineBox* box_;
  QBoxLayout* buttons_;
  QMenu *context_menu_, *add_item_menu_;
  Command insert_line_, delete_line_, add_item_, remove_item_, edit_width_;
  bool items_available_ = false;
  bool warned_of_blank_lines_ = false;
};
