// From a state of the engine to what the main window shows.
#include <QAction>
#include <QApplication>
#include <QPushButton>
#include <QScopedValueRollback>
#include <algorithm>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/controls/pick_list.h"
#include "apps/zelfind/controls/result_window.h"
#include "apps/zelfind/controls/status_bar.h"
#include "apps/zelfind/controls/tool_bar.h"
#include "apps/zelfind/status_manager.h"
#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/search_row.h"
#include "apps/zelfind/window/wording.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "gui/framework/qt/text.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

constexpr int kMostToShowAll = 1000;

struct EngineCommand {
  int engine, command;
};
constexpr EngineCommand kEngineCommands[] = {{KX_ENGINE_SINGLE_LINE, command::kSingleLine},
                                             {KX_ENGINE_TYPEDOWN, command::kTypedown},
                                             {KX_ENGINE_KEY_FINDER, command::kKeySearch},
                                             {KX_ENGINE_VERIFICATION, command::kVerification}};

bool Has(uint32_t flags, uint32_t any_of) { return (flags & any_of) != 0; }

// The only entry is then the note that says so.
bool NothingMatches(const CUnivState& state) {
  if (!Has(state.search_flags, KX_STATE_REFINING) || state.potential_count != 0) return false;
  if (state.pick_list.size() != 1) return false;
  const uint32_t flags = state.pick_list.front().flags;
  return Has(flags, KX_RESULT_WARNING) || !Has(flags, KX_RESULT_INFORMATION);
}

// What the engine did unasked on the way to this state.
std::string HintOfStatus(uint32_t status_flags, const std::string& country) {
  if (Has(status_flags, kStatusSteppedInUnasked)) return gui::Text(text::kHintCloseMatches);
  // These two have the values of the entry's flags that they were copied from.
  return zelfind::StepHint(status_flags & (kStatusPostcodeRecoded | kStatusBordering), country);
}

}  // namespace

// A hidden window keeps up too, so that it is right and ready for keys the moment it appears.
void CZimDlg::OnStateChanged(const CUnivState& state) {
  if (!state.HasFinalAddress()) address_is_left_over_ = false;
  UpdateFromState(state);
  // Not from here: the bridge takes the state only after this call.
  if (MayAcceptDirectly(state)) QTimer::singleShot(0, this, [this] { AcceptDirectly(); });
}

// The order matters: each step may depend on what those before it have set.
void CZimDlg::UpdateFromState(const CUnivState& state) {
  tool_bar_->UpdateFromState(state);
  tool_bar_->setMinimumWidth(tool_bar_->sizeHint().width());
  data_set_keys_.SetCandidates(state.data_sets);
  UpdateEngineCommands(state);
  UpdateDataSetMenu(state);
  // The list of this state is left at once, and showing it would only bring the old text back.
  if (SelectAfterEarlyEnter(state)) return;

  setWindowTitle(gui::ToQt(zelfind::Caption(settings_, state, manager_.CurrentDataSet().name)));
  RememberFirstText(state);
  const bool showed_address = shows_address_;
  UpdatePromptAndPanels(state);
  // Keys that were typed for a list must not change an address, which may be pasted unseen.
  if (shows_address_) showed_address ? type_ahead_.Drop() : type_ahead_.DropUntilPause();
  search_->SetMarked(NothingMatches(state));
  UpdateStatusBar(state);
  if (state.layout.paste_query) {
    direct_search_ = state.layout.direct_search;
    direct_accept_ = state.layout.direct_accept;
  } else {
    direct_accept_ = false;
  }

  AutomaticSearch search = UpdateSearchText(state);
  UpdateModeButton(state);
  if (!shows_address_ && Has(state.search_flags, KX_STATE_SEARCHING)) {
    BeginBusy(Indicator::kSoon);
    search = AutomaticSearch::kNone;
  } else {
    EndBusy();
  }

  {
    const QScopedValueRollback refreshing(list_refreshing_, true);
    pick_list_->Update(state, std::exchange(take_single_result_, false));
    result_->Update(state);
  }
  FocusInput();
  if (!manager_.IsReconnecting()) RunAutomaticSearch(search);
}

void CZimDlg::RememberFirstText(const CUnivState& state) {
  if (!state.history.empty()) {
    if (state.history.front().is_search_level) first_text_ = state.history.front().text;
  } else if (Has(state.search_flags, KX_STATE_REFINING)) {
    first_text_ = state.search_text;
  }
  if (!state.search_text.empty()) lost_text_.clear();
}

void CZimDlg::UpdateEngineCommands(const CUnivState& state) {
  for (const auto& [engine, id] : kEngineCommands) {
    QAction* action = commands_.Action(id);
    action->setEnabled(std::ranges::count(state.engines, engine, &XEngineInfo::number) != 0);
    action->setChecked(engine == state.engine);
  }
  status_bar_->SetPaneText(KXCStatusBarCtrl::kEngine, gui::ToQt(zelfind::EngineName(state.engine)));
}

// Enter came before the list did. It then counts for the first entry, if no other can have been
// meant. True when the engine is now at work on that.
bool CZimDlg::SelectAfterEarlyEnter(const CUnivState& state) {
  const bool has_list = Has(state.search_flags, KX_STATE_REFINING) && !state.HasFinalAddress();
  if (early_enter_ && typed_ && has_list) {
    // This is the list of an earlier text. Enter still waits for that of the whole one.
    busy_ = false;
    SubmitSearch();
    return busy_;
  }
  // Here Enter begins the search, see UpdateSearchText.
  if (typed_ && Has(state.search_flags, KX_STATE_NO_SEARCH)) return false;
  if (!std::exchange(early_enter_, false) || state.HasFinalAddress() || state.pick_list.empty())
    return false;
  const CSearchResult& first = state.pick_list.front();
  const auto is_as_typed = [&](const CSearchResult& entry) {
    return kernel::EqualNoCase(entry.MainText(), state.search_text);
  };
  const bool stands_out =
      is_as_typed(first) && std::ranges::count_if(state.pick_list, is_as_typed) == 1;
  if (state.pick_list.size() > 1 && !stands_out) return false;

  busy_ = false;
  SelectPicklistItem(first);
  return busy_;
}

void CZimDlg::UpdatePromptAndPanels(const CUnivState& state) {
  const std::string prompt = state.prompts.empty() ? "" : state.prompts.front().prompt;
  const bool connected = !prompt.empty();
  if (state.prompts.size() <= 1)
    search_->SetPrompt(connected ? prompt : gui::Text(text::kDisconnected));
  pick_list_->SetEmptyText(gui::ToQt(zelfind::EmptyListText(state, connected)));

  allows_partial_address_ = state.layout.allows_partial_address;
  shows_address_ = state.HasFinalAddress();
  commands_.Action(command::kAccept)->setEnabled(shows_address_);
  commands_.Action(command::kRawElements)->setEnabled(shows_address_);

  const bool asks_to_confirm = state.engine == KX_ENGINE_VERIFICATION &&
                               state.verification_level == KX_VERIFY_INTERACTION_REQUIRED;
  search_->SetEnabled(connected && (!shows_address_ || asks_to_confirm),
                      connected && !shows_address_);
  search_->SetPlaceholder(shows_address_ ? gui::Text(text::kPressEnterToAccept) : "");
  // One goes before the other comes, or the window would grow to hold both.
  (shows_address_ ? static_cast<QWidget*>(pick_list_) : result_)->hide();
  ShowChosenBars();
  (shows_address_ ? static_cast<QWidget*>(result_) : pick_list_)->show();
}

void CZimDlg::UpdateStatusBar(const CUnivState& state) {
  const std::string& country = manager_.CurrentDataSet().country;
  severity_ = static_cast<int>(state.status_flags & kStatusSeverity);
  status_text_ = state.status_text;
  std::string hint = severity_ == 0 ? HintOfStatus(state.status_flags, country) : "";
  // A search that began again by itself still says why.
  const std::string loss = severity_ == 0 ? std::exchange(loss_, {}) : "";
  if (!loss.empty()) hint = loss;
  pick_list_->SetHintShown(!hint.empty());
  ShowStatusMessage(hint,
                    loss.empty() ? KXCStatusBarCtrl::kInformation : KXCStatusBarCtrl::kWarning);

  if (!shows_address_) {
    undelivered_ = false;
  } else if (undelivered_) {
    ShowUndelivered();
  } else if (hint.empty() && severity_ == 0) {
    const uint32_t flags = zelfind::FlagsOfSteps(state);
    const bool stands_out = Has(flags, KX_RESULT_POSTCODE_RECODED | KX_RESULT_BORDERING_LOCALITY);
    ShowStatusMessage(zelfind::StepHint(flags, country),
                      stands_out ? KXCStatusBarCtrl::kInformation : 0);
  }
  const std::string matches = shows_address_ ? "" : zelfind::MatchCount(state.potential_count);
  status_bar_->SetPaneText(KXCStatusBarCtrl::kMatches, gui::ToQt(matches));
}

// What the user has typed since the last request is never overwritten.
CZimDlg::AutomaticSearch CZimDlg::UpdateSearchText(const CUnivState& state) {
  const bool is_requested = !shows_address_ && !requested_text_.empty();
  const bool refining = Has(state.search_flags, KX_STATE_REFINING);
  const std::string& wanted = is_requested ? requested_text_ : state.search_text;

  const bool was_entered = std::exchange(early_enter_, false);
  bool due = is_requested && (direct_search_ || state.engine == KX_ENGINE_TYPEDOWN);
  if (Has(state.search_flags, KX_STATE_CANCELLED) && !is_requested) {
    typed_ = false;
  } else if (typed_ && !shows_address_) {
    // A pause that is still running will search by itself.
    due |= was_entered || (refining && !typing_timer_.isActive() && !lost_again_);
  } else {
    const bool is_unsearched =
        state.pick_list.empty() && state.potential_count == 0 && state.history.empty();
    due |= refining && is_unsearched && !wanted.empty() && wanted != search_->GetSearchText();
    search_->SetSearchText(wanted);
  }

  if (!due) return AutomaticSearch::kNone;
  return is_requested && text_is_from_outside_ ? AutomaticSearch::kRequestedText
                                               : AutomaticSearch::kOwnText;
}

void CZimDlg::UpdateModeButton(const CUnivState& state) {
  const bool no_search = Has(state.search_flags, KX_STATE_NO_SEARCH);
  const bool has_text = !search_->GetSearchText().empty();
  mode_ = Mode::kSelect;
  if (shows_address_) {
    mode_ = Mode::kAccept;
    search_->SetButton(text::kButtonAccept, true);
  } else if (no_search) {
    search_->SetButton(text::kButtonSearch, has_text);
  } else if (state.potential_count > 0 && state.pick_list.empty()) {
    mode_ = Mode::kShowAll;
    search_->SetButton(text::kButtonShowAll, state.potential_count <= kMostToShowAll);
  } else {
    search_->SetButton(text::kButtonSelect, !state.pick_list.empty() || (typed_ && has_text));
  }
  // There a text is searched for when the person says so, also one that was begun before.
  if (no_search) typing_timer_.stop();
  search_->ShowHistoryCombo(no_search && !shows_address_);
}

void CZimDlg::RunAutomaticSearch(AutomaticSearch search) {
  if (search == AutomaticSearch::kNone) {
    // A text that is only put before the user is the user's from now on.
    if (!shows_address_ && !std::exchange(requested_text_, {}).empty()) typed_ = true;
    return;
  }
  if (busy_) return;

  typing_timer_.stop();
  requested_text_.clear();
  KXSetSearchText("");
  take_single_result_ = search == AutomaticSearch::kRequestedText;
  search_->HistoryShown() ? OnModeButton() : SubmitSearch();
}

void CZimDlg::ShowUndelivered() {
  ShowStatusMessage(gui::Text(text::kNoTargetApplication), KXCStatusBarCtrl::kWarning);
  search_->SetPrompt(gui::Text(text::kPromptToAcceptAgain));
  search_->SetEnabled(true, false);
}

void CZimDlg::ShowStatusMessage(const std::string& text, int severity) {
  const int style = std::min<int>(text.empty() ? severity_ : severity, KXCStatusBarCtrl::kWarning);
  status_bar_->SetPaneText(KXCStatusBarCtrl::kMessage,
                           gui::ToQt(text.empty() ? status_text_ : text),
                           static_cast<KXCStatusBarCtrl::Style>(style));
}

void CZimDlg::ShowItemStatus(const CSearchResult& entry, bool on_select) {
  const bool can_be_chosen = Has(entry.flags, KX_RESULT_FULL_ADDRESS | KX_RESULT_CAN_STEP);
  // The selection that comes with a new list leaves the hint of its state standing.
  if (!on_select && list_refreshing_ && pick_list_->HintShown() &&
      (can_be_chosen || severity_ != 0))
    return;

  const bool is_refusal = on_select && !can_be_chosen;
  if (is_refusal) QApplication::beep();
  const int severity = is_refusal ? KXCStatusBarCtrl::kInformation : KXCStatusBarCtrl::kPlain;
  const std::string message =
      can_be_chosen ? zelfind::StepHint(entry.flags, manager_.CurrentDataSet().country)
                    : zelfind::WhyNotChosen(entry.flags);
  ShowStatusMessage(severity_ > severity ? "" : message, severity);
}
