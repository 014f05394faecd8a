/*
 * Edits the address lines of the current layout, with a preview below them. Each change in the
 * line box is stored in the layout at once, and the preview is then formatted anew. Update
 * rebuilds the menu of elements to fix, while UpdateButtons follows the selection. The commands
 * check the number of lines first, so that they leave at least one and add none beyond
 * KXLayout::kMostLines.
 */
#include "apps/zelsetup/pages/address_format.h"

#include <QBoxLayout>
#include <QMenu>

#include "apps/zelsetup/controls/line_box.h"
#include "apps/zelsetup/controls/line_commands.h"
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
      fix_menu_(new QMenu(this)) {
  // The layout itself gets the blank line, so even a visit without an edit leaves it with one.
  if (layout_.address_lines.empty()) layout_.address_lines.emplace_back();
  lines_->setAccessibleName(gui::QtText(text::kAddressLinesName));
  lines_->FillLines(layout_.address_lines);

  auto* top = new QHBoxLayout;
  Body().addLayout(top, 1);
  top->addWidget(lines_, 1);
  top->addLayout(CreateCommands());
  // Reset before the preview is built on this configuration.
  Configuration().current_example = 0;
  preview_ = new CFmtPrevw(Configuration(), layout_, InfoArea());
  Body().addWidget(preview_);

  lines_->on_select = [this] { UpdateButtons(); };
  // Set only now, so that filling the box above cannot reach a preview that does not exist yet.
  // Storing comes first, since the preview was given layout_ and not the box.
  lines_->on_change = [this] {
    Store();
    preview_->Reformat();
  };
  Update();
  UpdateButtons();
}

QLayout* CFormat::CreateCommands() {
  commands_ = new zelsetup::LineCommands(*lines_, InfoArea());
  commands_->Add(
      {kInsertId, text::kInsertLineButton, text::kInsertLineItem, help::kInsertAddressLine},
      [this] { InsertLine(); });
  commands_->Add(
      {kDeleteId, text::kDeleteLineButton, text::kDeleteLineItem, help::kDeleteAddressLine},
      [this] { DeleteLine(); });
  commands_->AddGap();
  commands_->Add({kFixId, text::kFixElementButton, text::kFixElementItem, help::kFixElement},
                 fix_menu_);
  commands_->Add(
      {kUnfixId, text::kUnfixElementButton, text::kUnfixElementItem, help::kUnfixElement},
      [this] { lines_->RemoveCurrent(); });
  commands_->AddGap();
  commands_->Add({kEditWidthId, text::kEditWidthButton, text::kEditWidthItem, help::kEditLineWidth},
                 [this] { lines_->EditWidth(); });
  return commands_;
}

// Takes the lines as they are, blank ones included.
void CFormat::Store() { layout_.address_lines = lines_->Lines(); }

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
  // Tested before the end marker, so with a single line left this is the message wherever the
  // selection stands.
  if (lines_->LineCount() < 2) return gui::Tell(this, gui::QtText(text::kOneLineNeeded));
  if (lines_->CurrentLine() == nullptr) {
    return gui::Tell(this, gui::QtText(text::kCannotDeleteEndMarker));
  }
  lines_->DeleteLine();
}

void CFormat::FixElement(const KXAddrElem& element) {
  // With no current line, as at the end marker, the element needs a new line, and only then does
  // the limit matter.
  if (lines_->CurrentLine() != nullptr || HasRoomForLine()) lines_->FixElement(element);
}

void CFormat::UpdateButtons() {
  // Stays enabled on the last remaining line, where DeleteLine says why it cannot go.
  commands_->Enable(kDeleteId, lines_->CurrentLine() != nullptr);
  commands_->Enable(kEditWidthId, lines_->CurrentLine() != nullptr);
  commands_->Enable(kUnfixId, lines_->CurrentElement() != nullptr);
}
