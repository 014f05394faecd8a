// The parts of the main window, and the requests that the user's actions make of the engine.
#include "apps/zelfind/window/zim_dialog.h"

#include <QApplication>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QVBoxLayout>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/controls/pick_list.h"
#include "apps/zelfind/controls/result_window.h"
#include "apps/zelfind/controls/search_edit.h"
#include "apps/zelfind/controls/status_bar.h"
#include "apps/zelfind/controls/tool_bar.h"
#include "apps/zelfind/status_manager.h"
#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/search_row.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/text.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

// Most searches are over before either: an indicator for those would only flicker.
constexpr std::chrono::milliseconds kIndicatorSoon(250), kIndicatorLate(2000);
constexpr std::chrono::milliseconds kRetryDispatch(20);

}  // namespace

CZimDlg::CZimDlg(CStatusManager& manager)
    : manager_(manager),
      bridge_(manager.Bridge()),
      settings_(manager.Settings()),
      commands_(this, CommandTable(), [this](int id) { OnCommand(id); }),
      help_(":/zelfind/help", HelpTopics()),
      popup_(*this) {
  setWindowTitle(gui::ToQt(CAppCommon::Instance().Branded(settings_.title)));
  CreateControls();
  ConnectControls();
  ConnectPopup();
  BuildMenus();
  ShowChosenBars();
  AddTrayIcon();
  qApp->installEventFilter(this);

  resize(QSize(gui::Characters(this, 80), gui::Lines(this, 30)).expandedTo(minimumSizeHint()));
  gui::CentreOnScreen(*this);
  gui::RestorePlacement(*this);
}

CZimDlg::~CZimDlg() {
  qApp->removeEventFilter(this);
  gui::SetExitCommand({});
  KeepOwnChoices();
  manager_.AttachDialog(nullptr);
  if (isVisible()) gui::SavePlacement(*this);
  // The controls may still call back while they go, so they go before the members.
  hide();
  delete takeCentralWidget();
}

void CZimDlg::CreateControls() {
  search_ = new zelfind::SearchRow(settings_.show_branding);
  pick_list_ = new CPickList;
  result_ = new CResultWnd;
  partial_address_ = new CPartialAddrCtrl;
  tool_bar_ = new KXCToolBar(commands_, settings_.select_database, settings_.select_layout);
  status_bar_ = new KXCStatusBarCtrl;
  gui::SetControlId(pick_list_, control::kPickList);
  gui::SetControlId(result_, control::kResultWindow);
  gui::SetControlId(partial_address_, control::kPartialAddress);
  gui::SetControlId(tool_bar_, control::kToolBar);
  gui::SetControlId(status_bar_, control::kStatusBar);

  auto* centre = new QWidget;
  auto* layout = new QVBoxLayout(centre);
  layout->addWidget(search_);
  layout->addWidget(pick_list_, 1);
  layout->addWidget(result_, 1);
  layout->addWidget(partial_address_);
  setCentralWidget(centre);
  addToolBar(tool_bar_);
  setStatusBar(status_bar_);
  result_->hide();

  QMargins margins = layout->contentsMargins();
  margins.setBottom(0);
  layout->setContentsMargins(margins);
}

void CZimDlg::ConnectControls() {
  typing_timer_.setSingleShot(true);
  typing_timer_.setTimerType(Qt::PreciseTimer);
  busy_timer_.setSingleShot(true);
  connect(&typing_timer_, &QTimer::timeout, [this] { SubmitSearch(); });
  connect(&busy_timer_, &QTimer::timeout, [this] { ShowBusyIndicator(); });
  connect(search_->Button(), &QPushButton::clicked, [this] { OnModeButton(); });
  search_->on_typed = [this] { OnTyped(); };
  status_bar_->on_stop = [this] { CancelSearch(); };
  tool_bar_->on_data_set = [this](const std::string& code) {
    ChangeDatabase(code);
    FocusInput();
  };

  pick_list_->on_activate = [this](const CSearchResult& entry) { SelectPicklistItem(entry); };
  pick_list_->on_step_back = [this](int levels) { StepBack(levels); };
  pick_list_->on_selection_changed = [this] {
    RefreshPartialAddress();
    const CSearchResult* entry = pick_list_->GetSelectedResult();
    if (entry != nullptr && !shows_address_) ShowItemStatus(*entry, false);
  };

  // The state that follows a change would clear the status bar, so it says this again.
  result_->on_line_full = [this](int longest, bool is_changed) {
    const std::string warning = gui::Text(text::kLineIsFull, longest);
    if (is_changed) loss_ = warning;
    ShowStatusMessage(warning, KXCStatusBarCtrl::kWarning);
  };

  // After a failure the last two say "done": there is nothing left to ask the user about.
  result_->on_line_change = [this](int line, const std::string& text) {
    Request({}, [&] { bridge_.NotifyFinalAddressLineChange(line, text); });
  };
  result_->on_split = [this](int line, int position, bool forced) {
    bool done = true;
    Request({}, [&] { done = bridge_.SplitFinalAddressLine(line, position, forced); });
    return done;
  };
  result_->on_join = [this](int line, int& position, bool forced) {
    bool done = true;
    Request({}, [&] { done = bridge_.JoinFinalAddressLines(line, position, forced); });
    return done;
  };
}

void CZimDlg::Start() {
  gui::SetExitCommand([this] {
    Exit();
    return true;
  });
  Request({}, [this] { manager_.AttachDialog(this); });

  // A text on the command line is a request like that of another program.
  const bool has_request = !KXGetProgramInfo().search_text.empty();
  if (has_request) {
    Restore(gui::PopupReason::kRequest);
    visit_.searches_at_once = true;
  } else if (!popup_.StartWaiting()) {
    Restore(gui::PopupReason::kOrdinary);
  }
}

void CZimDlg::Exit() {
  manager_.PrepareToEnd();
  CancelSearch();
  help_.Close();
  if (isVisible()) gui::SavePlacement(*this);
  // An engine that waits for its server may take a while to end.
  hide();
  QCoreApplication::exit();
}

bool CZimDlg::Request(const std::string& failure, const std::function<void()>& requests) {
  KXStatus code = kOutOfMemory;
  try {
    requests();
    return true;
  } catch (const COrvoException& error) {
    code = error.Code();
  } catch (const std::bad_alloc&) {
    // The code says it.
  }
  if (manager_.IsReconnecting()) return false;
  visit_.enter_is_pending = visit_.takes_only_result = false;
  KeepTextOfLostSearch();
  type_ahead_.Drop();
  EndBusy();

  manager_.ConnectionLost(code, failure);
  type_ahead_.Release();
  // The state that comes finds the text and searches for it.
  if (!IsUp() || !visit_.typed) return false;
  loss_ = status_text_;
  RequestQuietly([this] { bridge_.Refresh(); });
  return false;
}

// A list goes with its connection, and so does what was typed to refine it: the search begins again
// with its first text.
void CZimDlg::KeepTextOfLostSearch() {
  typing_timer_.stop();
  visit_.typed = false;
  if (shows_address_) return;
  const bool is_first = search_->HistoryShown() || bridge_.State().history.empty();
  if (!is_first || search_->GetSearchText().empty()) {
    search_->SetSearchText(first_text_);
    // The operator was beyond that text already, and does not go on writing it.
    visit_.shows_earlier_search = true;
  }
  const std::string text = search_->GetSearchText();
  visit_.typed = !text.empty();
  lost_again_ = text == std::exchange(lost_text_, text);
}

void CZimDlg::RequestQuietly(const std::function<void()>& requests) {
  try {
    requests();
  } catch (const COrvoException&) {
    CErrorLog::Instance().Clear();
  }
}

bool CZimDlg::WaitForEngine() {
  return Request({}, [this] { bridge_.WaitForCore(); });
}

void CZimDlg::OnMessagePosted() {
  if (dispatch_due_.exchange(true)) return;
  QMetaObject::invokeMethod(
      this, [this] { DispatchReplies(); }, Qt::QueuedConnection);
}

void CZimDlg::DispatchReplies() {
  // A report could bring up a dialog, which would take the focus from the keys being typed.
  // The status manager takes the replies itself while it reconnects.
  if (in_other_program_ || manager_.IsReconnecting())
    return QTimer::singleShot(kRetryDispatch, this, [this] { DispatchReplies(); });

  dispatch_due_ = false;
  // Replies may still wait behind the report of a failure.
  if (!Request({}, [this] { bridge_.DispatchPending(); })) OnMessagePosted();
}

void CZimDlg::OnTyped() {
  if (visit_.shows_earlier_search || bridge_.State().IsSearchWithoutResult()) {
    // Not every text comes from keys that TakeKey sees.
    const std::string typed = search_->GetSearchText();
    BeginAnew();
    search_->SetSearchText(typed);
  }
  visit_.typed = true;
  visit_.requested_text.clear();
  lost_again_ = false;
  const bool is_empty = search_->GetSearchText().empty();
  if (!search_->HistoryShown()) {
    typing_timer_.start(static_cast<int>(settings_.search_delay));
  } else if (is_empty) {
    Request({}, [this] { bridge_.EndSearch(); });
  }
  search_->EnableButton(!is_empty);
}

// While the engine is busy the text waits: the next state finds it typed and searches for it.
void CZimDlg::SubmitSearch() {
  typing_timer_.stop();
  if (busy_) return;
  BeginBusy(Indicator::kLate);
  visit_.typed = false;
  searches_text_ = true;
  Request(gui::Text(text::kFailedToSubmitSearch),
          [this] { bridge_.NewSearchText(search_->GetSearchText()); });
}

void CZimDlg::OnModeButton() {
  if (busy_) {
    // The text that Enter ends is being searched for, or waits for an earlier search to return.
    const bool ends_text =
        !shows_address_ && !search_->HistoryShown() && (visit_.typed || searches_text_);
    if (ends_text) {
      visit_.enter_is_pending = true;
      type_ahead_.Hold();
    } else if (!shows_address_) {
      type_ahead_.HoldBehindSecondEnter();
    }
    return;
  }

  if (typing_timer_.isActive()) {
    visit_.enter_is_pending = true;
    type_ahead_.Hold();
    SubmitSearch();
  } else if (mode_ == Mode::kShowAll) {
    BeginBusy(Indicator::kLate);
    visit_.typed = false;
    Request(gui::Text(text::kFailedToShowAll), [this] { bridge_.RedoSearchWithStar(); });
  } else if (mode_ == Mode::kAccept) {
    Accept();
  } else if (search_->HistoryShown()) {
    search_->RememberText();
    BeginBusy(Indicator::kSoon);
    type_ahead_.Hold();
    visit_.typed = false;
    Request({}, [this] { bridge_.NewSearchText(search_->GetSearchText()); });
  } else if (const CSearchResult* entry = pick_list_->GetSelectedResult()) {
    SelectPicklistItem(CSearchResult(*entry));
  }
}

void CZimDlg::SelectPicklistItem(const CSearchResult& entry) {
  if (busy_) return;
  if (settings_.accept_unknown_easily && (entry.flags & KX_RESULT_WARNING) != 0)
    return AcceptUnmatched();
  if ((entry.flags & (KX_RESULT_FULL_ADDRESS | KX_RESULT_CAN_STEP)) == 0)
    return ShowItemStatus(entry, true);

  const std::string typed = search_->GetSearchText();
  search_->ClearSearchText();
  BeginBusy(Indicator::kLate);
  visit_.typed = false;
  Request(gui::Text(text::kFailedToStepIn),
          [&] { bridge_.NewPicklistSelection(entry.index, typed); });
}

void CZimDlg::Accept() {
  if (!shows_address_) {
    AcceptUnmatched();
  }
  // The last edit may have emptied other lines.
  if (WaitForEngine() && shows_address_) AcceptFinalAddress();
}

void CZimDlg::AcceptUnmatched() {
  if (!allows_partial_address_) return;
  std::string typed = search_->GetSearchText();
  if (const size_t star = typed.find('*'); star != typed.npos && !settings_.informational_prompts) {
    typed.erase(star, 1);
  }
  BeginBusy(Indicator::kNever);
  visit_.typed = false;
  Request({}, [&] { bridge_.SelectFinalAddress(kCurrentLevel, typed); });
}

void CZimDlg::StepBack(int levels) {
  if (busy_) return;
  BeginBusy(Indicator::kNever);
  visit_.typed = visit_.shows_earlier_search = false;
  Request(gui::Text(text::kFailedToStepOut), [&] { bridge_.StepOut(levels); });
}

void CZimDlg::NewSearch() {
  CancelSearch();
  BeginAnew();
}

void CZimDlg::BeginAnew() {
  if (shows_address_) type_ahead_.Hold();
  RequestQuietly([this] { bridge_.Reset(0); });
  visit_.requested_text.clear();
  typing_timer_.stop();
  visit_.typed = visit_.enter_is_pending = visit_.shows_earlier_search = false;
  first_text_.clear();
  search_->ClearSearchText();
}

void CZimDlg::CancelSearch() {
  visit_.enter_is_pending = visit_.takes_only_result = false;
  type_ahead_.Drop();
  if (!busy_ || !Request(gui::Text(text::kFailedToHalt), [this] { bridge_.CancelAll(); })) return;
  is_stopping_ = true;
  // That has also dropped what the visit's hot key had asked for and the engine had not begun.
  if (!awaits_choices_ || !ChooseData()) return;
  ChooseLayout(before_request_.layout);
  if (!request_.layout.empty()) ChooseLayout(request_.layout);
  if (visit_.reason != gui::PopupReason::kOrdinary) {
    Request({}, [this] { bridge_.SetInitialEngine(); });
  }
}

bool CZimDlg::MayLeaveAddress() {
  // The last letters may still be on their way to the engine.
  const bool has_edits =
      shows_address_ && WaitForEngine() && bridge_.State().edits != CUnivState::Edits::kNone;
  if (!has_edits) return true;
  const QScopedValueRollback asking(is_asking_, true);
  const gui::Answer answer = gui::Ask(this, {.text = gui::QtText(text::kAskLeavingEdits),
                                             .answers = {gui::Answer::kYes, gui::Answer::kNo},
                                             .preferred = 1});
  if (answer == gui::Answer::kYes) return true;
  // Menus and boxes show what was chosen.
  RequestQuietly([this] { bridge_.Refresh(); });
  return false;
}

void CZimDlg::SelectEngine(int engine) {
  // The engine would answer with the text that it has, which is not yet the one typed.
  if (engine == bridge_.State().engine && !busy_) return;
  if (!MayLeaveAddress()) return;
  BeginBusy(Indicator::kNever);
  visit_.typed = false;
  Request(gui::Text(text::kFailedToChangeEngine),
          [&] { bridge_.ChangeDatabase({}, engine, search_->GetSearchText()); });
}

void CZimDlg::ChangeDatabase(const std::string& code) {
  const bool has_data = kernel::EqualNoCase(code, manager_.CurrentDataSet().code);
  if (!has_data && !MayLeaveAddress()) return;
  BeginBusy(Indicator::kNever);
  Request(gui::Text(text::kFailedToSwitchCountry, code),
          [&] { bridge_.ChangeDatabase(code, 0, search_->GetSearchText()); });
}

void CZimDlg::RefreshPartialAddress() {
  if (!settings_.show_partial_address) return;
  const int index = pick_list_->GetSelectedIndex();
  if (busy_ || shows_address_ || index < 0) return partial_address_->SetText({});
  RequestQuietly([&] { bridge_.OneLineAddress(index); });
}

void CZimDlg::ShowOneLineAddress(const std::string& text) {
  partial_address_->SetText(gui::ToQt(text));
}

void CZimDlg::BeginBusy(Indicator indicator) {
  busy_ = true;
  is_stopping_ = false;
  if (shows_address_) type_ahead_.Hold();
  typing_timer_.stop();
  if (indicator == Indicator::kSoon) busy_timer_.start(kIndicatorSoon);
  if (indicator == Indicator::kLate && !busy_timer_.isActive()) busy_timer_.start(kIndicatorLate);
}

void CZimDlg::ShowBusyIndicator() {
  status_bar_->BeginBusy();
  search_->EnableButton(false);
  centralWidget()->setCursor(Qt::BusyCursor);
}

void CZimDlg::EndBusy() {
  busy_ = searches_text_ = false;
  if (!manager_.IsReconnecting()) type_ahead_.Release();
  busy_timer_.stop();
  status_bar_->EndBusy();
  centralWidget()->unsetCursor();
}
