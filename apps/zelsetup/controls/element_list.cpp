/*
 * Shows a filtered part of a layout's elements as rows and flips one flag bit per row directly in
 * the layout. Fill records where each row's element stands in the layout. Switch, SwitchAll and
 * CheckAll end in SwitchWhere, which flips bits, redraws the rows through the subclass's ShowRow
 * and then calls on_change. Since rows are tied to positions, Fill must run again once elements
 * are added, removed or reordered.
 */
#include "apps/zelsetup/controls/element_list.h"

#include <QKeyEvent>

#include "apps/zelsetup/model/layout.h"
#include "gui/framework/qt/colours.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

namespace zelsetup {

ElementList::ElementList(KXLayout& layout, uint32_t flag) : layout_(layout), flag_(flag) {
  setHeaderHidden(true);
}

QSize ElementList::sizeHint() const { return {gui::Characters(this, 30), 6 * RowHeight()}; }

void ElementList::Fill(ElementFilter filter) {
  KXAddrElemPList listed = layout_.elements;
  CfgFilterElements(listed, filter);

  clear();
  indexes_.clear();
  for (const KXAddrElem& element : listed) {
    const auto own = std::ranges::find(layout_.elements, element.number, &KXAddrElem::number);
    indexes_.push_back(own - layout_.elements.begin());
    new QTreeWidgetItem(this);
  }
  ShowRows();
  setCurrentItem(topLevelItem(0));
}

const KXAddrElem& ElementList::ElementOf(int row) const { return layout_.elements[indexes_[row]]; }

void ElementList::ShowRows() {
  // ShowRow changes items, which emits itemChanged. KXCCheckListBox answers that signal with
  // Switch, so without the blocker a redraw would flip bits again.
  const QSignalBlocker no_echo(this);
  for (int row = 0; row < topLevelItemCount(); ++row) ShowRow(*topLevelItem(row), ElementOf(row));
}

void ElementList::SwitchWhere(const std::function<bool(int)>& wanted) {
  for (int row = 0; row < topLevelItemCount(); ++row) {
    if (wanted(row)) layout_.elements[indexes_[row]].flags ^= flag_;
  }
  ShowRows();
  if (on_change) gui::Guarded(on_change);
}

// Row -1, which currentIndex gives when there is no current row, matches nothing, so no bit
// changes.
void ElementList::Switch(int row) {
  SwitchWhere([row](int other) { return other == row; });
}

void ElementList::SwitchAll() {
  SwitchWhere([](int) { return true; });
}

// Only the list that has the focus shows its selection in colour.
void ElementList::initViewItemOption(QStyleOptionViewItem* option) const {
  CListCtrlEx::initViewItemOption(option);
  if (hasFocus()) return;
  const QColor ink = palette().color(QPalette::Text);
  option->palette.setColor(QPalette::Highlight,
                           gui::Mix(palette().color(QPalette::Base), ink, 0.1));
  option->palette.setColor(QPalette::HighlightedText, ink);
}

void ElementList::keyPressEvent(QKeyEvent* event) {
  const int key = event->key();
  if (key != Qt::Key_Space && key != Qt::Key_Return && key != Qt::Key_Enter) {
    return CListCtrlEx::keyPressEvent(event);
  }
  Switch(currentIndex().row());
}

}  // namespace zelsetup

KXCCheckListBox::KXCCheckListBox(KXLayout& layout, uint32_t flag,
                                 std::function<bool(const KXAddrElem&)> inverted)
    : ElementList(layout, flag), inverted_(std::move(inverted)) {
  // A click has already changed the box; Switch flips the bit, and ShowRow then sets the box from
  // it.
  connect(this, &QTreeWidget::itemChanged, this,
          [this](QTreeWidgetItem* item) { Switch(indexOfTopLevelItem(item)); });
}

void KXCCheckListBox::CheckAll(bool checked) {
  // Flips only the boxes that differ. An inverted element with its bit clear counts as checked
  // (false != true), so CheckAll(false) sets its bit.
  SwitchWhere([&](int row) { return IsChecked(ElementOf(row)) != checked; });
}

void KXCCheckListBox::ShowRow(QTreeWidgetItem& item, const KXAddrElem& element) const {
  item.setText(0, gui::ToQt(element.name));
  item.setCheckState(0, IsChecked(element) ? Qt::Checked : Qt::Unchecked);
}

CODList::CODList(KXLayout& layout) : ElementList(layout, KXAddrElem::kCapitalise) {
  connect(this, &QTreeWidget::itemDoubleClicked, this,
          [this](QTreeWidgetItem* item) { Switch(indexOfTopLevelItem(item)); });
}

void CODList::ShowRow(QTreeWidgetItem& item, const KXAddrElem& element) const {
  const bool is_usual = (element.kind & (KXAddrElem::kStandard | KXAddrElem::kSubItem)) != 0;
  item.setText(0, gui::ToQt((is_usual ? "" : "* ") + element.DisplayText()));
  // Scales from the list's font, not the item's, so repeated redraws do not add up.
  item.setFont(0, gui::Scaled(font(), 1, HasFlag(element)));
}
