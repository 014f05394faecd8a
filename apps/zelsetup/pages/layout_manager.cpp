/*
 * The page lists the layouts of all data mappings and goes to one of them on a double click or the
 * Enter key. The constructor does all the work: it adds the rows, notes the layout of each, and
 * connects the ways to jump. A row is tied to its layout by its number alone, so the rows must
 * stay in the order in which they were added.
 */
#include "apps/zelsetup/pages/layout_manager.h"

#include <QShortcut>
#include <QVBoxLayout>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/text.h"

CLayoutSumView::CLayoutSumView(zelsetup::EditorHost& host)
    : CCfgView(host, page::kLayoutManager, text::kLayoutManagerNode, help::kLayoutManagerPage) {
  auto* list = Bound(new CListCtrlEx, kListId, help::kLayoutList);
  list->setAccessibleName(gui::QtText(text::kLayoutListName));
  list->setHeaderLabels({gui::QtText(text::kMappingColumn), gui::QtText(text::kLayoutNameColumn),
                         gui::QtText(text::kHotKeyColumn)});
  Body().addWidget(list);

  std::vector<const KXLayout*> layouts;  // by row
  for (const auto& mapping : Configuration().DataMaps()) {
    const QIcon flag = gui::FlagIcon(mapping->GetBaseDataSetName());
    for (const auto& layout : mapping->Layouts()) {
      auto* row =
          new QTreeWidgetItem(list, {gui::ToQt(mapping->GetDescription()), gui::ToQt(layout->name),
                                     gui::ToQt(CfgFormatHotKey(layout->hot_key))});
      row->setIcon(0, flag);
      // One entry for each row, added in the same pass, keeps the numbers equal.
      layouts.push_back(layout.get());
    }
  }
  for (int column = 0; column < list->columnCount(); ++column) list->AutoSizeColumn(column);

  auto jump = [this, list, layouts] {
    if (list->currentIndex().isValid()) Host().SelectLayout(*layouts[list->currentIndex().row()]);
  };
  connect(list, &QTreeWidget::itemDoubleClicked, this, jump);
  // Qt tells the main Return key from Enter on the keypad. The shortcuts work only while the list
  // itself has the focus.
  for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter}) {
    new QShortcut(key, list, this, jump, Qt::WidgetShortcut);
  }
}
