/*
 * Lets the user edit the extra lines of the current layout in a line box, which works on a copy.
 * Reload fills the box from the layout and Store writes the lines back; until then the layout
 * keeps its old ones. Update rebuilds the menu of items and the state of the buttons. The commands
 * that take an item out ask MayRemoveDpvItems first, so that the last delivery point item goes
 * only after a yes.
 */
#include "apps/zelsetup/pages/addenza.h"

#include <QBoxLayout>
#include <QMenu>
#include <algorithm>

#include "apps/zelsetup/controls/line_box.h"
#include "apps/zelsetup/controls/line_commands.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/element_catalogue.h"
#include "apps/zelsetup/model/installed_data.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/text.h"

namespace {

// Delivery points are checked only for layouts that ask for an item of this set.
bool IsDpvItem(const KXAddrElem& item) {
  return item.description == "Delivery Point Validation (DPV)";
}

int DpvItemsOn(const KXAddrLine& line) {
  return static_cast<int>(std::ranges::count_if(line.Elements(), IsDpvItem));
}

// Descriptions may come with their "&" doubled already.
QString AddenzaMenuText(const std::string& text) {
  // Pairs become single first, so that "A & B" and "A && B" reach Literal in the same form and
  // give the same entry.
  return gui::Literal(gui::ToQt(text).replace("&&", "&"));
}

}  // namespace

// Needs a current layout, which is kept by reference and must outlive the page. The commands are
// made before Reload, since that ends in UpdateButtons, which uses them.
CAddenza::CAddenza(zelsetup::EditorHost& host)
    : CCfgView(host, page::kAddenza, text::kAddenzaFormatTitle, help::kAddenzaPage),
      layout_(*Configuration().CurrentLayout()),
      box_(Bound(new CAddenzaLineBox, kLines, help::kAddenzaLines)),
      add_item_menu_(new QMenu(this)) {
  auto* row = new QHBoxLayout;
  Body().addLayout(row);
  row->addWidget(box_, 1);
  row->addLayout(CreateCommands());

  box_->setAccessibleName(gui::QtText(text::kAddenzaLinesName));
  box_->on_select = [this] { UpdateButtons(); };
  box_->on_remove_item = [this] { OnRemoveItem(); };
  box_->may_replace = [this](const KXAddrElem& item) {
    return MayRemoveDpvItems(IsDpvItem(item) ? 1 : 0);
  };
  CAddenza::Reload();
}

QLayout* CAddenza::CreateCommands() {
  commands_ = new zelsetup::LineCommands(*box_, InfoArea());
  commands_->Add(
      {kInsertLine, text::kInsertLineButton, text::kInsertLineItem, help::kInsertAddenzaLine},
      [this] { OnInsertLine(); });
  commands_->Add(
      {kDeleteLine, text::kDeleteLineButton, text::kDeleteLineItem, help::kDeleteAddenzaLine},
      [this] { OnDeleteLine(); });
  commands_->AddGap();
  // Opens a menu instead of running an action. It is still empty here; BuildAddItemMenu fills it.
  commands_->Add({kAddItem, text::kAddItemButton, text::kAddItemMenu, help::kAddAddenzaItem},
                 add_item_menu_);
  commands_->Add(
      {kRemoveItem, text::kRemoveItemButton, text::kRemoveItemItem, help::kRemoveAddenzaItem},
      [this] { OnRemoveItem(); });
  commands_->AddGap();
  commands_->Add(
      {kEditWidth, text::kEditWidthButton, text::kEditWidthItem, help::kEditAddenzaWidth},
      [this] { box_->EditWidth(); });
  return commands_;
}

// Whatever the box holds that was not stored is lost.
void CAddenza::Reload() {
  box_->FillLines({layout_.addenza_lines.begin(), layout_.addenza_lines.end()});
  CAddenza::Update();
}

void CAddenza::Update() {
  // Comes first, for it sets items_available_, on which the box and the buttons depend.
  BuildAddItemMenu();
  box_->SetItemsAvailable(items_available_);
  UpdateButtons();
}

// A menu for each set, and within it one for each item that has several forms.
void CAddenza::BuildAddItemMenu() {
  // A copy, as the filter cuts the list down. It lives no longer than this call, so each action
  // captures an item of its own.
  KXAddrElemPList items = layout_.addenza_elements;
  CfgFilterElements(items, {.refused = KXAddrElem::kNotOffered,
                            .object_type = KXAddrElem::kAddenzaObject,
                            .advanced = Host().AdvancedMode()});
  items_available_ = !items.empty();
  // clear() takes away the actions but not the submenus, which are children of the menu and would
  // pile up with each rebuild. Only direct children are deleted, since a nested menu goes with its
  // parent.
  qDeleteAll(add_item_menu_->findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  add_item_menu_->clear();

  auto is = [&items](size_t index, uint32_t kind) {
    return index < items.size() && (items[index].kind & kind) != 0;
  };
  QMenu *set_menu = add_item_menu_, *forms_menu = nullptr;
  for (size_t i = 0; i < items.size(); ++i) {
    const KXAddrElem& item = items[i];
    if (i > 0 && !CfgSameDataFamily(items[i - 1].code, item.code)) add_item_menu_->addSeparator();
    if (is(i, KXAddrElem::kFirstOfSet))
      set_menu = add_item_menu_->addMenu(AddenzaMenuText(item.description));

    // A sub-item stays in the menu of forms that is open; any other item closes it. Take X with
    // sub-item Y, then a plain Z: the set's menu gets a menu X, which holds X and Y, and after it
    // the entry Z. Where the filter has taken Y away, X is a plain entry too.
    if (is(i, KXAddrElem::kFirstOfSet) || !is(i, KXAddrElem::kSubItem)) forms_menu = nullptr;
    if (forms_menu == nullptr && is(i, KXAddrElem::kHasSubItems) &&
        is(i + 1, KXAddrElem::kSubItem)) {
      forms_menu = set_menu->addMenu(AddenzaMenuText(item.name));
    }
    (forms_menu != nullptr ? forms_menu : set_menu)
        ->addAction(AddenzaMenuText(item.name), this, [this, item] { OnAddItem(item); });
  }
}

void CAddenza::UpdateButtons() {
  const bool on_line = box_->CurrentLine() != nullptr;
  commands_->Enable(kInsertLine, items_available_);
  // Does not depend on items_available_, so lines can be deleted even when there is no item to
  // offer.
  commands_->Enable(kDeleteLine, on_line);
  commands_->Enable(kAddItem, items_available_);
  commands_->Enable(kRemoveItem, items_available_ && box_->CurrentElement() != nullptr);
  commands_->Enable(kEditWidth, items_available_ && on_line);
}

bool CAddenza::HasRoomForLine() {
  if (box_->LineCount() < KXLayout::kMostLines) return true;
  gui::Tell(this, gui::QtText(text::kMostAddenzaLines, KXLayout::kMostLines));
  return false;
}

// Counts what is in the box, so it must be asked before the change is made. With two DPV items in
// all, removing one passes without a question, as 1 < 2; deleting a line that holds both asks.
bool CAddenza::MayRemoveDpvItems(int count) {
  int all = 0;
  for (const KXAddrLine& line : box_->Lines()) all += DpvItemsOn(line);
  if (count == 0 || count < all) return true;
  return gui::Ask(this, {.text = gui::QtText(text::kConfirmRemoveDpv),
                         .answers = {gui::Answer::kYes, gui::Answer::kNo}}) == gui::Answer::kYes;
}

void CAddenza::OnInsertLine() {
  if (HasRoomForLine()) box_->InsertLine();
}

void CAddenza::OnDeleteLine() {
  const KXAddrLine* line = box_->CurrentLine();
  if (line != nullptr && MayRemoveDpvItems(DpvItemsOn(*line))) box_->DeleteLine();
}

void CAddenza::OnAddItem(const KXAddrElem& item) {
  // Without a current line the item needs a new one, and only then does the limit matter.
  if (box_->CurrentLine() == nullptr && !HasRoomForLine()) return;
  const KXAddrElem* replaced = box_->CurrentElement();
  // One DPV item in place of another leaves their number as it was, so there is nothing to ask.
  const bool displaces_dpv = replaced != nullptr && IsDpvItem(*replaced) && !IsDpvItem(item);
  if (MayRemoveDpvItems(displaces_dpv ? 1 : 0)) box_->FixElement(item);
}

void CAddenza::OnRemoveItem() {
  const KXAddrElem* item = box_->CurrentElement();
  if (item != nullptr && MayRemoveDpvItems(IsDpvItem(*item) ? 1 : 0)) box_->RemoveCurrent();
}

void CAddenza::Store() {
  std::vector<KXAddrLine> lines = box_->Lines();
  // A blank line that came from the file may be there to pass over a field, and outlasts a visit.
  if (std::ranges::equal(lines, layout_.addenza_lines, &KXAddrLine::IsEqual)) return;

  // Once anything has changed, blank lines go wherever they came from. Of three lines with one
  // blank, two reach the layout, the box is filled again with those two, and the message gives 1.
  const size_t blank_lines =
      std::erase_if(lines, [](const KXAddrLine& line) { return line.IsBlank(); });
  layout_.addenza_lines = std::vector<CAddenzaLine>(lines.begin(), lines.end());
  if (blank_lines == 0) return;

  box_->FillLines(std::move(lines));
  UpdateButtons();
  // Tells the user once in the life of the page; after that blank lines go silently.
  if (!std::exchange(warned_of_blank_lines_, true)) {
    gui::Tell(this, gui::QtText(text::kRemovingBlankLines, blank_lines));
  }
}
