// What surrounds the search in the main window: its commands with their menus, the tray icon and
// help.
#include <QActionGroup>
#include <QApplication>
#include <QMenuBar>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QSystemTrayIcon>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/controls/pick_list.h"
#include "apps/zelfind/controls/result_window.h"
#include "apps/zelfind/controls/search_edit.h"
#include "apps/zelfind/controls/tool_bar.h"
#include "apps/zelfind/status_manager.h"
#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/layout_dialog.h"
#include "apps/zelfind/window/options.h"
#include "apps/zelfind/window/raw_elements.h"
#include "apps/zelfind/window/search_row.h"
#include "apps/zelfind/window/wording.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/language_menu.h"
#include "gui/framework/windows/orvo_app.h"
#include "kernel/text/text.h"

namespace {

using gui::kSeparator;

// With 60 data sets the menu lists the first 50; the shortcut keys are still worked out from the
// full list.
constexpr size_t kMostDataSetItems = 50;
constexpr size_t kLongestVersionInTip = 16;

constexpr gui::TextId kNoText = {0, ""};
// An entry of commands.def loses its name here, and its other arguments initialise one
// gui::Command. Their order must therefore be that of the members of gui::Command.
constexpr gui::Command kCommandTable[] = {
#define ZEL_COMMAND(name, ...) {__VA_ARGS__},
#include "apps/zelfind/commands.def"
#undef ZEL_COMMAND
};

// Leads from the id that ShowContextHelp finds to a page; several ids may share one. kAccept
// stands for the mode button while it accepts, kModeButton for the same button otherwise.
constexpr gui::HelpTopic kHelpTopics[] = {
    {control::kHistory, "searching.md"},      {control::kToolBar, "searching.md"},
    {control::kSearchEdit, "pick_list.md"},   {control::kModeButton, "pick_list.md"},
    {control::kPickList, "pick_list.md"},     {control::kResultWindow, "editing.md"},
    {command::kAccept, "pasting.md"},         {control::kLayoutList, "layouts.md"},
    {control::kSingleLinePage, "options.md"}, {control::kDistance, "options.md"},
    {control::kTypedownPage, "options.md"},   {control::kThreshold, "options.md"},
    {control::kOptionsHelp, "options.md"}};

}  // namespace

std::span<const gui::Command> CZimDlg::CommandTable() { return kCommandTable; }

std::span<const gui::HelpTopic> CZimDlg::HelpTopics() { return kHelpTopics; }

// Needs the actions of commands_ and the settings that were read. The menus appear on the bar in
// the order in which they are added, so BuildViewMenu has to be called between the data sets and
// help.
void CZimDlg::BuildMenus() {
  // A group is exclusive by default: a mark on one engine takes it from the others. The search
  // menu and the context menu hold the same actions, so their marks agree.
  auto* engines = new QActionGroup(this);
  for (const auto& [id, engine] : command::kEngines) {
    QAction* action = commands_.Action(id);
    action->setCheckable(true);
    action->setIconVisibleInMenu(false);  // it would take the place of the mark
    engines->addAction(action);
  }
  // A disabled action also ignores its shortcut, so leaving the entry out of a menu would not be
  // enough.
  commands_.Action(command::kSelectLayout)->setEnabled(settings_.select_layout);
  commands_.Action(command::kHelpContents)->setEnabled(settings_.show_help);
  commands_.Action(command::kContextHelp)->setEnabled(settings_.show_help);

  QMenu* file = menuBar()->addMenu(
      gui::QtText(settings_.show_branding ? text::kMenuBrandedFile : text::kMenuFile));
  commands_.Fill(file, {command::kMinimise, kSeparator, command::kClose});
  // Otherwise only the tray offers it, and that may come and go.
  QAction* exit =
      file->addAction(commands_.Action(command::kExit)->text(), this, [this] { Exit(); });
  // Asked at each opening. The entry is an action of its own, so hiding it leaves kExit visible in
  // the tray menu.
  connect(file, &QMenu::aboutToShow, [exit] { exit->setVisible(!gui::HasTray()); });

  QMenu* search = menuBar()->addMenu(gui::QtText(text::kMenuSearch));
  commands_.Fill(search, {command::kNewSearch, command::kBack, kSeparator});
  search->addActions(engines->actions());
  commands_.Fill(search, {kSeparator, command::kOptions});

  data_set_menu_ = menuBar()->addMenu(gui::QtText(text::kMenuDataset));
  data_set_menu_->setStyle(menuBar()->style());  // it may be taller than the screen
  // Hidden until UpdateDataSetMenu finds more than one data set to choose from.
  data_set_menu_->menuAction()->setVisible(false);
  BuildViewMenu();

  QMenu* help = menuBar()->addMenu(gui::QtText(text::kMenuHelp));
  if (settings_.show_help) commands_.Fill(help, {command::kHelpContents, kSeparator});
  commands_.Fill(help, {command::kWebsite});
  if (!CAppCommon::Instance().GetSupportLink().empty()) commands_.Fill(help, {command::kSupport});
  commands_.Fill(help, {kSeparator, command::kAbout});

  context_menu_ = new QMenu(this);
  commands_.Fill(context_menu_, {command::kNewSearch, command::kBack, kSeparator});
  context_menu_->addActions(engines->actions());
  BuildContextMenu();
}

void CZimDlg::BuildViewMenu() {
  QMenu* view = menuBar()->addMenu(gui::QtText(text::kMenuView));
  if (settings_.select_layout) commands_.Fill(view, {command::kSelectLayout, kSeparator});
  if (settings_.select_toolbar) commands_.Fill(view, {command::kToolBar});
  if (settings_.select_menu) commands_.Fill(view, {command::kMenuBar});
  if (settings_.select_partial_address) commands_.Fill(view, {command::kPartialAddress});
  // All three, also those left out of the menu: ShowChosenBars sets their marks in any case, and
  // an action that is not checkable shows none.
  for (const int id : {command::kToolBar, command::kMenuBar, command::kPartialAddress}) {
    commands_.Action(id)->setCheckable(true);
  }
  if (settings_.select_language) {
    gui::AppendLanguageMenu(
        view, [this] { gui::Tell(this, gui::QtText(text::kFailedToChangeLanguage)); });
  }
  // When the settings allow none of the entries, the title would open an empty menu.
  view->menuAction()->setVisible(!view->isEmpty());
}

// The switches stand here too: this is the way back to a menu bar that was switched off.
void CZimDlg::BuildContextMenu() {
  commands_.Fill(context_menu_, {kSeparator, command::kAccept, command::kRawElements, kSeparator});
  auto add_switch = [this](bool allowed, int id, gui::TextId label) {
    if (!allowed) return;
    QAction* original = commands_.Action(id);
    // The twin exists for its different label. A click on it triggers the original, which does the
    // work; the original's toggled signal then sets the twin's mark. Nothing leads back from the
    // twin's mark, so there is no loop. The twin hears only of later changes, so ShowChosenBars
    // has to run after this to give it its first mark.
    QAction* twin = context_menu_->addAction(gui::QtText(label), original, &QAction::trigger);
    twin->setCheckable(true);
    connect(original, &QAction::toggled, twin, &QAction::setChecked);
  };
  add_switch(settings_.select_toolbar, command::kToolBar, text::kMenuShowToolBar);
  add_switch(settings_.select_menu, command::kMenuBar, text::kMenuShowMenu);
  add_switch(settings_.select_partial_address, command::kPartialAddress,
             text::kMenuShowPartialAddress);
}

// The items are built anew only when the list has changed, but the mark is set at each call, since
// the current data set can change while the list stays the same.
void CZimDlg::UpdateDataSetMenu(const CUnivState& state) {
  data_set_menu_->menuAction()->setVisible(settings_.select_database && state.data_sets.size() > 1);
  if (state.data_sets != listed_data_sets_) {
    listed_data_sets_ = state.data_sets;
    data_set_menu_->clear();
    // keys[i] belongs to data_sets[i], so both must be walked with the same index.
    const std::vector<std::string> keys = zelfind::DataSetKeys(state.data_sets);
    for (size_t i = 0; i < std::min(keys.size(), kMostDataSetItems); ++i) {
      CTokeniser fields(state.data_sets[i]);
      const std::string code = fields.Field(0);
      // Qt shows what follows the tab in the shortcut column. It is only text: the key itself is
      // recognised in TakeDataSetKey, not by this action.
      const QString label = gui::Literal(gui::ToQt(fields.Field(1) + "\tCtrl+Shift+" + keys[i]));
      QAction* item = data_set_menu_->addAction(gui::FlagIcon(fields.Field(2)), label, this,
                                                [this, code] { ChangeDatabase(code); });
      item->setCheckable(true);
      // The loop below finds the current item by this code, also when the items are left from an
      // earlier call.
      item->setData(gui::ToQt(code));
    }
  }

  // A flag takes the place of the mark, so the current one is bold as well.
  const QString current = gui::ToQt(manager_.CurrentDataSet().code);
  for (QAction* item : data_set_menu_->actions()) {
    item->setChecked(item->data() == current);
    if (item->isChecked()) data_set_menu_->setDefaultAction(item);
  }
}

// Without a tray the icon waits for one.
void CZimDlg::AddTrayIcon() {
  // A tray icon does not own its context menu, so the window has to be the parent that deletes it.
  auto* menu = new QMenu(this);
  commands_.Fill(menu, {command::kTrayAbout, kSeparator, command::kTrayOpen, command::kExit});

  const CAppCommon& common = CAppCommon::Instance();
  auto* icon = new QSystemTrayIcon(gui::ProgramIcon(), this);
  // A version of 20 characters loses its last four here.
  icon->setToolTip(gui::ToQt(
      common.Branded(gui::Text(text::kTrayTip, common.version.substr(0, kLongestVersionInTip)))));
  icon->setContextMenu(menu);
  // Many trays report no double click, only single ones.
  connect(icon, &QSystemTrayIcon::activated, this,
          [this](QSystemTrayIcon::ActivationReason reason) {
            // Other reasons are left alone, such as the right click that opens the menu. Where a
            // double click follows a reported single one, the command comes twice; once the window
            // is up, the second merely brings it to the front.
            if (reason == QSystemTrayIcon::Trigger || reason == QSystemTrayIcon::DoubleClick) {
              commands_.Action(command::kTrayOpen)->trigger();
            }
          });
  icon->show();
}

// There is no default case, so a compiler that checks enums can point out a command that was added
// without a case here.
void CZimDlg::OnCommand(int id) {
  switch (static_cast<command::Id>(id)) {
    case command::kMinimise:
      return Minimise();
    case command::kClose:
      return Close();
    case command::kExit:
      return Exit();
    case command::kTrayOpen:
      return popup_.IsUp() ? popup_.BringUp() : Restore(gui::PopupReason::kOrdinary);
    case command::kEscape:
      // The first Esc stops a running search. A second one, while the search is still stopping,
      // puts the window away.
      return busy_ && !is_stopping_ ? CancelSearch() : Minimise();

    case command::kNewSearch:
      return NewSearch();
    case command::kBack:
      return StepBack(1);
    case command::kTypedown:
    case command::kSingleLine:
    case command::kKeySearch:
    case command::kVerification:
      // The result of the search is used unchecked: each of these four commands must have its
      // entry in kEngines.
      return SelectEngine(
          std::ranges::find(command::kEngines, id, &command::EngineChoice::command)->engine);
    case command::kAccept:
      return Accept();
    case command::kSplitOrAcceptText:
      return SplitOrAcceptText();
    case command::kOtherTab:
      if (shows_address_) result_->ToggleAddenzaView();
      return;

    case command::kOptions:
      return zelfind::RunSearchOptions(this, manager_, settings_.show_help ? &help_ : nullptr);
    case command::kSelectLayout:
      return SelectLayout();
    case command::kRawElements:
      return zelfind::RunRawElements(this, bridge_, pick_list_->GetSelectedIndex());

    case command::kToolBar:
    case command::kMenuBar:
    case command::kPartialAddress:
      return Toggle(id);

    case command::kHelpContents:
      return help_.ShowContents();
    case command::kContextHelp:
      return ShowContextHelp();
    case command::kWebsite:
      return gui::OpenWebsite(this);
    case command::kSupport:
      return gui::OpenSupportSite(this, true);
    case command::kAbout:
    case command::kTrayAbout:
    case command::kAboutWithDetails:
      return ShowAbout(id == command::kAboutWithDetails);
    case command::kUnused:
      return;
  }
}

// One command with two meanings: with an address on show it splits the line that has the focus,
// otherwise it accepts the text as typed, though not during a search.
void CZimDlg::SplitOrAcceptText() {
  if (shows_address_) {
    result_->SplitLine(focusWidget());
  } else if (!busy_) {
    AcceptUnmatched();
  }
}

void CZimDlg::ShowAbout(bool with_details) {
  if (busy_ && popup_.IsUp()) return QApplication::beep();
  // From the tray the box can be asked for while the window is put away; it then gets no parent,
  // so that it does not depend on a hidden window.
  gui::ShowAboutBox(popup_.IsUp() ? this : nullptr, with_details);
}

void CZimDlg::SelectLayout() {
  if (busy_) return;
  // Emptied first, so that only a visit noted while the dialog is open is taken up at the end.
  next_visit_.reset();
  {
    // The flag goes back to its former value at the end of this block, also after an exception.
    // The block ends before Restore, which thus no longer finds the dialog marked as open.
    const QScopedValueRollback open(layout_dialog_open_, true);
    zelfind::RunLayoutDialog(this, bridge_);
  }
  if (next_visit_) Restore(*next_visit_);
}

// Any id but the first two counts as the partial address, so callers may pass only these three
// commands. The setting is what is flipped; the marks follow from it. With show_menu true,
// kMenuBar makes it false, hides the bar and clears the mark in both menus.
void CZimDlg::Toggle(int id) {
  bool& shown = id == command::kToolBar   ? settings_.show_toolbar
                : id == command::kMenuBar ? settings_.show_menu
                                          : settings_.show_partial_address;
  shown = !shown;
  ShowChosenBars();
  if (id == command::kPartialAddress) RefreshPartialAddress();
}

void CZimDlg::ShowChosenBars() {
  tool_bar_->setVisible(settings_.show_toolbar);
  menuBar()->setVisible(settings_.show_menu);
  // The partial address gives way to a full one. Its mark below still shows the setting, so it can
  // be ticked while the control is hidden.
  partial_address_->setVisible(settings_.show_partial_address && !shows_address_);
  commands_.Action(command::kToolBar)->setChecked(settings_.show_toolbar);
  commands_.Action(command::kMenuBar)->setChecked(settings_.show_menu);
  commands_.Action(command::kPartialAddress)->setChecked(settings_.show_partial_address);
}

void CZimDlg::ShowContextMenu(const QPoint& place) { context_menu_->popup(place); }

void CZimDlg::ShowContextHelp() {
  const QWidget* focus = focusWidget();
  // In this mode the button pastes, so its help is that of accepting and not that of its own id.
  if (focus == search_->Button() && mode_ == Mode::kAccept) return help_.Show(command::kAccept);
  // The controls inside the address share one topic; any other control is looked up by its own id.
  help_.Show(result_->isAncestorOf(focus) ? control::kResultWindow : gui::ControlId(focus));
}
