#include "apps/zelsetup/pages/user_interface.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <algorithm>

#include "apps/zelsetup/controls/hot_key.h"
#include "apps/zelsetup/dialogs/popup_options.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/base/language.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

using zelsetup::GeneralOptions;

namespace {

enum OptionColumn { kInitialColumn, kChangesColumn, kSearchesColumn };

// clang-format off
constexpr struct {
  OptionColumn column;
  int id;
  bool GeneralOptions::*flag;
  gui::TextId caption, help;
} kOptionBoxes[] = {
    {kInitialColumn, 1017, &GeneralOptions::show_menu, text::kShowMenuBox, help::kShowMenu},
    {kInitialColumn, 1337, &GeneralOptions::show_toolbar, text::kShowToolBarBox, help::kShowToolBar},
    {kInitialColumn, 1209, &GeneralOptions::show_partial_address,
     text::kShowPartialBox, help::kShowPartialAddress},
    {kInitialColumn, CSysOpts::kLegacyModes, &GeneralOptions::typedown_legacy_mode,
     text::kLegacyModesBox, help::kLegacyModes},
    {kChangesColumn, 1338, &GeneralOptions::select_menu, text::kSelectMenuBox, help::kSelectMenu},
    {kChangesColumn, 1340, &GeneralOptions::select_toolbar,
     text::kSelectToolBarBox, help::kSelectToolBar},
    {kChangesColumn, 1211, &GeneralOptions::select_partial_address,
     text::kSelectPartialBox, help::kSelectPartialAddress},
    {kChangesColumn, 1029, &GeneralOptions::select_database,
     text::kSelectDatasetBox, help::kSelectDataset},
    {kChangesColumn, 1339, &GeneralOptions::select_language,
     text::kSelectLanguageBox, help::kSelectLanguage},
    {kChangesColumn, 1027, &GeneralOptions::select_layout,
     text::kSelectLayoutBox, help::kSelectLayout},
    {kSearchesColumn, CSysOpts::kAllowTypedown, &GeneralOptions::allow_typedown,
     text::kAllowTypedownBox, help::kAllowTypedown},
    {kSearchesColumn, CSysOpts::kAllowSingleLine, &GeneralOptions::allow_single_line,
     text::kAllowSingleLineBox, help::kAllowSingleLine},
    {kSearchesColumn, CSysOpts::kAllowKeyfinder, &GeneralOptions::allow_key_finder,
     text::kAllowKeyfinderBox, help::kAllowKeyfinder},
    {kSearchesColumn, CSysOpts::kAllowVerification, &GeneralOptions::allow_verification,
     text::kAllowVerificationBox, help::kAllowVerification},
};
// clang-format on

// One of these stays allowed. Verification does not count: it finds nothing that is not known.
constexpr int kFindingSearches[] = {CSysOpts::kAllowTypedown, CSysOpts::kAllowSingleLine,
                                    CSysOpts::kAllowKeyfinder};

}  // namespace

CSysOpts::CSysOpts(zelsetup::EditorHost& host)
    : CCfgView(host, page::kUserInterface, text::kUserInterfaceNode, help::kUserInterfacePage) {
  SpreadOutBody();
  Body().addLayout(CreateFields());
  CreateBoxes();
  Body().addStretch();
  CSysOpts::Reload();
}

QLayout* CSysOpts::CreateFields() {
  hot_key_ = Bound(new KXCHotKey, kHotKey, help::kPopupHotKey);
  hot_key_->accepts = [this](zelsetup::HotKey pressed, std::string& message) {
    return Configuration().CheckHotKeyUnique(pressed, nullptr, message);
  };
  auto* advanced = Bound(new QPushButton(gui::QtText(text::kPopupAdvancedButton)), kAdvanced,
                         help::kPopupAdvanced);
  connect(advanced, &QPushButton::clicked, this, [this] {
    gui::Guarded([this] { zelsetup::EditPopupOptions(this, Configuration(), nullptr); });
  });

  language_ = Bound(new QComboBox, kLanguage, help::kServerLanguage);
  if (CBabelFish* languages = CAppCommon::Instance().LanguageManager()) {
    for (const XLanguage& language : languages->BuildLanguageList()) {
      language_->addItem(gui::ToQt(language.name), language.number);
    }
  }

  auto* grid = new QGridLayout;
  grid->setSpacing(gui::Lines(this, 0.4));
  auto add_field = [grid](int row, gui::TextId caption, QWidget* field) {
    grid->addWidget(Caption(caption, field), row, 0);
    grid->addWidget(field, row, 1);
  };
  add_field(0, text::kPopupHotKeyLabel, hot_key_);
  grid->addWidget(advanced, 0, 2);
  add_field(1, text::kServerLanguageLabel, language_);
  grid->setColumnStretch(3, 1);
  return grid;
}

void CSysOpts::CreateBoxes() {
  auto* initial = new QGroupBox(gui::QtText(text::kInitialSettingsGroup));
  auto* permissions = new QGroupBox(gui::QtText(text::kUserPermissionsGroup));
  Body().addWidget(initial);
  Body().addWidget(permissions);
  // In a tall window only one of its columns would be spread out.
  permissions->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);

  QVBoxLayout* columns[] = {new QVBoxLayout(initial), new QVBoxLayout, new QVBoxLayout};
  auto* side_by_side = new QHBoxLayout(permissions);
  side_by_side->addLayout(columns[kChangesColumn]);
  side_by_side->addLayout(columns[kSearchesColumn]);
  for (const auto& option : kOptionBoxes) {
    columns[option.column]->addWidget(
        Bound(new QCheckBox(gui::QtText(option.caption)), option.id, option.help));
  }
  columns[kSearchesColumn]->addStretch();

  Box(kLegacyModes).hide();
  for (const int id : kFindingSearches) {
    connect(&Box(id), &QCheckBox::clicked, this, [this, id] { KeepOneSearchAllowed(id); });
  }
}

QCheckBox& CSysOpts::Box(int id) const { return *gui::FindControl<QCheckBox>(this, id); }

void CSysOpts::KeepOneSearchAllowed(int unchecked) {
  if (std::ranges::none_of(kFindingSearches, [this](int id) { return Box(id).isChecked(); })) {
    Box(unchecked == kAllowSingleLine ? kAllowTypedown : kAllowSingleLine).setChecked(true);
  }
}

void CSysOpts::Reload() {
  const GeneralOptions& options = Configuration().options;
  hot_key_->SetHotKey(options.hot_key);
  language_->setPlaceholderText(gui::QtText(text::kOtherLanguage, options.language));
  language_->setCurrentIndex(language_->findData(options.language));
  for (const auto& option : kOptionBoxes) Box(option.id).setChecked(options.*option.flag);
}

void CSysOpts::Store() {
  GeneralOptions shown = Configuration().options;
  shown.hot_key = hot_key_->GetHotKey();
  // The server may well speak a language for which the editor has no texts.
  if (language_->currentIndex() >= 0) {
    shown.language = static_cast<uint16_t>(language_->currentData().toInt());
  }
  for (const auto& option : kOptionBoxes) shown.*option.flag = Box(option.id).isChecked();

  if (shown != Configuration().options) Configuration().SetChanged();
  Configuration().options = shown;
}
