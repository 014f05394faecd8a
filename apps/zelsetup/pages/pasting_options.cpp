#include "apps/zelsetup/pages/pasting_options.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QStyle>

#include "apps/zelsetup/controls/paste_edit.h"
#include "apps/zelsetup/dialogs/file_choice.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

using zelsetup::PasteMode;

namespace {

constexpr struct {
  PasteMode mode;
  int id;
  gui::TextId caption, help;
} kPasteModeButtons[] = {
    {PasteMode::kNone, CAdvPasting::kNone, text::kPasteNothing, help::kPasteNothing},
    {PasteMode::kKeypress, CAdvPasting::kKeypress, text::kPasteKeypresses, help::kPasteKeypresses},
    {PasteMode::kClipboard, CAdvPasting::kClipboard, text::kPasteToClipboard,
     help::kPasteToClipboard},
    {PasteMode::kFile, CAdvPasting::kFile, text::kPasteToFile, help::kPasteToFile}};

// Of the slider, in milliseconds.
constexpr int kLongestDelay = 500, kDelayPageStep = 25, kDelayTickStep = 10;

}  // namespace

CAdvPasting::CAdvPasting(zelsetup::EditorHost& host)
    : CCfgView(host, page::kPastingOptions, text::kPastingOptionsNode, help::kPastingOptionsPage),
      layout_(*Configuration().CurrentLayout()) {
  SpreadOutBody();
  Body().addWidget(CreateModes());
  Body().addWidget(CreateSequences());
  Body().addWidget(CreateDelay());
  Body().addStretch();
  CAdvPasting::Reload();

  connect(modes_, &QButtonGroup::idToggled, this, &CAdvPasting::EnableFileControls);
  connect(browse_, &QPushButton::clicked, this, [this] { gui::Guarded([this] { Browse(); }); });
  connect(delay_, &QSlider::valueChanged, this, &CAdvPasting::ShowSpeed);
}

QWidget* CAdvPasting::CreateModes() {
  auto* group = new QGroupBox(gui::QtText(text::kPastingModeGroup));
  auto* column = new QVBoxLayout(group);
  modes_ = new QButtonGroup(this);
  for (const auto& [mode, id, caption, help] : kPasteModeButtons) {
    auto* button = Bound(new QRadioButton(gui::QtText(caption)), id, help);
    modes_->addButton(button, static_cast<int>(mode));
    column->addWidget(button);
  }

  file_name_ = Bound(new QLineEdit, kFileName, help::kPasteFileName);
  gui::TakeFileNames(*file_name_);
  file_name_->setAccessibleName(gui::QtText(text::kPasteFileName));
  file_name_->setPlaceholderText("kxpaste.txt");  // which an empty name means
  browse_ =
      Bound(new QPushButton(gui::QtText(text::kBrowseButton)), kBrowse, help::kBrowsePasteFile);
  overwrite_ = Bound(new QCheckBox(gui::QtText(text::kOverwriteFileBox)), kOverwrite,
                     help::kOverwritePasteFile);

  // What belongs to the last button stands under its text.
  auto* file = new QGridLayout;
  column->addLayout(file);
  file->setContentsMargins(style()->pixelMetric(QStyle::PM_ExclusiveIndicatorWidth) +
                               style()->pixelMetric(QStyle::PM_RadioButtonLabelSpacing),
                           0, 0, 0);
  file->addWidget(file_name_, 0, 0);
  file->addWidget(browse_, 0, 1);
  file->addWidget(overwrite_, 1, 0);
  return group;
}

QWidget* CAdvPasting::CreateSequences() {
  auto* group = new QGroupBox(gui::QtText(text::kPasteSequencesGroup));
  auto* form = new QFormLayout(group);
  pre_paste_ = Bound(new KXCPasteEdit(&InfoArea()), kPrePaste, help::kPrePaste);
  post_paste_ = Bound(new KXCPasteEdit(&InfoArea()), kPostPaste, help::kPostPaste);
  form->addRow(gui::QtText(text::kPrePasteLabel), pre_paste_);
  form->addRow(gui::QtText(text::kPostPasteLabel), post_paste_);
  return group;
}

QWidget* CAdvPasting::CreateDelay() {
  delay_group_ = new QGroupBox;
  gui::SetControlId(delay_group_, kDelayGroup);
  delay_ = Bound(new QSlider(Qt::Horizontal), kDelay, help::kKeypressDelay);
  delay_->setRange(0, kLongestDelay);
  delay_->setPageStep(kDelayPageStep);
  delay_->setTickInterval(kDelayTickStep);
  delay_->setTickPosition(QSlider::TicksBelow);

  auto* row = new QHBoxLayout(delay_group_);
  row->addWidget(new QLabel(gui::QtText(text::kShortDelay)));
  row->addWidget(delay_);
  row->addWidget(new QLabel(gui::QtText(text::kLongDelay)));
  return delay_group_;
}

void CAdvPasting::EnableFileControls() {
  const bool to_file = modes_->checkedId() == static_cast<int>(PasteMode::kFile);
  for (QWidget* control : std::initializer_list<QWidget*>{file_name_, browse_, overwrite_}) {
    control->setEnabled(to_file);
  }
}

void CAdvPasting::ShowSpeed(int32_t speed) {
  speed_ = speed;
  delay_group_->setTitle(gui::QtText(text::kKeypressDelayGroup, speed));
  delay_->setAccessibleName(gui::WithoutMnemonic(delay_group_->title()));
}

void CAdvPasting::Browse() {
  const std::string chosen = zelsetup::ChoosePasteFile(
      this, gui::FileNameFromQt(file_name_->text()), Configuration().IsClientServer());
  if (!chosen.empty()) file_name_->setText(gui::FileNameToQt(chosen));
}

void CAdvPasting::Reload() {
  modes_->button(static_cast<int>(layout_.paste_mode))->setChecked(true);
  EnableFileControls();
  file_name_->setText(gui::FileNameToQt(layout_.paste_file));
  overwrite_->setChecked(layout_.overwrite_paste_file);
  pre_paste_->SetText(layout_.paste_key_begin.text);
  post_paste_->SetText(layout_.paste_key_end.text);
  delay_->setValue(layout_.paste_speed);
  ShowSpeed(layout_.paste_speed);
}

void CAdvPasting::Store() {
  layout_.paste_mode = static_cast<PasteMode>(modes_->checkedId());
  layout_.paste_file = gui::FileNameFromQt(file_name_->text());
  layout_.overwrite_paste_file = overwrite_->isChecked();
  layout_.paste_key_begin.text = pre_paste_->Text();
  layout_.paste_key_end.text = post_paste_->Text();
  layout_.paste_speed = speed_;
}
