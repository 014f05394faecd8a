// The two pages that switch something on or off for each element of a layout: Element
// Capitalisation and Auto Formatting. Each change goes into the layout at once, and shows in the
// preview.
#pragma once

#include "apps/zelsetup/controls/element_list.h"
#include "apps/zelsetup/window/cfg_view.h"

class CFmtPrevw;

namespace zelsetup {

// A list with buttons beside it, above the preview.
class ElementPage : public CCfgView {
 public:
  void Update() override;

 protected:
  ElementPage(EditorHost& host, int id, gui::TextId title, gui::TextId explanation,
              ElementFilter filter);

  void SetList(gui::TextId caption, ElementList* list);
  void AddButton(int id, gui::TextId caption, gui::TextId explanation, std::function<void()> work);
  virtual void Changed();

  KXLayout& layout_;

 private:
  ElementFilter filter_;
  ElementList* list_ = nullptr;
  QVBoxLayout* buttons_ = nullptr;
  CFmtPrevw* preview_ = nullptr;
};

}  // namespace zelsetup

class CCapitalise : public zelsetup::ElementPage {
 public:
  static constexpr int kListId = 1064, kChangeCaseId = 1073, kChangeAllId = 1075;

  explicit CCapitalise(zelsetup::EditorHost& host);

 private:
  void Changed() override;
};

class CRunningOrderDlg : public zelsetup::ElementPage {
 public:
  static constexpr int kListId = 1316, kAllId = 1317, kNoneId = 1318;

  explicit CRunningOrderDlg(zelsetup::EditorHost& host);
};
