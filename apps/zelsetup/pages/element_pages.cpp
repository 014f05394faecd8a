/*
 * Two pages let the user switch something for each element of the current layout, with a preview
 * that shows the effect. A derived constructor must call SetList before AddButton, because SetList
 * creates the column that takes the buttons, and Update needs the list as well. The work of a
 * button goes to the list, which writes into the layout. The list's on_change then leads to the
 * virtual Changed, where the preview is formatted again and CCapitalise first brings the address
 * lines up to date.
 */
#include "apps/zelsetup/pages/element_pages.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "apps/zelsetup/controls/preview.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/text.h"

namespace zelsetup {

ElementPage::ElementPage(EditorHost& host, int id, gui::TextId title, gui::TextId explanation,
                         ElementFilter filter)
    : CCfgView(host, id, title, explanation),
      layout_(*Configuration().CurrentLayout()),
      filter_(filter) {}

void ElementPage::SetList(gui::TextId caption, ElementList* list) {
  list_ = list;
  list_->on_change = [this] { Changed(); };
  QLabel* label = Caption(caption, list_);
  label->setWordWrap(true);
  Body().addWidget(label);

  auto* row = new QHBoxLayout;
  Body().addLayout(row, 1);
  row->addWidget(list_, 1);
  row->addLayout(buttons_ = new QVBoxLayout);
  // This stretch stays the last item of the column. It pushes the buttons to the top, and
  // AddButton relies on it to find the place for the next one.
  buttons_->addStretch();
  Body().addWidget(preview_ = new CFmtPrevw(Configuration(), layout_, InfoArea()));
  Update();
}

void ElementPage::AddButton(int id, gui::TextId caption, gui::TextId explanation,
                            std::function<void()> work) {
  auto* button = Bound(new QPushButton(gui::QtText(caption)), id, explanation);
  connect(button, &QPushButton::clicked, this, std::move(work));
  // The last item is the stretch, so the first button gets place 0 and the second place 1.
  const int place = buttons_->count() - 1;
  buttons_->insertWidget(place, button);
  // The Tab key goes from the list to the first button, then from button to button as they were
  // added.
  setTabOrder(place > 0 ? buttons_->itemAt(place - 1)->widget() : list_, button);
}

void ElementPage::Changed() { preview_->Reformat(); }

void ElementPage::Update() {
  filter_.advanced = Host().AdvancedMode();
  list_->Fill(filter_);
}

}  // namespace zelsetup

CCapitalise::CCapitalise(zelsetup::EditorHost& host)
    : ElementPage(host, page::kCapitalisation, text::kCapitalisationNode, help::kCapitalisationPage,
                  {.refused = KXAddrElem::kNotOffered | KXAddrElem::kFixedCase}) {
  auto* list = Bound(new CODList(layout_), kListId, help::kCapitalisedElements);
  SetList(text::kCapitalisedLabel, list);
  AddButton(kChangeCaseId, text::kChangeCaseButton, help::kChangeCase,
            [list] { list->Switch(list->currentIndex().row()); });
  AddButton(kChangeAllId, text::kChangeAllButton, help::kChangeAllCases,
            [list] { list->SwitchAll(); });
}

// The copies on the address lines show their case on the other pages.
void CCapitalise::Changed() {
  for (KXAddrLine& line : layout_.address_lines) {
    KXAddrElemPList fixed = line.Elements();
    for (KXAddrElem& copy : fixed) {
      if (const KXAddrElem* element = layout_.elements.FindByCode(copy.code)) {
        // All the flags are taken over, not only the one for the case. A copy whose code is not
        // among the layout's elements keeps its own.
        copy.flags = element->flags;
      }
    }
    line.SetElements(std::move(fixed));
  }
  // The lines must be up to date before the preview reads them.
  ElementPage::Changed();
}

CRunningOrderDlg::CRunningOrderDlg(zelsetup::EditorHost& host)
    : ElementPage(host, page::kAutoFormatting, text::kAutoFormattingNode, help::kAutoFormattingPage,
                  {.required = KXAddrElem::kStandard,
                   .refused = KXAddrElem::kSubItem | KXAddrElem::kNotOffered}) {
  // The function returns true for each element, which reverses the bit: a tick means that kExclude
  // is not set.
  auto* list =
      new KXCCheckListBox(layout_, KXAddrElem::kExclude, [](const KXAddrElem&) { return true; });
  SetList(text::kAutomaticLabel, Bound(list, kListId, help::kAutomaticElements));
  AddButton(kAllId, text::kAllElementsButton, help::kAllElements, [list] { list->CheckAll(true); });
  AddButton(kNoneId, text::kNoElementsButton, help::kNoElements, [list] { list->CheckAll(false); });
}
