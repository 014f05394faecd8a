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
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

constexpr int kMostToShowAll = 1000;

bool Has(uint32_t flags, uint32_t any_of) { return (flags & any_of) != 0; }

// What the engine did unasked on the way to this state.
std::string HintOfStatus(uint32_t status_flags, const std::string& country) {
  if (Has(status_flags, kStatusSteppedInUnasked)) return gui::Text(text::kHintCloseMatches);
  // These two have the values of the entry's flags that they were copied from.
  return zelfind::StepHint(status_flags & (kStatusPostcodeRecoded | kStatusBordering), country);
}

}  // namespace

// A hidden window keeps up too, so that it is right and ready for keys the moment it appears.
void CZimDlg::OnStateChanged(const CUnivState& state) {
  awaits_choices_ = false;
  if (RefusesLayout(state.layout)) return;
  if (!state.HasFinalAddress()) visit_.shows_earlier_address = false;
  UpdateFromState(state);
  // Not from here: the bridge takes the state only after this call.
  if (MayAcceptDirectly(state)) QTimer::singleShot(0, this, [this] { AcceptDirectly(); });
}

// First the window takes over what has changed, then it shows it, and last it does what follows by
// itself, which may be the next request.
void CZimDlg::UpdateFromState(const CUnivState& state) {
  tool_bar_->UpdateFromState(state);
  tool_bar_->setMinimumWidth(std::min(tool_bar_->sizeHint().width(), gui::RoomOnScreen(this)));
  data_set_keys_.SetCandidates(state.data_sets);
  UpdateEngineCommands(state);
  UpdateDataSetMenu(state);
  // The list of this state is left at once, and showing it would only bring the old text back.
  const EarlyEnter enter = SelectAfterEarlyEnter(state);
  if (enter == EarlyEnter::kAtWork) return;

  RememberFirstText(state);
  const bool showed_address = std::exchange(shows_address_, state.HasFinalAddress());
  const bool is_accepted = shows_address_ && !showed_address && type_ahead_.EndsInSecondEnter();
  // Where nothing matches, what comes after that is the next search.
  const bool has_no_list =
      state.NothingMatches() ? type_ahead_.HoldsKeys() : enter == EarlyEnter::kChoseNothing;
  // Keys that were typed for a list must not change an address, which may be pasted unseen.
  if (shows_address_ && showed_address) {
    type_ahead_.Drop();
  } else if (shows_address_ || has_no_list) {
    type_ahead_.DropUntilPause();
  }
  const bool is_searching = !shows_address_ && Has(state.search_flags, KX_STATE_SEARCHING);
  is_searching ? BeginBusy(Indicator::kSoon) : EndBusy();
  // Another engine or country begins with the text of the search before.
  const CUnivState& before = bridge_.State();
  const bool is_switched =
      state.engine != before.engine || state.active_country != before.active_country;
  const bool brings_text_back =
      is_switched && search_->GetSearchText().empty() && !state.search_text.empty();

  setWindowTitle(gui::ToQt(zelfind::Caption(settings_, state, manager_.CurrentDataSet().name)));
  UpdatePromptAndPanels(state);
  UpdateStatusBar(state);
  const AutomaticSearch search = UpdateSearchText(state);
  UpdateModeButton(state);
  {
    const QScopedValueRollback refreshing(list_refreshing_, true);
    pick_list_->Update(state, std::exchange(visit_.takes_only_result, false));
    result_->Update(state);
  }
  FocusInput();
  // The next letter takes its place.
  if (visit_.shows_earlier_search || enter == EarlyEnter::kChoseNothing || brings_text_back) {
    search_->SelectText();
  }

  if (!manager_.IsReconnecting()) RunAutomaticSearch(search);
  // There was no list yet, so Enter asks for the whole of it.
  if (enter == EarlyEnter::kChoseNothing && mode_ == Mode::kShowAll) OnEnter();
  // Not from here: the bridge takes the state only after this call.
  if (is_accepted) {
    QTimer::singleShot(0, this, [this] {
      if (shows_address_) OnEnter();
    });
  }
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
  for (const auto& [id, engine] : command::kEngines) {
    QAction* action = commands_.Action(id);
    action->setEnabled(std::ranges::count(state.engines, engine, &XEngineInfo::number) != 0);
    action->setChecked(engine == state.engine);
  }
  status_bar_->SetPaneText(KXCStatusBarCtrl::kEngine, gui::ToQt(zelfind::EngineName(state.engine)));
}

// Enter came before the list did. It then chooses the entry that it would choose now, unless
// another has the same name: nobody has seen which of them comes first.
CZimDlg::EarlyEnter CZimDlg::SelectAfterEarlyEnter(const CUnivState& state) {
  const bool has_list = Has(state.search_flags, KX_STATE_REFINING) && !state.HasFinalAddress();
  if (visit_.enter_is_pending && visit_.typed && has_list) {
    // This is the list of an earlier text. Enter still waits for that of the whole one.
    busy_ = false;
    SubmitSearch();
    return busy_ ? EarlyEnter::kAtWork : EarlyEnter::kNone;
  }
  // Here Enter begins the search, see UpdateSearchText.
  if (visit_.typed && Has(state.search_flags, KX_STATE_NO_SEARCH)) return EarlyEnter::kNone;
  if (!std::exchange(visit_.enter_is_pending, false) || state.HasFinalAddress())
    return EarlyEnter::kNone;
  if (state.pick_list.empty()) return EarlyEnter::kChoseNothing;

  const CSearchResult& meant = state.pick_list.at(static_cast<size_t>(state.selected_index));
  const auto has_its_name = [&](const CSearchResult& entry) {
    return kernel::EqualNoCase(entry.MainText(), meant.MainText());
  };
  if (std::ranges::count_if(state.pick_list, has_its_name) > 1) return EarlyEnter::kChoseNothing;

  busy_ = false;
  SelectPicklistItem(meant);
  return busy_ ? EarlyEnter::kAtWork : EarlyEnter::kChoseNothing;
}

void CZimDlg::UpdatePromptAndPanels(const CUnivState& state) {
  const std::string prompt = state.prompts.empty() ? "" : state.prompts.front().prompt;
  const bool connected = !prompt.empty();
  if (state.prompts.size() <= 1)
    search_->SetPrompt(connected ? prompt : gui::Text(text::kDisconnected));
  pick_list_->SetEmptyText(gui::ToQt(zelfind::EmptyListText(state, connected)));

  allows_partial_address_ = state.layout.allows_partial_address;
  commands_.Action(command::kAccept)->setEnabled(shows_address_);
  commands_.Action(command::kRawElements)->setEnabled(shows_address_);

  const bool asks_to_confirm = state.engine == KX_ENGINE_VERIFICATION &&
                               state.verification_level == KX_VERIFY_INTERACTION_REQUIRED;
  search_->SetEnabled(connected && (!shows_address_ || asks_to_confirm),
                      connected && !shows_address_);
  search_->SetMarked(state.NothingMatches());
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
    visit_.undelivered = false;
  } else if (visit_.undelivered) {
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
  const bool is_requested = !shows_address_ && !visit_.requested_text.empty();
  const bool refining = Has(state.search_flags, KX_STATE_REFINING);
  const std::string& wanted = is_requested ? visit_.requested_text : state.search_text;

  const bool searches_at_once =
      visit_.searches_at_once || (state.layout.paste_query && state.layout.direct_search);
  const bool was_entered = std::exchange(visit_.enter_is_pending, false);
  bool due = is_requested && (searches_at_once || state.engine == KX_ENGINE_TYPEDOWN);
  if (Has(state.search_flags, KX_STATE_CANCELLED) && !is_requested) {
    visit_.typed = false;
  } else if (visit_.typed && !shows_address_) {
    // A pause that is still running will search by itself.
    due |= was_entered || (refining && !typing_timer_.isActive() && !lost_again_);
  } else {
    const bool is_unsearched =
        state.pick_list.empty() && state.potential_count == 0 && state.history.empty();
    due |= refining && is_unsearched && !wanted.empty() && wanted != search_->GetSearchText();
    search_->SetSearchText(wanted);
  }

  if (!due || busy_) return AutomaticSearch::kNone;
  return is_requested && visit_.is_request_from_outside ? AutomaticSearch::kRequestedText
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
    search_->SetButton(text::kButtonSelect, !state.pick_list.empty() || (visit_.typed && has_text));
  }
  // There a text is searched for when the person says so, also one that was begun before.
  if (no_search) typing_timer_.stop();
  search_->ShowHistoryCombo(no_search && !shows_address_);
}

void CZimDlg::RunAutomaticSearch(AutomaticSearch search) {
  if (search == AutomaticSearch::kNone) {
    // A text that is only put before the user is the user's from now on.
    if (!shows_address_ && !std::exchange(visit_.requested_text, {}).empty()) visit_.typed = true;
    return;
  }
  if (busy_) return;

  typing_timer_.stop();
  visit_.requested_text.clear();
  KXSetSearchText("");
  visit_.takes_only_result = search == AutomaticSearch::kRequestedText;
  if (visit_.takes_only_result) type_ahead_.Hold();  // what is typed on is for what it brings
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
