#include "apps/zelsetup/window/main_frame.h"

#include <QAbstractItemView>
#include <QActionGroup>
#include <QApplication>
#include <QCloseEvent>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenuBar>
#include <QScreen>
#include <QSplitter>
#include <QStatusBar>
#include <QTextEdit>
#include <QToolBar>
#include <QVBoxLayout>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/controls/lock_indicators.h"
#include "apps/zelsetup/dialogs/keyword_editor.h"
#include "apps/zelsetup/dialogs/popup_options.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/cfg_tree.h"
#include "apps/zelsetup/window/cfg_view.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/storable_text.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/language_menu.h"
#include "gui/framework/windows/orvo_app.h"

using zelsetup::PageKind;
using zelsetup::TreeMode;
namespace cmd = setup_command;

namespace {

constexpr gui::Command kEditorCommands[] = {
#define ZEL_COMMAND(name, ...) {__VA_ARGS__},
#include "apps/zelsetup/commands.def"
#undef ZEL_COMMAND
};

// In the order of TreeMode.
constexpr int kModeCommands[] = {cmd::kLayoutManager, cmd::kUserInterface, cmd::kDatasetManager,
                                 cmd::kNotifications};

// In the user's store.
constexpr char kAdvancedKey[] = "EnableAdvanced", kTreeWidthKey[] = "SelectorWidth";
std::string ProfileSection() { return CAppCommon::Instance().ProgramKey("Settings"); }

// In characters and lines.
constexpr int kFirstWidth = 150, kFirstHeight = 44, kFirstTreeWidth = 42;
constexpr int kNarrowestTree = 30, kNarrowestPage = 72, kLowestPage = 26;
constexpr int kSavedMessageTime = 5000;  // milliseconds

// What the status bar says of a command stands before the line feed, its tip behind it.
void SetPrompt(QAction& action, const QString& prompt) {
  const QString tip = prompt.section(u'\n', 1), keys = action.shortcut().toString();
  action.setStatusTip(prompt.section(u'\n', 0, 0));
  action.setWhatsThis(action.statusTip());
  action.setToolTip(keys.isEmpty() ? tip : tip + " (" + keys + ")");
}

// Those that take the focus, always in the same order.
QList<QWidget*> ControlsOf(const QWidget* page) {
  if (page == nullptr) return {};
  QList<QWidget*> controls = page->findChildren<QWidget*>();
  controls.removeIf([page](const QWidget* control) {
    return control->focusPolicy() == Qt::NoFocus || control->window() != page->window();
  });
  return controls;
}

// The caret in a text, or the row in a list.
int PlaceIn(const QWidget& control) {
  if (auto* field = qobject_cast<const QLineEdit*>(&control)) return field->cursorPosition();
  if (auto* text = qobject_cast<const QTextEdit*>(&control)) return text->textCursor().position();
  auto* list = qobject_cast<const QAbstractItemView*>(&control);
  return list != nullptr ? list->currentIndex().row() : 0;
}

void GoTo(QWidget& control, int place) {
  if (auto* field = qobject_cast<QLineEdit*>(&control)) {
    field->setCursorPosition(std::min(place, static_cast<int>(field->text().size())));
  } else if (auto* text = qobject_cast<QTextEdit*>(&control)) {
    QTextCursor caret = text->textCursor();
    caret.setPosition(std::min(place, text->document()->characterCount() - 1));
    text->setTextCursor(caret);
  } else if (auto* list = qobject_cast<QAbstractItemView*>(&control)) {
    list->setCurrentIndex(list->model()->index(place, 0));
  }
}

}  // namespace

CMainFrame::CMainFrame(CCfgConfiguration& model)
    : model_(model),
      commands_(this, kEditorCommands, [this](int id) { Execute(id); }),
      splitter_(new QSplitter),
      tree_(new CCfgTree(*this)),
      page_holder_(new QWidget) {
  const CAppCommon& common = CAppCommon::Instance();
  setWindowTitle(gui::ToQt(common.Branded(gui::Text(text::kEditorTitle))));
  setContextMenuPolicy(Qt::NoContextMenu);
  PrepareCommands();
  BuildMenus();
  BuildToolBar();
  statusBar()->addPermanentWidget(new zelsetup::LockIndicators);

  (new QVBoxLayout(page_holder_))->setContentsMargins({});
  splitter_->addWidget(tree_);
  splitter_->addWidget(page_holder_);
  splitter_->setChildrenCollapsible(false);
  splitter_->setStretchFactor(1, 1);
  setCentralWidget(splitter_);
  tree_->setMinimumWidth(gui::LeastWidth(this, kNarrowestTree, 0.3));
  page_holder_->setMinimumSize(
      gui::LeastWidth(this, kNarrowestPage, 0.7),
      std::min(gui::Lines(this, kLowestPage), screen()->availableSize().height() / 2));

  qApp->installEventFilter(this);
  model_.hooks.mapping_going = [this](KXDataMap& mapping) { RemoveMappingItem(mapping); };
  model_.hooks.reloaded = [this] {
    RebuildTree(tree_->Mode());
    if (page_ != nullptr) page_->Update();
  };
}

CMainFrame::~CMainFrame() {
  const CAppCommon& common = CAppCommon::Instance();
  common.WriteRegistryDWORD(ProfileSection(), kAdvancedKey, AdvancedMode());
  common.WriteRegistryDWORD(ProfileSection(), kTreeWidthKey, tree_->width());
  model_.hooks.mapping_going = {};
  model_.hooks.reloaded = {};

  // The control with the focus may still call the window when it loses it.
  hide();
  delete splitter_;
}

QSize CMainFrame::sizeHint() const {
  return {gui::Characters(this, kFirstWidth), gui::Lines(this, kFirstHeight)};
}

void CMainFrame::Start() {
  if (!gui::RestorePlacement(*this)) resize(sizeHint().boundedTo(screen()->availableSize() * 0.95));
  const uint32_t stored = CAppCommon::Instance().ReadRegistryDWORD(
      ProfileSection(), kTreeWidthKey, gui::Characters(this, kFirstTreeWidth));
  const int tree_width = static_cast<int>(std::min<uint32_t>(stored, width() * 3 / 4));
  splitter_->setSizes({tree_width, width() - tree_width - splitter_->handleWidth()});

  RebuildTree(TreeMode::kLayouts);
  tree_->setFocus();
  show();
}

// --- Commands

void CMainFrame::PrepareCommands() {
  for (const gui::Command& command : kEditorCommands) {
    SetPrompt(*Action(command.id), gui::QtText(command.tip));
  }
  if (model_.IsClientServer()) {
    Action(cmd::kDatasetManager)->setText(gui::QtText(text::kDatabaseInformationItem));
    SetPrompt(*Action(cmd::kDatasetManager), gui::QtText(text::kDatabaseInformationPrompt));
  }

  auto* modes = new QActionGroup(this);
  for (const int id : kModeCommands) {
    Action(id)->setCheckable(true);
    Action(id)->setIconVisibleInMenu(false);  // it would take the place of the mark
    modes->addAction(Action(id));
  }
  Action(cmd::kAdvancedMode)->setCheckable(true);
  Action(cmd::kAdvancedMode)
      ->setChecked(CAppCommon::Instance().ReadRegistryDWORD(ProfileSection(), kAdvancedKey, 0) !=
                   0);
}

void CMainFrame::BuildMenus() {
  auto add_menu = [this](gui::TextId title, std::initializer_list<int> ids) {
    QMenu* menu = menuBar()->addMenu(gui::QtText(title));
    commands_.Fill(menu, ids);
    return menu;
  };
  using gui::kSeparator;
  add_menu(text::kFileMenu, {cmd::kSave, kSeparator, cmd::kExit});
  gui::AppendLanguageMenu(add_menu(
      text::kViewMenu, {cmd::kLayoutManager, cmd::kUserInterface, cmd::kDatasetManager,
                        cmd::kNotifications, kSeparator, cmd::kAdvancedMode, cmd::kPopupOptions}));
  add_menu(text::kLayoutMenu,
           {cmd::kNewLayout, cmd::kCopyLayout, cmd::kDeleteLayout, cmd::kRenameLayout, kSeparator,
            cmd::kRestoreDefaults, kSeparator, cmd::kKeywordEditor});
  const bool has_support = !CAppCommon::Instance().GetSupportLink().empty();
  add_menu(text::kHelpMenu, {cmd::kContents, cmd::kWhatsThis, kSeparator,
                             has_support ? cmd::kSupport : cmd::kWebsite, kSeparator, cmd::kAbout});

  auto* tree_menu = new QMenu(this);
  commands_.Fill(tree_menu,
                 {cmd::kNewLayout, cmd::kCopyLayout, cmd::kDeleteLayout, cmd::kRenameLayout});
  tree_->setContextMenuPolicy(Qt::CustomContextMenu);
  connect(tree_, &QWidget::customContextMenuRequested, this, [this, tree_menu](QPoint point) {
    if (tree_->EndLabelEditing()) tree_menu->popup(tree_->viewport()->mapToGlobal(point));
  });
}

void CMainFrame::BuildToolBar() {
  QToolBar* bar = addToolBar(gui::QtText(text::kToolBarName));
  bar->setMovable(false);
  bar->setIconSize({gui::Lines(this, 1.2), gui::Lines(this, 1.2)});
  const std::vector<int> groups[] = {{cmd::kSave},
                                     {std::begin(kModeCommands), std::end(kModeCommands)},
                                     {cmd::kNewLayout, cmd::kDeleteLayout, cmd::kCopyLayout},
                                     {cmd::kAbout, cmd::kWhatsThis}};
  for (const std::vector<int>& group : groups) {
    if (!bar->actions().isEmpty()) bar->addSeparator();
    for (const int id : group) {
      bar->addAction(Action(id));
      gui::SetControlId(bar->widgetForAction(Action(id)), id);
    }
  }
}

void CMainFrame::UpdateCommands() {
  const CCfgTreeItem* item = tree_->Shown();
  auto is = [item](PageKind kind) { return item != nullptr && item->kind == kind; };
  const bool is_layout = is(PageKind::kLayout), is_own = is_layout && item->IsOwnLayout();

  Action(cmd::kLayoutManager)->setEnabled(!model_.DataMaps().empty());
  Action(kModeCommands[static_cast<int>(tree_->Mode())])->setChecked(true);
  Action(cmd::kNewLayout)->setEnabled(is_layout || is(PageKind::kDataMapping));
  Action(cmd::kCopyLayout)->setEnabled(is_layout);
  Action(cmd::kRestoreDefaults)->setEnabled(is_layout);
  Action(cmd::kDeleteLayout)->setEnabled(is_own);
  Action(cmd::kRenameLayout)->setEnabled(is_own);
  Action(cmd::kKeywordEditor)
      ->setEnabled(is_layout || is(PageKind::kUserInterface) || is(PageKind::kDatasetManager));
}

void CMainFrame::RunCommand(int id) { Action(id)->trigger(); }

bool CMainFrame::AdvancedMode() const { return Action(cmd::kAdvancedMode)->isChecked(); }

void CMainFrame::SetBusy(bool busy) {
  menuBar()->setEnabled(!busy);
  commands_.SuspendKeys(busy);
  help_.suspended = busy;
}

void CMainFrame::Execute(int id) {
  switch (id) {
    case cmd::kExit:
      return void(close());
    case cmd::kAdvancedMode:
      if (page_ != nullptr) page_->Update();
      return;
    case cmd::kOtherPane:
      return SwitchPane();
    case cmd::kContents:
      return help_.ShowContents();
    case cmd::kWhatsThis:
      return help_.EnterWhatsThisMode();
    case cmd::kWebsite:
      return gui::OpenWebsite(this);
    case cmd::kSupport:
      return gui::OpenSupportSite(this, false);
    case cmd::kAbout:
    case cmd::kAboutWithDetails:
      return gui::ShowAboutBox(this, id == cmd::kAboutWithDetails);
    default:
      if (tree_->EndLabelEditing()) ExecuteOnConfiguration(id);
      UpdateCommands();
  }
}

void CMainFrame::ExecuteOnConfiguration(int id) {
  if (const int* mode = std::ranges::find(kModeCommands, id); mode != std::end(kModeCommands)) {
    return RebuildTree(static_cast<TreeMode>(mode - kModeCommands));
  }

  StorePage();
  switch (id) {
    case cmd::kSave:
      return void(Save());
    case cmd::kPopupOptions:
      return zelsetup::EditPopupOptions(this, model_, nullptr);
    case cmd::kKeywordEditor:
      return EditKeywords();
    case cmd::kNewLayout:
      return tree_->NewLayout();
    case cmd::kCopyLayout:
      return tree_->CopyLayout();
    case cmd::kDeleteLayout:
      return tree_->DeleteLayout();
    case cmd::kRenameLayout:
      return tree_->RenameLayout();
    case cmd::kRestoreDefaults:
      return tree_->RestoreDefaults();
  }
}

bool CMainFrame::Save() {
  const gui::WaitCursor wait;
  statusBar()->clearMessage();
  const QStringList path = tree_->PathOfShown();
  const QList<QWidget*> controls = ControlsOf(page_);
  const qsizetype focus = controls.indexOf(focusWidget());
  const int place = focus >= 0 ? PlaceIn(*focusWidget()) : 0;
  if (model_.Save() != 0) return false;
  if (model_.OthersHaveWritten()) {
    tree_->ShowPath(path);
    // What is typed on must go on in the page, which has been made anew.
    const QList<QWidget*> new_controls = ControlsOf(page_);
    if (focus >= 0 && new_controls.size() == controls.size()) {
      new_controls[focus]->setFocus();
      GoTo(*new_controls[focus], place);
    } else if (focus >= 0 && page_ != nullptr) {
      page_->TakeFocus();
    }
  }
  statusBar()->showMessage(gui::QtText(text::kConfigurationSaved), kSavedMessageTime);
  return true;
}

void CMainFrame::EditKeywords() {
  // Edits that did not reach the copy would be lost when it is read back.
  if (const KXStatus status = model_.WriteEdits(); status != 0) {
    CCfgConfiguration::ShowSaveFailure(status);
    return;
  }
  KeyEd dialog(model_, tree_->Shown()->layout, this);
  gui::RunModal(dialog);
  model_.ReadEditsBack();
  ReloadPage();
}

void CMainFrame::SwitchPane() {
  const bool is_in_tree = tree_->isAncestorOf(focusWidget());
  if (is_in_tree && page_ != nullptr) return page_->TakeFocus();
  tree_->setFocus(Qt::TabFocusReason);
}

// Some controls have the underlined letter of a menu, "&Fix element" that of "&File". Qt would take
// turns; here the control has it while the focus is on the page, and otherwise the menu.
bool CMainFrame::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::Polish) {
    // Files may have any name: a path is kept otherwise than texts are.
    auto* field = qobject_cast<QLineEdit*>(receiver);
    const bool is_path = field != nullptr && qobject_cast<QFileDialog*>(field->window()) != nullptr;
    if (field != nullptr && !is_path) gui::KeepTextStorable(*field);
  }
  if (event->type() != QEvent::Shortcut || QApplication::activeWindow() != this) return false;
  const QKeySequence key = static_cast<QShortcutEvent*>(event)->key();
  for (QAction* title : menuBar()->actions()) {
    if (QKeySequence::mnemonic(title->text()) != key) continue;
    if (page_ != nullptr && page_->isAncestorOf(focusWidget()) && page_->TakeMnemonic(key))
      return true;
    if (!static_cast<QShortcutEvent*>(event)->isAmbiguous()) return false;
    menuBar()->setActiveAction(title);
    return true;
  }
  return false;
}

// --- Tree and page

void CMainFrame::RebuildTree(TreeMode mode) {
  tree_->Rebuild(mode);
  UpdateCommands();
}

void CMainFrame::RemoveMappingItem(const KXDataMap& mapping) { tree_->RemoveMappingItem(mapping); }

void CMainFrame::SelectLayout(const KXLayout& layout) { tree_->SelectLayout(layout); }

void CMainFrame::StorePage() {
  if (page_ != nullptr) page_->Store();
}

void CMainFrame::ReloadPage() {
  if (page_ != nullptr) page_->Reload();
}

void CMainFrame::ShowPage(PageKind kind, KXDataMap* mapping, KXLayout* layout) {
  // The old page may be the one that asked for the new one, so it is only put out of the way.
  if (CCfgView* old = std::exchange(page_, nullptr)) {
    if (old->isAncestorOf(focusWidget())) tree_->setFocus();
    old->hide();
    old->deleteLater();
  }
  SetBusy(false);
  UpdateCommands();

  model_.SetCurrentDataMap(mapping);
  model_.SetCurrentLayout(layout);
  page_ = zelsetup::CreatePage(kind, *this);
  page_holder_->layout()->addWidget(page_);
  page_->PrepareForKeys();
  page_->show();
}

// --- Closing

bool CMainFrame::MayClose() {
  if (!tree_->EndLabelEditing()) return false;
  StorePage();
  if (!model_.IsModified()) return true;

  const gui::Answer answer =
      gui::Ask(this, {.text = gui::QtText(text::kSaveBeforeExit),
                      .answers = {gui::Answer::kYes, gui::Answer::kNo, gui::Answer::kCancel},
                      .preferred = 2});
  return answer == gui::Answer::kNo || (answer == gui::Answer::kYes && Save());
}

void CMainFrame::closeEvent(QCloseEvent* event) {
  event->ignore();
  gui::Guarded([&] {
    if (!MayClose()) return;
    gui::SavePlacement(*this);
    help_.Close();
    event->accept();
  });
}
