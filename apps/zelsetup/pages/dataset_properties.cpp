/*
 * Shows name, folder and release of the sets behind the current mapping and, if there is a second
 * set, edits how its results are displayed. The constructor decides what the page holds; layout_
 * stays null without a mapping, a second set or a default layout, and Reload and Store then do
 * nothing. Otherwise Reload copies the settings from the default layout into the controls, and
 * Store copies them back.
 */
#include "apps/zelsetup/pages/dataset_properties.h"

#include <QButtonGroup>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QRadioButton>
#include <algorithm>

#include "apps/zelsetup/controls/info_area.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/labels.h"
#include "kernel/text/text.h"

namespace {

// The first also stands for any value that is none of them.
constexpr struct SecondaryDisplay {
  // Serves as the control's id and as the button's id in the group, so a checked button leads
  // straight back to its row here.
  int id;
  const char* value;
  gui::TextId caption, help;
} kSecondaryDisplays[] = {{CDataMap::kSmart, "Smart", text::kSecondarySmart, help::kSecondarySmart},
                          {CDataMap::kOn, "On", text::kSecondaryOn, help::kSecondaryOn},
                          {CDataMap::kOff, "Off", text::kSecondaryOff, help::kSecondaryOff}};

// Case does not count: "ON" gives kOn. A value that is not in the table, say "Maybe", gives
// kSmart.
int ButtonOfDisplay(std::string_view value) {
  for (const SecondaryDisplay& display : kSecondaryDisplays) {
    if (kernel::EqualNoCase(value, display.value)) return display.id;
  }
  return kSecondaryDisplays[0].id;
}

void AddFacts(QFormLayout& form, gui::TextId role, const HKHDataSet& set, CDataMap::FactIds ids) {
  auto add = [&form](gui::TextId label, int id, const std::string& fact) {
    QLabel* value = gui::PlainLabel(gui::FileNameToQt(fact));
    value->setWordWrap(true);
    gui::SetControlId(value, id);
    form.addRow(gui::QuietLabel(gui::QtText(label)), value);
  };
  add(role, ids.identifier, set.name);
  add(text::kLocationLabel, ids.location, set.directory);
  add(text::kReleaseLabel, ids.release, set.date_text);
}

}  // namespace

CDataMap::CDataMap(zelsetup::EditorHost& host)
    : CCfgView(host, page::kDatasetProperties, text::kDatasetPropertiesTitle,
               help::kDatasetPropertiesPage) {
  const KXDataMap* mapping = Configuration().CurrentDataMap();
  if (mapping == nullptr) return;
  const HKDataMap_t& record = *mapping->GetDataMapRecord();

  SpreadOutBody();
  // An ampersand in a group box title would mark a shortcut key, so the description goes in as
  // literal text.
  auto* facts = new QGroupBox(gui::Literal(gui::ToQt(record.description)));
  gui::SetControlId(facts, kFactsGroup);
  auto* form = new QFormLayout(facts);
  form->setHorizontalSpacing(gui::Characters(this, 2));
  AddFacts(*form, text::kBaseDatasetLabel, *record.base, kBaseFacts);
  Body().addWidget(facts);

  if (!record.subsidiary.empty()) {
    form->addItem(new QSpacerItem(0, gui::Lines(this, 0.5)));
    // A mapping can have several further sets; only the first is shown.
    AddFacts(*form, text::kSecondaryDatasetLabel, *record.subsidiary.front(), kSecondaryFacts);
    const auto& layouts = mapping->Layouts();
    const auto standard = std::ranges::find_if(layouts, &KXLayout::IsDefault);
    if (standard != layouts.end()) {
      // A plain pointer into the mapping's layouts, which the page edits but does not own.
      layout_ = standard->get();
      Body().addWidget(CreateDisplay());
    }
  }
  // What the page says of itself is about settings that only a second dataset brings.
  if (layout_ == nullptr) gui::FindControl(this, KXCInfoArea::kId)->hide();
  Body().addStretch();
  // Named with its class because virtual calls in a constructor do not reach classes derived from
  // this one.
  CDataMap::Reload();
}

QWidget* CDataMap::CreateDisplay() {
  auto* group = new QGroupBox(gui::QtText(text::kSecondaryDisplayGroup));
  gui::SetControlId(group, kDisplayGroup);
  auto* form = new QFormLayout(group);
  form->setRowWrapPolicy(QFormLayout::WrapAllRows);

  auto* choices = new QHBoxLayout;
  form->addRow(choices);
  choices->setSpacing(gui::Characters(this, 3));
  displays_ = new QButtonGroup(this);
  for (const auto& [id, value, caption, help] : kSecondaryDisplays) {
    auto* button = Bound(new QRadioButton(gui::QtText(caption)), id, help);
    displays_->addButton(button, id);
    choices->addWidget(button);
  }
  choices->addStretch();

  all_prompt_ = Bound(new QLineEdit, kAllPrompt, help::kAllDatasetsPrompt);
  secondary_prompt_ = Bound(new QLineEdit, kSecondaryPrompt, help::kSecondaryPrompt);
  form->addRow(gui::QtText(text::kAllDatasetsPromptLabel), all_prompt_);
  form->addRow(gui::QtText(text::kSecondaryPromptLabel), secondary_prompt_);
  // Connected before Reload checks a button, so a layout that is set to On starts with this prompt
  // disabled.
  connect(displays_->button(kOn), &QRadioButton::toggled, all_prompt_, &QWidget::setDisabled);
  return group;
}

void CDataMap::Reload() {
  if (layout_ == nullptr) return;
  displays_->button(ButtonOfDisplay(layout_->secondary_result_display))->setChecked(true);
  all_prompt_->setText(gui::ToQt(layout_->expand_all_prompt));
  secondary_prompt_->setText(gui::ToQt(layout_->expand_secondary_prompt));
}

void CDataMap::Store() {
  if (layout_ == nullptr) return;
  const int chosen = displays_->checkedId();
  // The value is written only if another button was chosen. A stored "Maybe" shows as Smart and
  // stays "Maybe" when the page is left alone, but becomes "Off" once Off is chosen.
  if (chosen != ButtonOfDisplay(layout_->secondary_result_display)) {
    // The search finds a row each time: Reload has checked a button, and the ids of the buttons
    // come from this table.
    layout_->secondary_result_display =
        std::ranges::find(kSecondaryDisplays, chosen, &SecondaryDisplay::id)->value;
  }
  // The prompt is stored even while On has its field disabled, so the text is not lost.
  layout_->expand_all_prompt = gui::FromQt(all_prompt_->text());
  layout_->expand_secondary_prompt = gui::FromQt(secondary_prompt_->text());
}
