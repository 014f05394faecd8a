/*
 * Builds the tree of pages and turns each change of the current item into a change of page. The
 * four top-level items last as long as the tree, while Rebuild adds those of data mappings and
 * their layouts beneath the first. A selection ends in SelectionChanged, which stores the old
 * page, checks whether it may be left, and only then moves shown_ and asks the frame for the new
 * page. A refused selection is answered later through the event queue, and until then
 * refusal_pending_ makes further changes count for nothing. Items hold plain pointers to mappings
 * and layouts, so RemoveMappingItem must run before those go away.
 */
#include "apps/zelsetup/window/cfg_tree.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStyledItemDelegate>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "apps/zelsetup/window/main_frame.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"

using zelsetup::PageKind;
using zelsetup::TreeMode;

namespace {

// One row for each kind of page with a fixed label. The item's constructor uses the search result
// unchecked, so a new kind of that sort needs a row here.
struct ItemLook {
  PageKind kind;
  gui::TextId label;
  const char* icon;
};
// Data mappings and layouts show their own names.
constexpr ItemLook kItemLooks[] = {
    {PageKind::kLayoutManager, text::kLayoutManagerNode, "collection"},
    {PageKind::kAddressFormat, text::kAddressFormatNode, "text-left"},
    {PageKind::kFormatOptions, text::kFormatOptionsNode, "sliders"},
    {PageKind::kCapitalisation, text::kCapitalisationNode, "type"},
    {PageKind::kAutoFormatting, text::kAutoFormattingNode, "magic"},
    {PageKind::kAddenza, text::kAddenzaNode, "plus-square"},
    {PageKind::kPasting, text::kPastingNode, "clipboard"},
    {PageKind::kPastingOptions, text::kPastingOptionsNode, "sliders"},
    {PageKind::kUserInterface, text::kUserInterfaceNode, "window"},
    {PageKind::kDatasetManager, text::kDatasetManagerNode, "database"},
    {PageKind::kNotifications, text::kNotificationsNode, "envelope"}};

// In the order of TreeMode.
constexpr PageKind kRootKinds[] = {PageKind::kLayoutManager, PageKind::kUserInterface,
                                   PageKind::kDatasetManager, PageKind::kNotifications};

// Gives the rows some air, and hands a typed name to the tree, which alone changes labels.
class TreeRows : public QStyledItemDelegate {
 public:
  explicit TreeRows(CCfgTree* tree) : QStyledItemDelegate(tree), tree_(tree) {}

  // The height depends on the tree alone and not on the row, as setUniformRowHeights in the tree's
  // constructor requires.
  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    return {QStyledItemDelegate::sizeHint(option, index).width(), gui::Lines(tree_, 1.5)};
  }

  // Does not call the base class, which would write the text into the item at once. The label
  // therefore stays as it was until the tree has dealt with the name.
  void setModelData(QWidget* field, QAbstractItemModel*, const QModelIndex& index) const override {
    gui::Guarded([&] {
      tree_->NameEntered(static_cast<CCfgTreeItem&>(*tree_->itemFromIndex(index)),
                         static_cast<QLineEdit*>(field)->text());
    });
  }

 private:
  CCfgTree* tree_;
};

}  // namespace

// The new item adds itself to its parent, which then owns it, so callers may drop the pointer.
// This comes last, when label, icon and flags are complete.
CCfgTreeItem::CCfgTreeItem(QTreeWidgetItem* parent, PageKind its_kind, KXDataMap* its_mapping,
                           KXLayout* its_layout)
    : kind(its_kind), mapping(its_mapping), layout(its_layout) {
  if (kind == PageKind::kDataMapping) {
    setText(0, gui::ToQt(mapping->GetDescription()));
    setIcon(0, gui::FlagIcon(mapping->GetBaseDataSetName()));
  } else if (IsLayout()) {
    setText(0, gui::ToQt(layout->name));
    setIcon(0, gui::Icon("card-text"));
  } else {
    const ItemLook& look = *std::ranges::find(kItemLooks, kind, &ItemLook::kind);
    setText(0, gui::QtText(look.label));
    setIcon(0, gui::Icon(look.icon));
  }
  // Bold marks the layouts and the top-level items, which have no mapping. A page below a layout
  // carries that layout's mapping and stays plain, as does the mapping itself.
  if (IsLayout() || mapping == nullptr) {
    QFont bold;
    bold.setBold(true);
    setFont(0, bold);
  }
  if (IsOwnLayout()) setFlags(flags() | Qt::ItemIsEditable);
  parent->addChild(this);
}

bool CCfgTreeItem::IsOwnLayout() const { return IsLayout() && !layout->IsDefault(); }

// When just one of the two is an own layout, the other comes first, whatever the names: a default
// layout "Standard" precedes an own one "Abc". Data mappings are never own layouts, so among them
// the text decides, without regard to case.
bool CCfgTreeItem::operator<(const QTreeWidgetItem& other) const {
  const bool other_is_own = static_cast<const CCfgTreeItem&>(other).IsOwnLayout();
  if (IsOwnLayout() != other_is_own) return other_is_own;
  return text(0).toCaseFolded().localeAwareCompare(other.text(0).toCaseFolded()) < 0;
}

CCfgTree::CCfgTree(CMainFrame& frame) : frame_(frame), model_(frame.Configuration()) {
  gui::SetControlId(this, page::kTree);
  setAccessibleName(gui::QtText(text::kTreeName));
  setHeaderHidden(true);
  setFrameShape(NoFrame);
  setUniformRowHeights(true);
  setIndentation(gui::Lines(this, 1));
  setIconSize({gui::Lines(this, 1), gui::Lines(this, 1)});
  setItemDelegate(new TreeRows(this));
  setEditTriggers(SelectedClicked);
  // The position of each of these items is its TreeMode as a number. Root and Mode convert between
  // the two without a table, so nothing may be inserted between them or sorted at this level.
  for (const PageKind kind : kRootKinds) new CCfgTreeItem(invisibleRootItem(), kind);

  connect(this, &QTreeWidget::currentItemChanged, this,
          [this] { gui::Guarded([this] { SelectionChanged(); }); });
}

CCfgTreeItem* CCfgTree::Root(TreeMode mode) const {
  return static_cast<CCfgTreeItem*>(topLevelItem(static_cast<int>(mode)));
}

// An item below the top level has the index -1, which becomes 0, that is kLayouts. This is right
// because only the layout manager has children. Nothing on show also gives kLayouts, so a caller
// to whom that matters must test shown_ itself.
TreeMode CCfgTree::Mode() const {
  return static_cast<TreeMode>(std::max(indexOfTopLevelItem(shown_), 0));
}

// Compares addresses, so two mappings with the same description are kept apart. Null when the
// mapping has no item yet.
CCfgTreeItem* CCfgTree::MappingItem(const KXDataMap& mapping) const {
  const CCfgTreeItem* manager = Root(TreeMode::kLayouts);
  for (int i = 0; i < manager->childCount(); ++i) {
    if (manager->Child(i)->mapping == &mapping) return manager->Child(i);
  }
  return nullptr;
}

// Makes eight items: the layout, the address format with three pages below it, the Addenza page,
// and pasting with its options. Each carries the layout and its owner, so a selected page needs no
// search up the tree for them.
CCfgTreeItem* CCfgTree::AddLayoutItem(CCfgTreeItem& mapping_item, KXLayout& layout) {
  auto add = [&](CCfgTreeItem* parent, PageKind kind) {
    return new CCfgTreeItem(parent, kind, layout.owner, &layout);
  };
  CCfgTreeItem* item = add(&mapping_item, PageKind::kLayout);
  CCfgTreeItem* format = add(item, PageKind::kAddressFormat);
  add(format, PageKind::kFormatOptions);
  add(format, PageKind::kCapitalisation);
  add(format, PageKind::kAutoFormatting);
  add(item, PageKind::kAddenza);
  add(add(item, PageKind::kPasting), PageKind::kPastingOptions);
  return item;
}

void CCfgTree::Rebuild(TreeMode mode) {
  CCfgTreeItem* manager = Root(TreeMode::kLayouts);
  for (const auto& mapping : model_.DataMaps()) {
    // A mapping that has an item is skipped, together with its layouts. If its layouts are
    // replaced, RemoveMappingItem must come first, or the old items would keep pointing to the old
    // layouts.
    if (MappingItem(*mapping) != nullptr) continue;
    auto* item = new CCfgTreeItem(manager, PageKind::kDataMapping, mapping.get());
    for (const auto& layout : mapping->Layouts()) AddLayoutItem(*item, *layout);
    item->sortChildren(0, Qt::AscendingOrder);
  }
  manager->sortChildren(0, Qt::AscendingOrder);

  // Before the first page Mode already answers kLayouts. Without the test of shown_, a first call
  // for that mode would return here and show nothing.
  if (shown_ != nullptr && Mode() == mode) return;
  setCurrentItem(Root(mode));
  // The selection may have been refused, for example when there are no data mappings. So this asks
  // what is really on show, not which mode was wanted.
  if (shown_ == manager) manager->setExpanded(true);
}

void CCfgTree::SelectLayout(const KXLayout& layout) {
  const CCfgTreeItem* mapping_item = MappingItem(*layout.owner);
  for (int i = 0; mapping_item != nullptr && i < mapping_item->childCount(); ++i) {
    CCfgTreeItem* const item = mapping_item->Child(i);
    if (item->layout != &layout) continue;
    setCurrentItem(item);
    item->setExpanded(true);
    // The layout's pages are what comes next, so they must not lie below the edge.
    scrollToItem(item->child(item->childCount() - 1));
    // The last scroll wins: where the view is too low for the layout and all its pages, the layout
    // itself remains visible.
    scrollToItem(item);
  }
}

// Every page below the mapping carries the same pointer, so this test also catches the pages of
// its layouts. The selection moves away first because shown_ would otherwise point to a deleted
// item. Without an item for the mapping, the deletion does nothing.
void CCfgTree::RemoveMappingItem(const KXDataMap& mapping) {
  if (shown_ != nullptr && shown_->mapping == &mapping) {
    setCurrentItem(Root(TreeMode::kDataSets));
  }
  delete MappingItem(mapping);
}

// Begins with the label of the top-level item. For the pasting options of a layout that makes five
// labels: layout manager, mapping, layout, pasting, options. Empty when nothing is on show.
QStringList CCfgTree::PathOfShown() const {
  QStringList path;
  for (const QTreeWidgetItem* item = shown_; item != nullptr; item = item->parent()) {
    path.prepend(item->text(0));
  }
  return path;
}

// Goes down one level for each label and takes the first child that matches. If a layout in the
// path is gone, the search ends at its mapping, and that page is shown.
void CCfgTree::ShowPath(const QStringList& path) {
  QTreeWidgetItem* item = invisibleRootItem();
  for (const QString& label : path) {
    QTreeWidgetItem* next = nullptr;
    for (int i = 0; i < item->childCount() && next == nullptr; ++i) {
      if (item->child(i)->text(0) == label) next = item->child(i);
    }
    if (next == nullptr) break;  // the last that is still there will do
    item = next;
  }
  // Not even the first label was found, or the path was empty; the page on show stays.
  if (item == invisibleRootItem()) return;

  // The page on show holds what has been replaced, and must not store itself.
  const QSignalBlocker quiet(this);
  setCurrentItem(item);
  // With the tree's signals blocked, SelectionChanged does not run. Its last two steps are done
  // here by hand, without the storing and the checks.
  shown_ = static_cast<CCfgTreeItem*>(item);
  frame_.ShowPage(shown_->kind, shown_->mapping, shown_->layout);
}

void CCfgTree::SelectionChanged() {
  auto* item = static_cast<CCfgTreeItem*>(currentItem());
  if (item == nullptr || item == shown_ || refusal_pending_) return;
  // The checks below read the configuration, so what was typed on the page must be in it by now.
  frame_.StorePage();

  // Only the page that can mend them is held; settings that came so from the file bar no way to it.
  if (Mode() == TreeMode::kNotifications) {
    if (model_.options.LacksLogFile()) return Refuse(*shown_, gui::QtText(text::kLogFileNeeded));
    if (model_.options.LacksMailSettings()) {
      return Refuse(*shown_, gui::QtText(text::kMailSettingsNeeded));
    }
  }
  // Without mappings there is nothing to lay out, so the user is led to the dataset manager, where
  // the answer in Refuse then opens the page.
  if (item->kind == PageKind::kLayoutManager && model_.DataMaps().empty()) {
    return Refuse(*Root(TreeMode::kDataSets), gui::QtText(text::kNoDataMappings));
  }
  shown_ = item;
  frame_.ShowPage(item->kind, item->mapping, item->layout);
}

// The click or key that is refused is still on its way through the view, which would select its
// item again afterwards. So the answer waits until it is over.
void CCfgTree::Refuse(CCfgTreeItem& instead, const QString& message,
                      const std::function<void()>& then) {
  refusal_pending_ = true;
  // The item could be removed before the answer runs. A persistent index notices that, where a
  // plain pointer would dangle.
  auto answer = [this, place = QPersistentModelIndex(indexFromItem(&instead)), message, then] {
    // The flag is still set here, so this change of selection is ignored. The call after it then
    // decides once: if the place is the page already on show, nothing happens; if it is another,
    // its page is opened before the message appears.
    setCurrentIndex(place);
    refusal_pending_ = false;
    SelectionChanged();
    gui::Tell(this, message);
    if (then) then();
  };
  // With the tree as its context, the waiting call is dropped by Qt if the tree is destroyed
  // first.
  QMetaObject::invokeMethod(
      this, [answer] { gui::Guarded(answer); }, Qt::QueuedConnection);
}

void CCfgTree::keyPressEvent(QKeyEvent* event) {
  switch (event->key()) {
    case Qt::Key_Insert:
      return frame_.RunCommand(setup_command::kNewLayout);
    case Qt::Key_Delete:
      return frame_.RunCommand(setup_command::kDeleteLayout);
    case Qt::Key_F2:
      return RenameLayout();
    default:
      QTreeWidget::keyPressEvent(event);
  }
}
