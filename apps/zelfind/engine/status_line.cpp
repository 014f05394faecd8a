#include "apps/zelfind/engine/status_line.h"

#include "apps/zelfind/texts.h"
#include "kernel/error.h"

namespace zelfind {
namespace {

// The formatter's warnings, of which the library passes on only a flag.
constexpr KXStatus kElementsLeftOver = -3805, kElementsCut = -3806;

StatusLine AsWarning(gui::TextId id) { return {gui::Text(id), kStatusWarning}; }
StatusLine AsInformation(gui::TextId id) { return {gui::Text(id), kStatusInformation}; }

StatusLine OfDeliveryPoint(uint32_t flags) {
  const bool is_confirmed = flags & KX_FORMAT_DPV_CONFIRMED;
  if (flags & KX_FORMAT_DPV_WITHOUT_UNIT) return AsWarning(text::kSayDpvWithoutUnit);
  if ((flags & KX_FORMAT_DPV_CHECKED) && !is_confirmed) return AsWarning(text::kSayDpvNotValidated);
  if (flags & KX_FORMAT_DPV_UPDATING) return AsWarning(text::kSayDpvUpdating);
  if (is_confirmed) {
    return AsInformation(flags & KX_FORMAT_MAIL_AGENCY ? text::kSayDpvMailAgency
                                                       : text::kSayDpvValidated);
  }
  return flags & KX_FORMAT_RURAL_DELIVERY ? AsInformation(text::kSaySubBuilding) : StatusLine();
}

// The library has one flag for a search that stopped at its limit and for a list that ends with
// "Continue typing", since the person may be in the middle of a word. Only the list tells them
// apart.
bool StoppedAtLimit(const CUnivState& state) {
  const uint32_t last = state.pick_list.empty() ? 0 : state.pick_list.back().flags;
  const bool only_asks_for_more =
      (last & KX_RESULT_INFORMATION) != 0 && (last & KX_RESULT_WARNING) == 0;
  return (state.search_flags & KX_STATE_TOO_MANY) != 0 && !only_asks_for_more;
}

// "No matches", for example.
bool HasOnlyANote(const CUnivState& state) {
  return state.pick_list.size() == 1 && (state.pick_list.front().flags & KX_RESULT_WARNING) != 0;
}

}  // namespace

StatusLine StatusLineOf(const CUnivState& state) {
  const uint32_t result = state.result_flags, search = state.search_flags;
  if (result & KX_FORMAT_OVERFLOW) return {KXErrorText(kElementsLeftOver), kStatusWarning};
  if (result & KX_FORMAT_TRUNCATED) return {KXErrorText(kElementsCut), kStatusWarning};
  if (state.status_flags & kStatusNotVerified) return AsWarning(text::kSayNotVerified);
  if (search & KX_STATE_TIMED_OUT) return AsInformation(text::kSayTimedOut);
  if (search & KX_STATE_CANCELLED) return AsInformation(text::kSayCancelled);
  if (state.HasFinalAddress()) {
    const StatusLine line = OfDeliveryPoint(result);
    const bool lacks_edits = state.edits == CUnivState::Edits::kInOtherLayout;
    return line.text.empty() && lacks_edits ? AsInformation(text::kSayEditsInOtherLayout) : line;
  }
  if (StoppedAtLimit(state)) return AsInformation(text::kSayTooManyMatches);
  if (search & KX_STATE_CONTINUE_TYPING) return AsInformation(text::kSayContinueTyping);
  const bool has_list = (search & KX_STATE_REFINING) != 0 && !HasOnlyANote(state);
  return {gui::Text(has_list ? text::kSayTypeToReduce : text::kSayEnterSearch)};
}

void SayIfTimeWasShort(CUnivState& state) {
  if (HasOnlyANote(state) && (state.search_flags & KX_STATE_TIMED_OUT) != 0) {
    state.pick_list.front().text = gui::Text(text::kSayTimedOut);
  }
}

}  // namespace zelfind
