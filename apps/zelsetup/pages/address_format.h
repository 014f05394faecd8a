// The Address Format page: the lines of a layout and the elements that are fixed to them. Each
// change goes into the layout at once, and shows in the preview.
#pragma once

#include <functional>

#include "apps/zelsetup/window/cfg_view.h"

class CFmtPrevw;
class KXCAddrLineBox;
class QMenu;
struct KXAddrElem;
namespace zelsetup {
class LineCommands;
}

class CFormat : public CCfgView {
 public:
  static constexpr int kLinesId = 1002, kInsertId = 1091, kDeleteId = 1092, kFixId = 1332,
                       kUnfixId = 32789, kEditWidthId = 1188;

  explicit CFormat(zelsetup::EditorHost& host);

  void Store() override;
  void Update() override;

 private:
  QLayout* CreateCommands();
  void InsertLine();
  void DeleteLine();
  void FixElement(const KXAddrElem& element);
  bool HasRoomForLine();
  void UpdateButtons();

  KXLayout& layout_;
  KXCAddrLineBox* lines_;
  QMenu* fix_menu_;
  zelsetup::LineCommands* commands_ = nullptr;
  CFmtPrevw* preview_ = nullptr;
};
