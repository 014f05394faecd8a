// The page Addenza Format: the lines of extra data items that follow the address in the current
// layout.
#pragma once

#include "apps/zelsetup/window/cfg_view.h"

class CAddenzaLineBox;
class KXLayout;
class QMenu;
struct KXAddrElem;
namespace zelsetup {
class LineCommands;
}

class CAddenza : public CCfgView {
 public:
  static constexpr int kLines = 1189, kInsertLine = 1192, kDeleteLine = 1193, kAddItem = 119,
                       kRemoveItem = 1187, kEditWidth = 1188;

  explicit CAddenza(zelsetup::EditorHost& host);

  void Store() override;
  void Reload() override;
  void Update() override;

 private:
  QLayout* CreateCommands();
  void BuildAddItemMenu();
  void UpdateButtons();

  void OnInsertLine();
  void OnDeleteLine();
  void OnAddItem(const KXAddrElem& item);
  void OnRemoveItem();
  bool HasRoomForLine();
  // Asks if these DPV items are the last of the layout.
  bool MayRemoveDpvItems(int count);

  KXLayout& layout_;
  CAddenzaLineBox* box_;
  QMenu* add_item_menu_;
  zelsetup::LineCommands* commands_ = nullptr;
  bool items_available_ = false;
  bool warned_of_blank_lines_ = false;
};
