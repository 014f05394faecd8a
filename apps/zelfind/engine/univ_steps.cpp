// The steps of a search: typing, stepping in and out, and the final address. The history has a
// level for a search that begins from nothing, one for each step in, and one for the final address;
// only the steps are known to the library.
#include <utility>

#include "apps/zelfind/engine/univ_core.h"
#include "gui/framework/base/exception.h"

void CUnivCore::Reset(KXStatus code) {
  try {
    EndSearch();
    if (code == KX_ERR_DATA_UNAVAILABLE) uf_.SetActiveCountry({});
    ReadDatabases();
    UpdateState();
    if (code != 0) SetStatus(code);
  } catch (const COrvoException& failure) {
    ShowFailure(failure.Code());
    throw;
  }
}

void CUnivCore::EndSearch() {
  ClearSearchState();
  uf_.EndSearch();
}

void CUnivCore::ClearSearchState() {
  ForgetFinalAddress();
  state_.status_text.clear();
  state_.search_flags = KX_STATE_NO_SEARCH;
  state_.verification_level = KX_VERIFY_NONE;
  state_.search_text.clear();
  state_.pick_list.clear();
  state_.selected_index = -1;
  state_.potential_count = 0;
  state_.history.clear();
  history_texts_.clear();
  refine_text_.clear();
  state_is_blank_ = search_is_ended_ = true;
}

void CUnivCore::ForgetFinalAddress() {
  final_index_ = kNoSelection;
  final_text_.clear();
  editor_.Clear();
  edited_in_.clear();
  state_.status_flags = state_.result_flags = 0;
  state_.final_address.clear();
  state_.edits = CUnivState::Edits::kNone;
  state_.addenza_lines.clear();
  state_.raw_elements.clear();
}

void CUnivCore::Reconnect() {
  if (search_is_ended_) UpdateState();
}

bool CUnivCore::IsEntry(int index) const {
  return index >= 0 && std::cmp_less(index, state_.pick_list.size());
}

void CUnivCore::PushLevel(CSearchResult level, const std::string& typed) {
  state_.history.push_back(std::move(level));
  history_texts_.push_back(typed);
}

// Selection and text are again what they were when the level was stepped into.
void CUnivCore::PopLevel() {
  state_.selected_index = state_.history.back().index;
  state_.search_text = history_texts_.back();
  state_.history.pop_back();
  history_texts_.pop_back();
}

void CUnivCore::NewSearchText(const std::string& typed) {
  Reconnect();
  const bool is_list_whole = (state_.search_flags & KX_STATE_CANCELLED) == 0;
  if (IsRefining() && typed == refine_text_ && is_list_whole) return;

  // The text before this one may have led to an address unasked while the operator typed on.
  if (state_.HasFinalAddress()) {
    ForgetFinalAddress();
    PopLevel();
  }
  if (!typed.empty()) state_.status_flags = 0;
  state_.selected_index = -1;

  uf_.Search(typed);
  if (IsRefining()) {
    refine_text_ = state_.search_text = typed;
  } else {
    refine_text_.clear();
    state_.search_text.clear();
    PushLevel({.text = typed, .is_search_level = true}, typed);
  }
  UpdateState();
  StepInUnasked();
}

void CUnivCore::RedoSearchWithStar() {
  ThrowIf(!IsRefining(), kWrongSearchState, "RedoLastSearchTextWithStar");
  NewSearchText(refine_text_ + (refine_text_.find('*') == std::string::npos ? "*" : ""));
}

void CUnivCore::NewPicklistSelection(int index, const std::string& typed) {
  Reconnect();
  // A second click, or a second Enter, was meant for a list that is gone.
  if (state_.HasFinalAddress()) return;
  state_.status_flags = 0;
  StepIn(index, typed);
}

void CUnivCore::StepIn(int index, const std::string& typed) {
  if (!IsEntry(index)) return;
  const CSearchResult entry = state_.pick_list[static_cast<size_t>(index)];
  if (entry.flags & KX_RESULT_POSTCODE_RECODED) state_.status_flags |= kStatusPostcodeRecoded;
  if (entry.flags & KX_RESULT_BORDERING_LOCALITY) state_.status_flags |= kStatusBordering;
  if (entry.flags & KX_RESULT_FULL_ADDRESS) return SelectFinalAddress(index, typed);

  uf_.StepIn(index);
  PushLevel(entry, refine_text_);
  state_.selected_index = 0;
  // Stepping into a note lists the matches of the same text.
  if ((entry.flags & KX_RESULT_INFORMATION) == 0) state_.search_text.clear();
  refine_text_ = state_.search_text;
  UpdateState();
  StepInUnasked();
}

void CUnivCore::StepInUnasked() {
  const bool is_likely = state_.search_flags & (KX_STATE_STEP_IN_LIKELY | KX_STATE_ACCEPT_LIKELY);
  const bool is_safe = state_.search_flags & (KX_STATE_STEP_IN_SAFE | KX_STATE_ACCEPT_SAFE);
  if (is_likely) state_.status_flags |= kStatusSteppedInUnasked;
  if (is_likely || is_safe) StepIn(0, std::string(refine_text_));
}

void CUnivCore::SelectFinalAddress(int index, const std::string& typed) {
  Reconnect();
  const bool is_typed = index == kCurrentLevel;
  if (state_.HasFinalAddress() || (!is_typed && !IsEntry(index))) return;

  final_index_ = state_.selected_index = index;
  final_text_ = state_.search_text = is_typed ? typed : "";
  PushLevel({.text = {}, .index = index}, typed);
  const uint32_t flags = is_typed ? 0 : state_.pick_list[static_cast<size_t>(index)].flags;
  const bool is_verified = (flags & KX_RESULT_FULL_ADDRESS) && !(flags & kResultNotVerified);
  state_.status_flags |= kStatusFinalAddress | (is_verified ? 0 : kStatusNotVerified);
  try {
    FormatFinalAddress();
  } catch (const COrvoException&) {
    ForgetFinalAddress();
    PopLevel();
    throw;
  }
  UpdateState();
}

void CUnivCore::FormatFinalAddress() {
  editor_.LoadLayout(uf_.GetLayoutInfo());
  const size_t levels_above = state_.history.size() - 1;
  const bool has_no_place =
      levels_above == 0 || (levels_above == 1 && state_.history[0].is_search_level);
  if (final_index_ == kCurrentLevel && has_no_place) {
    editor_.PrepareUnmatched();
    // A search that found nothing has emptied the field, but its text is the address that is meant.
    editor_.InitLine(0, final_text_.empty() ? history_texts_.front() : final_text_);
    return;
  }

  uint32_t flags = 0;
  std::vector<XFinalAddressLine> lines = uf_.FormatResult(final_index_, final_text_, flags);
  editor_.Format(std::move(lines), flags);
  state_.addenza_lines = uf_.GetFullAddenzaLines();
  state_.raw_elements = uf_.GetRawElements(final_index_);
}

void CUnivCore::StepOut(int count) {
  if (editor_.LinesChanged()) {
    editor_.ResetLines();
  } else {
    do StepOutOnce();
    while (--count > 0 && !state_.history.empty());
  }
  UpdateState();
}

void CUnivCore::StepOutOnce() {
  if (state_.history.empty()) return Reset(0);

  if (state_.HasFinalAddress()) {
    ForgetFinalAddress();
    PopLevel();
  } else if (state_.history.back().is_search_level) {
    // The search is offered again, to be corrected.
    const std::string searched = history_texts_.back();
    Reset(0);
    state_.search_text = searched;
  } else {
    uf_.StepOut();
    state_.status_flags = 0;
    PopLevel();
    refine_text_ = state_.search_text;
  }
}

std::string CUnivCore::OneLineAddress(int index) {
  const bool is_there = IsEntry(index) || index == kCurrentLevel;
  return is_there && !search_is_ended_ ? uf_.GetPartialAddress(index) : "";
}

std::vector<XRawElement> CUnivCore::GetRawElements(int index) {
  if (!IsEntry(index) && index != kCurrentLevel) return {};
  return state_.HasFinalAddress() ? state_.raw_elements : uf_.GetRawElements(index);
}

bool CUnivCore::SplitLine(int line, int position, bool allow_truncate) {
  const bool would_cut = state_.HasFinalAddress() && editor_.Split(line, position, allow_truncate);
  ShowEdits();
  return would_cut;
}

bool CUnivCore::JoinLines(int line, int& caret, bool allow_truncate) {
  const bool would_cut = state_.HasFinalAddress() && editor_.Join(line, caret, allow_truncate);
  ShowEdits();
  return would_cut;
}

void CUnivCore::NotifyLineChange(int line, const std::string& typed) {
  if (state_.HasFinalAddress()) editor_.ChangeLine(line, typed);
  ShowEdits();
}

// The library is not asked, so an address that is being edited outlives the loss of the server.
void CUnivCore::ShowEdits() {
  if (!state_.HasFinalAddress()) return;
  ReadAddress();
  SetStatus(0);
}
