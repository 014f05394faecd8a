#include "apps/zelfind/window/raw_elements.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QVBoxLayout>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/engine/univ_interface.h"
#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/dialog_parts.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/text.h"

namespace zelfind {
namespace {

class CRawElem : public QDialog {
 public:
  CRawElem(QWidget* parent, const std::vector<XRawElement>& elements) : QDialog(parent) {
    setWindowTitle(gui::QtText(text::kRawElementsTitle));
    auto* list = new CListCtrlEx;
    list->setHeaderLabels({gui::QtText(text::kColumnElement), gui::QtText(text::kColumnData)});
    list->setAlternatingRowColors(true);
    list->setAccessibleName(windowTitle());
    gui::SetControlId(list, control::kRawElementList);
    for (const XRawElement& element : elements) {
      const QString value = gui::ToQt(element.text);
      (new QTreeWidgetItem(list, {gui::ToQt(element.tag), value}))
          ->setToolTip(1, gui::PlainTip(value));
    }
    list->AutoSizeColumn(0);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(list);
    layout->addWidget(gui::DialogButtons(this, false));
    resize(gui::Characters(this, 68), gui::Lines(this, 32));
    list->setFocus();
  }
};

}  // namespace

void RunRawElements(QWidget* parent, CUnivInterface& bridge, int pick_list_index) {
  if (pick_list_index == kNoSelection) return;
  std::vector<XRawElement> elements;
  Attempt(text::kRawElementsInaccessible,
          [&] { elements = bridge.GetRawElements(pick_list_index); });
  if (elements.empty()) return;

  CRawElem dialog(parent, elements);
  gui::RunModal(dialog);
}

}  // namespace zelfind
