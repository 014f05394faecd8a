// The main window. It never calls the engine: what the user does becomes a request to the bridge,
// and what the window shows is drawn from the states that come back. Its code stands in five files:
//
//   zim_dialog.cpp   its parts, and the requests
//   keys.cpp         which key goes where
//   update.cpp       from a state to what is shown
//   frame.cpp        menus, commands, tray and help
//   popup.cpp        coming up, going away and pasting
#pragma once

#include <QMainWindow>
#include <QTimer>
#include <atomic>
#include <functional>
#include <optional>

#include "apps/zelfind/controls/shortcut_matcher.h"
#include "apps/zelfind/engine/univ_state.h"
#include "apps/zelfind/window/type_ahead.h"
#include "apps/zelfind/window/visit.h"
#include "gui/framework/qt/commands.h"
#include "gui/framework/qt/help.h"
#include "gui/framework/qt/popup_window.h"

class CPartialAddrCtrl;
class CPickList;
class CResultWnd;
class CStatusManager;
class CUnivInterface;
class KXCStatusBarCtrl;
class KXCToolBar;

namespace gui {
class TypingHold;
}  // namespace gui

namespace zelfind {
class SearchRow;
struct UiSettings;
}  // namespace zelfind

class CZimDlg : public QMainWindow {
 public:
  explicit CZimDlg(CStatusManager& manager);
  ~CZimDlg() override;

  // Begins to take states, and to wait for a pop-up where the desktop allows that.
  void Start();
  void Restore(gui::PopupReason reason);
  void Minimise();
  // Ends the search and puts the window away; the program goes on.
  void Close();
  void Exit();

  // From the status manager. The last is called in the engine's thread.
  void OnStateChanged(const CUnivState& state);
  void ShowOneLineAddress(const std::string& text);
  void OnMessagePosted();

  // Until the engine has answered all requests, and the answers are shown. False after a failure.
  bool WaitForEngine();
  bool IsBusy() const { return busy_; }
  bool IsUp() const { return popup_.IsUp(); }
  // Whether there is typed text that has not been searched for yet.
  bool AwaitsPause() const { return typing_timer_.isActive(); }
  const gui::Help& Help() const { return help_; }
  static std::span<const gui::HelpTopic> HelpTopics();

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* receiver, QEvent* event) override;
  bool focusNextPrevChild(bool next) override;

 private:
  // What the button beside the search field does.
  enum class Mode { kSelect, kShowAll, kAccept };
  // How soon a wait shows in the status bar.
  enum class Indicator { kNever, kLate, kSoon };
  struct Choices {
    std::string layout, data_set;
    int engine = 0;
  };
  // Whether the text that is about to be searched for was asked for by another program.
  enum class AutomaticSearch { kNone, kOwnText, kRequestedText };

  // zim_dialog.cpp
  void CreateControls();
  void ConnectControls();
  // Makes requests to the bridge. After a failure the user is told this text, unless it is empty,
  // and is offered to reconnect.
  bool Request(const std::string& failure, const std::function<void()>& requests);
  void KeepTextOfLostSearch();
  void RequestQuietly(const std::function<void()>& requests);
  void DispatchReplies();
  void OnTyped();
  void SubmitSearch();
  void OnModeButton();
  void SelectPicklistItem(const CSearchResult& entry);
  void Accept();
  void AcceptUnmatched();
  void StepBack(int levels);
  void NewSearch();
  void BeginAnew();
  void CancelSearch();
  // Other data and other ways to search begin anew. False when the operator would rather keep what
  // was written into the address on show.
  bool MayLeaveAddress();
  void SelectEngine(int engine);
  void ChangeDatabase(const std::string& code);
  void RefreshPartialAddress();
  void BeginBusy(Indicator indicator);
  void ShowBusyIndicator();
  void EndBusy();

  // keys.cpp
  bool HoldBack(QObject* receiver, QEvent* event);
  bool TakeForOtherProgram(QObject* receiver, QEvent* event);
  bool TakeKey(QWidget* receiver, QKeyEvent* key);
  bool LeaveEarlierSearch(const QKeyEvent& key);
  bool TakeDataSetKey(const QKeyEvent& key);
  bool IsPickListKey(const QKeyEvent& key) const;
  void OnEnter();
  void CyclePane(int step);
  void FocusInput();

  // update.cpp
  void UpdateFromState(const CUnivState& state);
  void RememberFirstText(const CUnivState& state);
  void UpdateEngineCommands(const CUnivState& state);
  // What became of an Enter that came before its list.
  enum class EarlyEnter { kNone, kAtWork, kChoseNothing };
  EarlyEnter SelectAfterEarlyEnter(const CUnivState& state);
  void UpdatePromptAndPanels(const CUnivState& state);
  void UpdateStatusBar(const CUnivState& state);
  AutomaticSearch UpdateSearchText(const CUnivState& state);
  void UpdateModeButton(const CUnivState& state);
  void RunAutomaticSearch(AutomaticSearch search);
  void ShowUndelivered();
  // An empty text brings back the engine's own.
  void ShowStatusMessage(const std::string& text, int severity);
  void ShowItemStatus(const CSearchResult& entry, bool on_select);

  // frame.cpp
  static std::span<const gui::Command> CommandTable();
  void BuildMenus();
  void BuildViewMenu();
  void BuildContextMenu();
  void UpdateDataSetMenu(const CUnivState& state);
  void AddTrayIcon();
  void OnCommand(int id);
  void SplitOrAcceptText();
  void ShowAbout(bool with_details);
  void SelectLayout();
  void Toggle(int id);
  void ShowChosenBars();
  void ShowContextMenu(const QPoint& place);
  void ShowContextHelp();

  // popup.cpp
  void ConnectPopup();
  void LeaveOrFollowHotKey();
  void PutAway(KXWindow target);
  void AfterMinimising();
  void ReadPopupRequest(std::string& section, std::string& sub_section);
  bool IsUnknownDataSet(const std::string& code) const;
  Choices ChoicesNow() const;
  Choices OwnChoices() const;
  void KeepOwnChoices();
  void FollowRequest(const std::string& layout, const std::string& data_set);
  const std::string& WantedDataSet() const;
  bool ChooseData();
  void ChooseLayout(const std::string& name);
  bool RefusesLayout(const XLayoutInfo& active);
  void Refuse(const std::string& layout, const std::string& why);
  void HandlePopupMode();
  bool MayAcceptDirectly(const CUnivState& state) const;
  void AcceptDirectly();
  void AcceptFinalAddress();
  bool PasteToApplication();
  bool ConfirmPaste(KXWindow target);
  void ShowPasteFailure(KXStatus status, KXWindow target);

  CStatusManager& manager_;
  CUnivInterface& bridge_;
  zelfind::UiSettings& settings_;
  gui::Commands commands_;
  gui::Help help_;
  gui::PopupWindow popup_;
  CShortcutMatcher data_set_keys_;
  zelfind::TypeAhead type_ahead_{*this};

  zelfind::SearchRow* search_ = nullptr;
  CPickList* pick_list_ = nullptr;
  CResultWnd* result_ = nullptr;
  CPartialAddrCtrl* partial_address_ = nullptr;
  KXCToolBar* tool_bar_ = nullptr;
  KXCStatusBarCtrl* status_bar_ = nullptr;
  QMenu* context_menu_ = nullptr;
  QMenu* data_set_menu_ = nullptr;
  std::vector<std::string> listed_data_sets_;

  zelfind::Visit visit_;

  // All else outlives a visit. What the engine is doing:
  QTimer typing_timer_, busy_timer_;
  std::atomic<bool> dispatch_due_ = false;
  bool busy_ = false;
  bool searches_text_ = false;  // is what the engine is busy with
  bool is_stopping_ = false;    // it was told to stop, which a server that hangs may not let it

  // The search on show:
  std::string first_text_;     // with which it began
  bool is_delivered_ = false;  // its address was pasted: the next appearance begins anew
  std::string lost_text_;      // of a search that has failed, until one succeeds
  std::string loss_;           // what the status bar said of it
  bool lost_again_ = false;    // that text is not sent a third time by itself

  // Of the last state that was shown:
  Mode mode_ = Mode::kSelect;
  bool shows_address_ = false, allows_partial_address_ = false;
  std::string status_text_;
  int severity_ = 0;
  bool list_refreshing_ = false;
  bool is_asking_ = false;  // whether to leave an address, which letters typed on do not answer

  // Where the window is in its work with others:
  Choices before_request_;       // what the last visit found
  Choices request_;              // and what it was to have instead; its engine is not used
  bool awaits_choices_ = false;  // the engine has not come to them yet
  std::optional<gui::PopupReason> next_visit_;  // that a hot key asked for too early
  bool layout_dialog_open_ = false;
  bool in_other_program_ = false;  // keys are being typed into it
  // While keys that still come to this window are for that program.
  gui::TypingHold* typing_hold_ = nullptr;
};
