#include "apps/zelsetup/pages/address_format.h"

#include <QBoxLayout>
#include <QMenu>
#include <QPushButton>

#include "apps/zelsetup/controls/line_box.h"
#include "apps/zelsetup/controls/preview.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/pages/fix_menu.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

CFormat::CFormat(zelsetup::EditorHost& host)
    : CCfgView(host, page::kAddressFormat, text::kAddressFormatNode, help::kAddressFormatPage),
      layout_(*Configuration().CurrentLayout()),
      lines_(Bound(new KXCAddrLineBox, kLinesId, help::kAddressLines)),
      fix_menu_(new QMenu(gui::QtText(text::kFixElementItem), this)) {
  if (layout_.address_lines.empty()) layout_.address_lines.emplace_back();
  lines_->setAccessibleName(gui::QtText(text::kAddressLinesName));
  lines_->FillLines(layout_.address_lines);

  auto* top = new QHBoxLayout;
  Body().addLayout(top, 1);
  top->addWidget(lines_, 1);
  top->addLayout(CreateCommands());
  Configuration().current_example = 0;
  preview_ = new CFmtPrevw(Configuration(), layout_, InfoArea());
  Body().addWidget(preview_);

  lines_->on_select = [this] { UpdateButtons(); };
  lines_->on_change = [this] {
    Store();
    preview_->Reformat();
  };
  Update();
  UpdateButtons();
}

QLayout* CFormat::CreateCommands() {
  auto* column = new QVBoxLayout;
  auto* menu = new QMenu(this);
  lines_->SetContextMenu(menu);
  auto add_button = [&](int id, gui::TextId caption, gui::TextId explanation) {
    auto* button = Bound(new QPushButton(gui::QtText(caption)), id, explanation);
    column->addWidget(button);
    return button;
  };
  auto with_item = [&](QPushButton* button, gui::TextId caption, auto work) {
    auto guarded = [work] { gui::Guarded(work); };
    connect(button, &QPushButton::clicked, this, guarded);
    return LineCommand{button, menu->addAction(gui::QtText(caption), this, guarded)};
  };

  with_item(add_button(kInsertId, text::kInsertLineButton, help::kInsertAddressLine),
            text::kInsertLineItem, [this] { InsertLine(); });
  delete_ = with_item(add_button(kDeleteId, text::kDeleteLineButton, help::kDeleteAddressLine),
                      text::kDeleteLineItem, [this] { DeleteLine(); });
  menu->addSeparator();
  column->addSpacing(gui::Lines(this, 0.5));

  add_button(kFixId, text::kFixElementButton, help::kFixElement)->setMenu(fix_menu_);
  menu->addMenu(fix_menu_);
  unfix_ = with_item(add_button(kUnfixId, text::kUnfixElementButton, help::kUnfixElement),
                     text::kUnfixElementItem, [this] { lines_->RemoveCurrent(); });
  menu->addSeparator();
  column->addSpacing(gui::Lines(this, 0.5));

  edit_width_ = with_item(add_button(kEditWidthId, text::kEditWidthButton, help::kEditLineWidth),
                          text::kEditWidthItem, [this] { lines_->EditWidth(); });
  column->addStretch();
  return column;
}

void CFormat::Store() { layout_.address_lines = lines_->Lines(); }

void CFormat::Reload() {
  lines_->FillLines(layout_.address_lines);
  preview_->Reformat();
  Update();
  UpdateButtons();
}

void CFormat::Update() {
  zelsetup::BuildFixMenu(*fix_menu_, layout_.elements, Host().AdvancedMode(),
                         [this](const KXAddrElem& element) { FixElement(element); });
}

bool CFormat::HasRoomForLine() {
  if (lines_->LineCount() < KXLayout::kMostLines) return true;
  gui::Tell(this, gui::QtText(text::kMostAddressLines, KXLayout::kMostLines));
  return false;
}

void CFormat::InsertLine() {
  if (HasRoomForLine()) lines_->InsertLine();
}

void CFormat::DeleteLine() {
  if (lines_->LineCount() < 2) return gui::Tell(this, gui::QtText(text::kOneLineNeeded));
  if (lines_->CurrentLine() == nullptr) {
    return gui::Tell(this, gui::QtText(text::kCannotDeleteEndMarker));
  }
  lines_->DeleteLine();
}

void CFormat::FixElement(const KXAddrElem& element) {
  if (lines_->CurrentLine() != nullptr || HasRoomForLine()) lines_->FixElement(element);
}

void CFormat::UpdateButtons() {
  auto enable = [this](const LineCommand& command, bool on) {
    KXMfcEnableDlgItem(command.button, on, lines_);
    command.item->setEnabled(on);
  };
  enable(delete_, lines_->CurrentLine() != nullptr);
  enable(edit_width_, lines_->CurrentLine() != nullptr);
  enable(unfix_, lines_->CurrentElement() != nullptr);
}
