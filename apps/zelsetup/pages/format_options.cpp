/*
 * The page ties each control to one field of the current layout. The constructor builds the
 * controls and the preview, and Update then fills the list of abbreviations, which alone depends
 * on the advanced mode. When the user works a control, its handler writes the field and then calls
 * Changed, which formats the preview from the layout. Switch and Chooser keep references to the
 * fields, so the layout must outlive the page.
 */
#include "apps/zelsetup/pages/format_options.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

#include "apps/zelsetup/controls/element_list.h"
#include "apps/zelsetup/controls/preview.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "kernel/text/text.h"

namespace {

// The index of "Never" among the postcode choices in AddDataChoices, where "Always" is 0 and
// "IfBlank" is 1. It must change with their order.
constexpr int kNeverChoice = 2;

// Letters are those of Windows-1252 that have a plain one behind them, as the yen sign has Y.
bool IsLetterOrDigit(unsigned char c) {
  constexpr std::string_view kScattered = "\x8A\x8C\x9A\x9C\x9F\xA2\xA4\xA5\xB5";
  constexpr unsigned char kFirstAccented = 0xC0, kDivisionSign = 0xF7;
  if (c < 0x80) return QChar(c).isLetterOrNumber();
  // From 0xC0 on every character but the division sign counts as a letter; below that only the
  // scattered ones do.
  return c >= kFirstAccented ? c != kDivisionSign
                             : kScattered.find(static_cast<char>(c)) != kScattered.npos;
}

// A field beside the check box that it belongs to.
QLayout* Beside(QCheckBox* box, QWidget* field) {
  // The field has no label of its own, so assistive software is given the text of the box, without
  // the mark of its shortcut letter.
  field->setAccessibleName(gui::WithoutMnemonic(box->text()));
  auto* row = new QHBoxLayout;
  row->addWidget(box);
  row->addWidget(field);
  row->addStretch();
  return row;
}

}  // namespace

CFormatOptions::CFormatOptions(zelsetup::EditorHost& host)
    : CCfgView(host, page::kFormatOptions, text::kFormatOptionsNode, help::kFormatOptionsPage),
      layout_(*Configuration().CurrentLayout()) {
  auto* columns = new QHBoxLayout;
  columns->addLayout(CreateAbbreviations(), 1);
  columns->addSpacing(gui::Characters(this, 2));
  columns->addLayout(CreateSwitches());
  Body().addLayout(columns, 1);
  preview_ = new CFmtPrevw(Configuration(), layout_, InfoArea(), CFmtPrevw::Padding::kVisible);
  Body().addWidget(preview_);
  Update();
}

void CFormatOptions::Update() {
  abbreviated_->Fill({.required = KXAddrElem::kAbbreviable,
                      .refused = KXAddrElem::kNotOffered,
                      .advanced = Host().AdvancedMode()});
}

// The layout must hold the new setting before this is called, as the preview is formatted from it.
void CFormatOptions::Changed() {
  gui::Guarded([this] { preview_->Reformat(); });
}

// In data that are stored abbreviated, the bit of an element asks for its long form. The forenames
// of the American names data are stored in full all the same.
QLayout* CFormatOptions::CreateAbbreviations() {
  // True means that the bit is reversed for the element, so that a tick clears it. In abbreviated
  // data this holds for all elements except N21 of USN. The mapping is held by reference and must
  // outlive the list.
  auto is_stored_short = [&mapping = *layout_.owner](const KXAddrElem& element) {
    const bool is_exception = mapping.Name() == "USN" && element.code == "N21";
    return mapping.settings.IsDataAbbreviated() && !is_exception;
  };
  abbreviated_ = Bound(new KXCCheckListBox(layout_, KXAddrElem::kAbbreviate, is_stored_short),
                       kAbbreviateId, help::kAbbreviateElements);
  abbreviated_->SetEmptyText(gui::QtText(text::kNothingToAbbreviate));
  abbreviated_->on_change = [this] { Changed(); };

  auto* column = new QVBoxLayout;
  column->addWidget(Caption(text::kAbbreviateLabel, abbreviated_));
  column->addWidget(abbreviated_);
  return column;
}

QLayout* CFormatOptions::CreateSwitches() {
  auto* form = new QFormLayout;
  form->setVerticalSpacing(gui::Lines(this, 0.2));
  form->addRow(
      Switch(kPunctuateId, text::kPunctuateBox, help::kPunctuateLines, layout_.terminate_lines));
  form->addRow(Switch(kPadId, text::kPadBox, help::kPadLines, layout_.padding));
  form->addRow(
      Switch(kFlattenId, text::kFlattenBox, help::kFlattenDiacritics, layout_.flatten_diacritics));
  AddSeparators(*form);
  AddDelimiter(*form);

  form->addItem(new QSpacerItem(0, gui::Lines(this, 0.4)));
  form->addRow(Switch(kAllowEditingId, text::kAllowEditingBox, help::kAllowEditing,
                      layout_.address_editing_allowed));
  form->addRow(Switch(kAllowPartialId, text::kAllowPartialBox, help::kAllowPartialAddresses,
                      layout_.allow_partial_address));
  form->addRow(Switch(kInvalidateId, text::kInvalidateBox, help::kInvalidateAncillary,
                      layout_.invalidate_ancillary));
  QCheckBox* retention = Switch(kRetentionId, text::kRetentionBox, help::kExtendedRetention,
                                layout_.extended_retention);
  // Retention has a meaning only for elements of the retained kind. Without one in the layout the
  // box is shown but cannot be used.
  retention->setEnabled(std::ranges::count(layout_.elements, KXAddrElem::kRetainedObject,
                                           &KXAddrElem::object_type) > 0);
  form->addRow(retention);
  AddDataChoices(*form);
  return form;
}

void CFormatOptions::AddSeparators(QFormLayout& form) {
  QCheckBox* box =
      Switch(kSeparateId, text::kSeparateBox, help::kSeparateElements, layout_.separate_elements);
  std::vector<zelsetup::FormatChoice> separators = zelsetup::ElementSeparators(layout_);
  // A single entry leaves nothing to choose, so the box stands alone.
  if (separators.size() < 2) return form.addRow(box);

  // The colon leads on to the chooser that follows the box in the same row.
  box->setText(box->text() + gui::QtText(text::kCaptionColon));
  QComboBox* chooser = Chooser(kSeparatorId, help::kSeparateElements, std::move(separators),
                               layout_.element_separator);
  // The signal toggled comes only with a change, so the state at the start is set by hand.
  chooser->setEnabled(box->isChecked());
  connect(box, &QCheckBox::toggled, chooser, &QWidget::setEnabled);
  form.addRow(Beside(box, chooser));
}

void CFormatOptions::AddDelimiter(QFormLayout& form) {
  auto* box = Bound(new QCheckBox(gui::QtText(text::kDelimiterBox)), kUseDelimiterId,
                    help::kMultiValueDelimiter);
  auto* field = Bound(new QLineEdit(gui::ToQt(layout_.multi_value_separator)), kDelimiterId,
                      help::kMultiValueDelimiter);
  field->setAlignment(Qt::AlignCenter);
  field->setFixedWidth(gui::Characters(this, 5));
  QSizePolicy policy = field->sizePolicy();
  // The hidden field keeps its room, so the row does not shift when the box is switched.
  policy.setRetainSizeWhenHidden(true);
  field->setSizePolicy(policy);
  // There is no separate setting for the use of a delimiter: an empty one means that none is used.
  // The box is set before its signal is connected, so opening the page changes nothing.
  box->setChecked(!field->text().isEmpty());
  if (!box->isChecked()) field->hide();
  form.addRow(Beside(box, field));

  // The signal textEdited comes from typing and not from setText, so DelimiterTyped can correct
  // the field without being called again.
  connect(field, &QLineEdit::textEdited, this, [this, field] { DelimiterTyped(*field); });
  connect(box, &QCheckBox::toggled, this, [this, field](bool on) {
    field->setVisible(on);
    // Clearing the box empties the setting but not the field, so ticking it again brings the
    // former character back.
    layout_.multi_value_separator = on ? gui::FromQt(field->text()) : "";
    Changed();
  });
}

// Keeps the first character that is not a blank. If the field holds ";x", it becomes ";" and the x
// is dropped without a message. If it holds "a", field and setting are emptied and the user is
// told.
void CFormatOptions::DelimiterTyped(QLineEdit& field) {
  // A blank would be lost in the file.
  std::string delimiter(kernel::Trim(gui::FromQt(field.text())).substr(0, 1));
  const bool is_refused = !delimiter.empty() && IsLetterOrDigit(delimiter.front());
  if (is_refused) delimiter.clear();
  field.setText(gui::ToQt(delimiter));
  layout_.multi_value_separator = delimiter;
  Changed();
  // The message comes last, when field, layout and preview already agree.
  if (is_refused) gui::Tell(this, gui::QtText(text::kDelimiterInvalid));
}

void CFormatOptions::AddDataChoices(QFormLayout& form) {
  // For data without conditional formats the row is left out.
  if (auto formats = zelsetup::ConditionalFormatsOf(layout_); !formats.choices.empty()) {
    form.addRow(gui::Literal(gui::ToQt(formats.caption)),
                Chooser(kConditionalFormatId, help::kConditionalFormat, std::move(formats.choices),
                        layout_.conditional_format));
  }
  if (layout_.owner->HasSubsidiaryDataSet()) {
    form.addRow(gui::QtText(text::kSecondaryPostcodeLabel),
                Chooser(kSecondaryPostcodeId, help::kSecondaryPostcode,
                        {{gui::Text(text::kPostcodeAlways), "Always"},
                         {gui::Text(text::kPostcodeIfBlank), "IfBlank"},
                         {gui::Text(text::kPostcodeNever), "Never"}},
                        layout_.secondary_postcode, kNeverChoice));
  }
}

QCheckBox* CFormatOptions::Switch(int id, gui::TextId caption, gui::TextId explanation,
                                  bool& setting) {
  auto* box = Bound(new QCheckBox(gui::QtText(caption)), id, explanation);
  // The state is set before the signal is connected, so that showing a setting neither writes it
  // nor formats the preview.
  box->setChecked(setting);
  connect(box, &QCheckBox::toggled, this, [this, &setting](bool on) {
    setting = on;
    Changed();
  });
  return box;
}

QComboBox* CFormatOptions::Chooser(int id, gui::TextId explanation,
                                   std::vector<zelsetup::FormatChoice> choices,
                                   std::string& setting, int otherwise) {
  auto* chooser = Bound(new QComboBox, id, explanation);
  for (const zelsetup::FormatChoice& choice : choices) chooser->addItem(gui::ToQt(choice.name));
  const auto own = std::ranges::find(choices, setting, &zelsetup::FormatChoice::value);
  // A value that is not among the choices stays in the layout until the user picks another. For
  // the secondary postcode such a value shows as entry 2, "Never".
  chooser->setCurrentIndex(own != choices.end() ? static_cast<int>(own - choices.begin())
                                                : otherwise);

  // The signal activated comes only from the user, not from setCurrentIndex. The handler has its
  // own copy of the choices, because the index refers to their order.
  connect(chooser, &QComboBox::activated, this, [this, choices, &setting](int index) {
    setting = choices[index].value;
    Changed();
  });
  return chooser;
}
