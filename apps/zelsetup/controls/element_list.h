// A list of some of a layout's elements, each with a switch: one bit of its flags in the layout.
#pragma once

#include <functional>

#include "apps/zelsetup/model/element_catalogue.h"
#include "gui/framework/qt/list_view.h"

class KXLayout;

namespace zelsetup {

class ElementList : public CListCtrlEx {
 public:
  // Lists the elements that pass the filter.
  void Fill(ElementFilter filter);
  // Space and Enter switch the current row.
  void Switch(int row);
  void SwitchAll();

  // After bits of the layout's elements have changed.
  std::function<void()> on_change;

  QSize sizeHint() const override;

 protected:
  ElementList(KXLayout& layout, uint32_t flag);

  bool HasFlag(const KXAddrElem& element) const { return (element.flags & flag_) != 0; }
  // Switches those for which `wanted` says so.
  void SwitchWhere(const std::function<bool(int row)>& wanted);
  const KXAddrElem& ElementOf(int row) const;
  virtual void ShowRow(QTreeWidgetItem& item, const KXAddrElem& element) const = 0;
  void initViewItemOption(QStyleOptionViewItem* option) const override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void ShowRows();

  KXLayout& layout_;
  const uint32_t flag_;
  std::vector<size_t> indexes_;  // of each row's element in the layout
};

}  // namespace zelsetup

// The switch is a check box.
class KXCCheckListBox : public zelsetup::ElementList {
 public:
  // `inverted` names the elements whose box is checked while their bit is clear.
  KXCCheckListBox(KXLayout& layout, uint32_t flag, std::function<bool(const KXAddrElem&)> inverted);

  void CheckAll(bool checked);

 private:
  bool IsChecked(const KXAddrElem& element) const { return HasFlag(element) != inverted_(element); }
  void ShowRow(QTreeWidgetItem& item, const KXAddrElem& element) const override;

  const std::function<bool(const KXAddrElem&)> inverted_;
};

// The switch is the capitalisation, which the name itself shows. A double click switches too.
class CODList : public zelsetup::ElementList {
 public:
  explicit CODList(KXLayout& layout);

 private:
  void ShowRow(QTreeWidgetItem& item, const KXAddrElem& element) const override;
};
