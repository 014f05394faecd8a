/*
 * Two lists stand in one frame and share a single selection: a click in either clears the other
 * and reports the change. Update compares a state with what is shown, refills both lists only when
 * something differs, and then reports the selection in any case. Clicks come back through the
 * callbacks of the lists and leave as on_activate or on_step_back, while keys and the wheel are
 * handed in from outside.
 */
#include "apps/zelfind/controls/pick_list.h"

#include <QKeyEvent>
#include <QToolTip>
#include <QVBoxLayout>
#include <algorithm>
#include <utility>

#include "apps/zelfind/controls/pick_list_view.h"
#include "gui/framework/qt/controls.h"

namespace {

bool StandsForAnAddress(const CSearchResult& entry) {
  return !entry.is_search_level && (entry.flags & KX_RESULT_WARNING) == 0;
}

}  // namespace

CPickList::CPickList(QWidget* parent)
    : QWidget(parent),
      levels_(new CPickListBase(CPickListBase::kLevels)),
      results_(new CPickListBase(CPickListBase::kResults)) {
  auto* frame = new QFrame;
  frame->setFrameShape(QFrame::StyledPanel);
  auto* lists = new QVBoxLayout(frame);
  lists->setContentsMargins({});
  lists->setSpacing(0);
  lists->addWidget(levels_);
  lists->addWidget(results_, 1);
  auto* whole = new QVBoxLayout(this);
  whole->setContentsMargins({});
  whole->addWidget(frame);
  levels_->hide();

  for (CPickListBase* list : {levels_, results_}) {
    list->on_click = [this, other = list == levels_ ? results_ : levels_] {
      other->Select(-1);
      SetHintShown(false);
      SelectionChanged();
    };
  }
  // Counts from the bottom: with three levels, row 0 steps back 3 and row 2 steps back 1.
  levels_->on_activate = [this](int row) {
    const int levels = static_cast<int>(levels_->Entries().size()) - row;
    if (on_step_back) gui::Guarded([&] { on_step_back(levels); });
  };
  // on_activate takes its entry by value, so the copy outlives a refill of the list that the
  // activation may cause.
  results_->on_activate = [this](int row) {
    if (on_activate)
      gui::Guarded([&] { on_activate(results_->Entries()[static_cast<size_t>(row)]); });
  };
}

void CPickList::Update(const CUnivState& state, bool activate_single) {
  levels_->click_lock = results_->click_lock = (state.search_flags & KX_STATE_SEARCHING) != 0;
  std::vector<CSearchResult> levels = state.history;
  if (state.HasFinalAddress() && !levels.empty()) levels.pop_back();

  // A state that brings nothing new leaves selection and scrolling where the operator put them.
  const bool is_same = state.pick_list == results_->Entries() && levels == levels_->Entries() &&
                       state.selected_index == shown_index_ &&
                       state.search_text == shown_search_text_;
  if (!is_same) {
    QToolTip::hideText();
    shown_index_ = state.selected_index;
    shown_search_text_ = state.search_text;
    // The depth has to be read before the levels are moved away.
    const int depth = static_cast<int>(levels.size());
    levels_->Fill(std::move(levels), 0);
    levels_->setVisible(depth > 0);
    results_->Fill(state.pick_list, depth);

    // A refill leaves no row selected. An index that is not in the list falls back to row 0, and
    // an empty list stays without a selection.
    const auto chosen = std::ranges::find(state.pick_list, shown_index_, &CSearchResult::index);
    const auto row = chosen != state.pick_list.end() ? chosen - state.pick_list.begin() : 0;
    if (ResultCount() > 0) results_->Select(static_cast<int>(row));
  }

  if (activate_single && ResultCount() == 1 && !state.HasFinalAddress()) results_->on_activate(0);
  SelectionChanged();
}

void CPickList::SelectionChanged() {
  if (on_selection_changed) gui::Guarded(on_selection_changed);
}

// A selected address wins. Failing that, be it a warning or no row at all, the innermost level
// answers, whichever level row is selected.
int CPickList::GetSelectedIndex() const {
  const CSearchResult* entry = GetSelectedResult();
  if (entry != nullptr && StandsForAnAddress(*entry)) return entry->index;
  const std::vector<CSearchResult>& levels = levels_->Entries();
  return !levels.empty() && StandsForAnAddress(levels.back()) ? kCurrentLevel : kNoSelection;
}

const CSearchResult* CPickList::GetSelectedResult() const {
  const int row = results_->Selected();
  return row >= 0 ? &results_->Entries()[static_cast<size_t>(row)] : nullptr;
}

int CPickList::ResultCount() const { return static_cast<int>(results_->Entries().size()); }

void CPickList::ForwardKey(QKeyEvent* key) {
  if (ResultCount() == 0) return;
  QToolTip::hideText();
  SetHintShown(false);

  // After a click on a level, any of these keys leads back to the results.
  const int before = results_->Selected();
  if (before < 0) {
    levels_->Select(-1);
    results_->Select(0);
  } else {
    // Without its modifiers the key moves the selection plainly, even if Ctrl or Shift is held.
    QKeyEvent plain(QEvent::KeyPress, key->key(), Qt::NoModifier);
    results_->keyPressEvent(&plain);
  }
  // A key at the end of the list moves nothing and is not reported.
  if (results_->Selected() != before) SelectionChanged();
}

void CPickList::ForwardWheel(QWheelEvent* wheel) {
  QToolTip::hideText();
  results_->wheelEvent(wheel);
}

void CPickList::SetHintShown(bool shown) {
  if (std::exchange(results_->hint_shown, shown) != shown) results_->viewport()->update();
}

bool CPickList::HintShown() const { return results_->hint_shown; }

void CPickList::SetEmptyText(const QString& text) {
  results_->empty_text = text;
  if (ResultCount() == 0) results_->viewport()->update();
}
