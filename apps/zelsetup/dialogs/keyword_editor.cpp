#include "apps/zelsetup/dialogs/keyword_editor.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>

#include "apps/zelsetup/controls/info_area.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/servers.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/storable_text.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/labels.h"
#include "kernel/text/text.h"

namespace {

QString KeywordHeading(const KXLayout* layout) {
  if (layout == nullptr) return gui::QtText(text::kSectionOnly, zelsetup::kDefaultSection);
  return gui::QtText(text::kSectionOfMapping, layout->name, layout->owner->GetDescription(),
                     layout->owner->Name());
}

QPlainTextEdit* ValueBox() {
  auto* box = new QPlainTextEdit;
  box->setTabChangesFocus(true);
  box->setLineWrapMode(QPlainTextEdit::NoWrap);
  return box;
}

}  // namespace

KeyEd::KeyEd(CCfgConfiguration& model, const KXLayout* layout, QWidget* parent)
    : QDialog(parent),
      model_(model),
      keys_(layout != nullptr ? model.Keys(layout->name, layout->owner->Name())
                              : model.Keys(zelsetup::kDefaultSection)),
      keyword_(new QLineEdit),
      current_value_(ValueBox()),
      new_value_(ValueBox()),
      set_(new QPushButton(gui::Icon("check-lg"), gui::QtText(text::kSetKeywordButton))),
      delete_(new QPushButton(gui::Icon("x-lg"), gui::QtText(text::kDeleteKeywordButton))) {
  gui::SetControlId(this, page::kKeywordEditor);
  setWindowTitle(gui::QtText(text::kKeywordEditorTitle));
  QLabel* heading = gui::PlainLabel(KeywordHeading(layout));
  gui::SetControlId(heading, kHeadingId);
  heading->setFont(gui::Scaled(font(), 1, true));
  current_value_->setReadOnly(true);
  // Tab leads from the keyword to the value that can be typed.
  current_value_->setFocusPolicy(Qt::ClickFocus);
  current_value_->viewport()->setBackgroundRole(QPalette::Window);

  auto* info_area = new KXCInfoArea(this, help::kKeywordEditor);
  auto describe = [](QWidget* control, int id, gui::TextId tip) {
    gui::SetControlId(control, id);
    control->setToolTip(gui::QtText(tip));
    control->setAccessibleDescription(control->toolTip());
    return control;
  };
  auto* buttons = new QDialogButtonBox;
  buttons->addButton(set_, QDialogButtonBox::ActionRole);
  buttons->addButton(delete_, QDialogButtonBox::ActionRole);
  buttons->addButton(gui::QtText(text::kClose), QDialogButtonBox::RejectRole);
  describe(set_, kSetId, text::kSetKeywordTip);
  describe(delete_, kDeleteId, text::kDeleteKeywordTip);
  // Enter behind a keyword must neither delete it nor close the dialog.
  for (QAbstractButton* button : buttons->buttons()) {
    static_cast<QPushButton*>(button)->setAutoDefault(false);
  }

  auto* form = new QFormLayout(this);
  form->addRow(heading);
  form->addRow(gui::QtText(text::kKeywordLabel), describe(keyword_, kKeywordId, text::kKeywordTip));
  form->addRow(gui::QtText(text::kCurrentValueLabel),
               describe(current_value_, kCurrentValueId, text::kCurrentValueTip));
  form->addRow(gui::QtText(text::kNewValueLabel),
               describe(new_value_, kNewValueId, text::kNewValueTip));
  form->addRow(info_area);
  form->addRow(buttons);
  info_area->FitDialog();
  resize(gui::Characters(this, 80), gui::Lines(this, 24));

  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(keyword_, &QLineEdit::textChanged, this, [this] { ShowKeyword(); });
  connect(delete_, &QPushButton::clicked, this, [this] { Write({}); });
  connect(set_, &QPushButton::clicked, this, [this] {
    if (!gui::IsStorable(new_value_->toPlainText())) {
      return gui::TellNotStorable(this, new_value_->toPlainText());
    }
    zelsetup::Lines lines;
    for (const QString& line : new_value_->toPlainText().split(u'\n')) {
      lines.push_back(gui::FromQt(line));
    }
    Write(lines);
  });
  ShowKeyword();
}

void KeyEd::ShowKeyword() {
  const QString keyword = keyword_->text();
  const bool is_valid = keyword.contains(QRegularExpression("^[A-Za-z0-9]+$"));
  const zelsetup::Lines lines = is_valid ? keys_.All(gui::FromQt(keyword)) : zelsetup::Lines();

  const gui::TextId why_empty = is_valid            ? text::kKeywordNotFound
                                : keyword.isEmpty() ? text::kEnterKeyword
                                                    : text::kInvalidKeyword;
  const QString value = gui::ToQt(kernel::Join(lines, "\n"));
  current_value_->setPlainText(lines.empty() ? gui::QtText(why_empty) : value);
  if (!new_value_->document()->isModified()) new_value_->setPlainText(value);
  for (QWidget* control : std::initializer_list<QWidget*>{new_value_, set_, delete_}) {
    control->setEnabled(is_valid);
  }
}

void KeyEd::Write(const zelsetup::Lines& lines) {
  const std::string keyword = gui::FromQt(keyword_->text());
  if (model_.IsClientServer() && zelsetup::IsOfEachServer(keyword)) {
    return gui::Tell(this, gui::QtText(text::kKeywordOfServer, keyword));
  }
  if (keys_.Set(keyword, lines) != 0) {
    return gui::Tell(this, gui::QtText(text::kCannotAccessKeyword), gui::Tone::kError);
  }
  model_.SetChanged();
  new_value_->document()->setModified(false);
  ShowKeyword();
}

void KeyEd::reject() {
  const gui::Question question = {.text = gui::QtText(text::kCloseWithoutSetting),
                                  .answers = {gui::Answer::kYes, gui::Answer::kNo},
                                  .preferred = 1};
  const bool has_typed = new_value_->document()->isModified();
  if (!has_typed || gui::Ask(this, question) == gui::Answer::kYes) QDialog::reject();
}
