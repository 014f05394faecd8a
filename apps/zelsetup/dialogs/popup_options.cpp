/*
 * Edits one set of pop-up options, a layout's or the whole program's, with the controls serving as
 * the working copy. The constructor creates them from stored_, fills the query lines and applies
 * the rule that two boxes and the query lines depend on the copy box. Shown() turns the controls
 * back into a value, and comparing it with stored_ tells whether something changed: accept() then
 * stores it, while reject() asks before dropping it.
 */
#include "apps/zelsetup/dialogs/popup_options.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

#include "apps/zelsetup/controls/info_area.h"
#include "apps/zelsetup/controls/paste_edit.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "kernel/logs/log.h"

namespace {

// In the order of zelsetup::Engine.
constexpr gui::TextId kEngineChoices[] = {text::kNoEngineChoice, text::kSinglelineChoice,
                                          text::kTypedownChoice, text::kKeyfinderChoice,
                                          text::kVerificationChoice};

}  // namespace

CAdvPopup::CAdvPopup(CCfgConfiguration& configuration, zelsetup::PopupOptions& stored,
                     QWidget* parent)
    : QDialog(parent), configuration_(configuration), stored_(stored) {
  gui::SetControlId(this, page::kPopupOptions);
  setWindowTitle(gui::QtText(text::kPopupOptionsTitle));
  auto* info = new KXCInfoArea(this, help::kPopupOptionsDialog);
  auto* introduction = new QLabel(gui::QtText(text::kPopupIntroduction));
  introduction->setWordWrap(true);

  auto* layout = new QVBoxLayout(this);
  layout->setSpacing(gui::Lines(this, 0.7));
  layout->addWidget(introduction);
  layout->addWidget(CreateSettings(*info));
  layout->addWidget(lines_group_ = CreateLines(*info));
  layout->addWidget(CreateEngine(*info));
  layout->addStretch();
  layout->addWidget(info);
  layout->addWidget(CreateButtons());
  info->FitDialog();

  // The controls must exist by now, since both calls go through the member pointers that the
  // Create functions set. The signals are connected afterwards, so that filling in the stored
  // lines does not mark the configuration as changed.
  FillLines();
  ApplyCopyRule();
  connect(copy_, &QCheckBox::toggled, this, &CAdvPopup::ApplyCopyRule);
  for (KXCPasteEdit* line : lines_) {
    connect(line, &QTextEdit::textChanged, this, [this] { configuration_.SetChanged(); });
  }
}

QWidget* CAdvPopup::CreateSettings(KXCInfoArea& info) {
  auto* group = new QGroupBox(gui::QtText(text::kPopupSettingsGroup));
  auto* column = new QVBoxLayout(group);
  auto add_box = [&](int id, gui::TextId caption, gui::TextId help, bool checked) {
    auto* box = info.Bound(new QCheckBox(gui::QtText(caption)), id, help);
    box->setChecked(checked);
    column->addWidget(box);
    return box;
  };
  copy_ = add_box(kCopy, text::kCopySearchBox, help::kCopySearch, stored_.paste_query);
  search_ = add_box(kSearch, text::kDirectSearchBox, help::kDirectSearch, stored_.direct_search);
  accept_ = add_box(kAccept, text::kDirectAcceptBox, help::kDirectAccept, stored_.direct_accept);
  return group;
}

QWidget* CAdvPopup::CreateLines(KXCInfoArea& info) {
  auto* group = new QGroupBox(gui::QtText(text::kCollectSearchGroup));
  auto* form = new QFormLayout(group);
  for (size_t line = 0; line < lines_.size(); ++line) {
    lines_[line] = info.Bound(new KXCPasteEdit(&info), kLines[line], help::kQueryLine);
    form->addRow(gui::QtText(text::kQueryLineLabel, line + 1), lines_[line]);
  }
  return group;
}

QWidget* CAdvPopup::CreateEngine(KXCInfoArea& info) {
  auto* group = new QGroupBox(gui::QtText(text::kInitialEngineGroup));
  engine_ = info.Bound(new QComboBox, kEngine, help::kInitialEngine);
  engine_->setAccessibleName(group->title());
  for (const gui::TextId choice : kEngineChoices) engine_->addItem(gui::QtText(choice));
  // The row number is the value of the enumeration, and Shown() casts it back, so a new engine
  // needs its caption at the same position.
  engine_->setCurrentIndex(static_cast<int>(stored_.initial_engine));
  (new QHBoxLayout(group))->addWidget(engine_, 0, Qt::AlignLeft);
  return group;
}

QWidget* CAdvPopup::CreateButtons() {
  QDialogButtonBox* box = gui::DialogButtons(this, true);
  const QList<QAbstractButton*> buttons = box->buttons();
  // The buttons are told apart by position: the first accepts, the last cancels.
  buttons.front()->setText(gui::QtText(text::kPopupOkButton));
  gui::SetControlId(buttons.front(), kOk);
  buttons.back()->setText(gui::QtText(text::kPopupCancelButton));
  gui::SetControlId(buttons.back(), kCancel);
  return box;
}

void CAdvPopup::FillLines() {
  const std::vector<std::string>& stored = stored_.query_lines;
  // Stops at the shorter of the two lists. With eight stored lines the six boxes show the first
  // six; the other two are reported in the log and kept by Shown().
  for (size_t line = 0; line < std::min(lines_.size(), stored.size()); ++line) {
    lines_[line]->SetText(stored[line]);
  }
  if (stored.size() > lines_.size()) {
    KXLogWrite(
        "You have too many auto-pop up lines configured.\n"
        " 'Please check 'PasteQuery' in kxwserve.ini.");
  }
}

// Without copying, the two direct boxes are cleared as well as disabled, so switching it on again
// does not bring their ticks back. The query lines are just disabled and keep their text, which
// Shown() still returns.
void CAdvPopup::ApplyCopyRule() {
  const bool copies = copy_->isChecked();
  for (QCheckBox* box : {search_, accept_}) {
    if (!copies) box->setChecked(false);
    box->setEnabled(copies);
  }
  lines_group_->setEnabled(copies);
}

zelsetup::PopupOptions CAdvPopup::Shown() const {
  zelsetup::PopupOptions shown{copy_->isChecked(),
                               search_->isChecked(),
                               accept_->isChecked(),
                               static_cast<zelsetup::Engine>(engine_->currentIndex()),
                               {}};
  for (const KXCPasteEdit* line : lines_) {
    // Empty boxes leave no gap: text in the first and third box is stored as two lines and appears
    // in the first and second box next time.
    if (!line->Text().empty()) shown.query_lines.push_back(line->Text());
  }
  // Lines for which there is no box stay behind the others.
  for (size_t line = lines_.size(); line < stored_.query_lines.size(); ++line) {
    shown.query_lines.push_back(stored_.query_lines[line]);
  }
  return shown;
}

void CAdvPopup::accept() {
  if (IsChanged()) {
    configuration_.SetChanged();
    // Shown() builds a separate value that also takes the surplus lines from stored_, so these are
    // copied before the assignment replaces them.
    stored_ = Shown();
  }
  QDialog::accept();
}

void CAdvPopup::reject() {
  using gui::Answer;
  const gui::Question lose{
      gui::QtText(text::kConfirmLoseChanges), gui::Tone::kWarning, {Answer::kYes, Answer::kNo}};
  // Escape and closing the window arrive here too. The question is put just when there are
  // changes, and an answer other than yes keeps the dialog open.
  if (!IsChanged() || gui::Ask(this, lose) == Answer::kYes) QDialog::reject();
}

void zelsetup::EditPopupOptions(QWidget* parent, CCfgConfiguration& configuration,
                                KXLayout* layout) {
  // The dialog holds a reference to the chosen options, so they must stay in place while it runs.
  // Its result needs no handling here, because accept() has already stored the values.
  CAdvPopup dialog(configuration, layout != nullptr ? layout->popup : configuration.options.popup,
                   parent);
  gui::RunModal(dialog);
}
