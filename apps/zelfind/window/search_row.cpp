#include "apps/zelfind/window/search_row.h"

#include <QComboBox>
#include <QGridLayout>
#include <QPushButton>
#include <QStackedWidget>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/controls/one_line.h"
#include "apps/zelfind/controls/search_edit.h"
#include "apps/zelfind/texts.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/about.h"
#include "gui/framework/windows/labels.h"

namespace zelfind {
namespace {

constexpr int kLongestSearch = 1000, kUsualPrompt = 66;  // characters
constexpr double kFieldScale = 1.25, kFieldLines = 2.2;

}  // namespace

SearchRow::SearchRow(bool with_branding) : prompt_(new QLabel) {
  prompt_->setTextFormat(Qt::PlainText);
  // A long prompt must not widen the window.
  prompt_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  setMinimumWidth(gui::LeastWidth(this, kUsualPrompt));
  gui::SetControlId(prompt_, control::kPrompt);
  CreateFields();
  CreateButton();
  SetPrompt(gui::Text(text::kFirstPrompt));

  auto* layout = new QGridLayout(this);
  layout->setContentsMargins({});
  layout->setVerticalSpacing(gui::Lines(this, 0.25));
  layout->setColumnStretch(0, 1);
  layout->addWidget(prompt_, 0, 0, 1, 2);
  layout->addWidget(fields_, 1, 0);
  layout->addWidget(button_, 1, 1);
  if (with_branding) layout->addWidget(gui::Picture(gui::ProductPicture(), kFieldLines), 1, 2);
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void SearchRow::CreateFields() {
  history_ = new QComboBox;
  history_->setEditable(true);
  history_->setCompleter(nullptr);
  history_->setInsertPolicy(QComboBox::NoInsert);
  history_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  edit_ = new CSearchEdit;
  gui::SetControlId(history_, control::kHistory);
  gui::SetControlId(edit_, control::kSearchEdit);

  fields_ = new QStackedWidget;
  fields_->addWidget(history_);
  fields_->addWidget(edit_);
  for (QWidget* field : {fields_->widget(0), fields_->widget(1)}) {
    field->setFont(gui::Scaled(font(), kFieldScale));
    field->setMinimumSize(gui::Characters(this, 24), gui::Lines(this, kFieldLines));
    field->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  }
  fields_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  fields_->setFixedHeight(std::max(gui::Lines(this, kFieldLines), edit_->sizeHint().height()));

  for (QLineEdit* line : {history_->lineEdit(), static_cast<QLineEdit*>(edit_)}) {
    line->setMaxLength(kLongestSearch);
    line->setValidator(new AddressText(*line));
    line->setFont(edit_->font());
    line->setTextMargins(gui::Characters(this, 0.6), 0, 0, 0);
    connect(line, &QLineEdit::textEdited, [this] { on_typed(); });
  }
  connect(history_, &QComboBox::activated, [this] { on_typed(); });
}

// The button is as wide as its widest text, so that the field beside it never moves.
void SearchRow::CreateButton() {
  button_ = new QPushButton;
  int width = 0;
  for (const gui::TextId label :
       {text::kButtonAccept, text::kButtonShowAll, text::kButtonSearch, text::kButtonSelect}) {
    button_->setText(gui::QtText(label));
    width = std::max(width, button_->sizeHint().width());
  }
  button_->setFixedSize(width + gui::Characters(this, 1), fields_->minimumHeight());
  gui::SetControlId(button_, control::kModeButton);
  EnableButton(false);
}

QLineEdit* SearchRow::Line() const { return HistoryShown() ? history_->lineEdit() : edit_; }

QWidget* SearchRow::Input() const { return fields_->currentWidget(); }

bool SearchRow::HistoryShown() const { return Input() == history_; }

std::string SearchRow::GetSearchText() const { return gui::FromQt(Line()->text()); }

void SearchRow::SetSearchText(const std::string& text) {
  // Compared as the engine has it, which lacks some characters that can be typed.
  for (QLineEdit* line : {history_->lineEdit(), static_cast<QLineEdit*>(edit_)}) {
    if (gui::FromQt(line->text()) != text) line->setText(gui::ToQt(text));
  }
}

void SearchRow::SelectText() { Line()->selectAll(); }

void SearchRow::RememberText() {
  const QString searched = history_->currentText();
  history_->removeItem(history_->findText(searched));
  history_->insertItem(0, searched);
  history_->setCurrentIndex(0);
}

void SearchRow::SetMarked(bool marked) { marked ? edit_->SetMark() : edit_->ClearMark(); }

// What was typed goes along: a key may have come just before the change.
void SearchRow::ShowHistoryCombo(bool show) {
  if (show == HistoryShown()) return;
  const QString typed = Line()->text();
  fields_->setCurrentIndex(show ? 0 : 1);
  Line()->setText(typed);
  prompt_->setBuddy(Input());
}

void SearchRow::SetPrompt(const std::string& prompt) {
  const QString shown = gui::ToQt(prompt);
  prompt_->setText(gui::Literal(shown));
  prompt_->setBuddy(Input());
  history_->setAccessibleName(shown);
  edit_->setAccessibleName(shown);
}

void SearchRow::SetEnabled(bool prompt, bool input) {
  prompt_->setEnabled(prompt);
  fields_->setEnabled(input);
}

void SearchRow::SetPlaceholder(const std::string& text) {
  edit_->setPlaceholderText(gui::ToQt(text));
}

void SearchRow::SetButton(gui::TextId label, bool enabled) {
  button_->setText(gui::QtText(label));
  EnableButton(enabled);
}

void SearchRow::EnableButton(bool enabled) {
  KXMfcEnableDlgItem(button_, enabled, Input());
  button_->setDefault(enabled);
}

}  // namespace zelfind
