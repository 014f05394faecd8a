// The pick list: the levels stepped into, and below them the entries that the search offers. It
// never takes the focus; the window hands it the keys that are its own.
#pragma once

#include <QWidget>
#include <functional>

#include "apps/zelfind/engine/univ_state.h"

class CPickListBase;

class CPickList : public QWidget {
 public:
  explicit CPickList(QWidget* parent = nullptr);

  // With `activate_single`, a list of one entry is activated from within this call.
  void Update(const CUnivState& state, bool activate_single);
  // An index into the pick list, kCurrentLevel or kNoSelection.
  int GetSelectedIndex() const;
  // Valid until the next update; none without a selection.
  const CSearchResult* GetSelectedResult() const;
  int ResultCount() const;
  void ForwardKey(QKeyEvent* key);
  void ForwardWheel(QWheelEvent* wheel);
  // While a hint stands in the status bar, a lone prompt is not drawn as selected. A key or a click
  // in the list ends that.
  void SetHintShown(bool shown);
  bool HintShown() const;
  // What the list says in its middle while it has no entries.
  void SetEmptyText(const QString& text);

  std::function<void(CSearchResult entry)> on_activate;
  std::function<void(int levels)> on_step_back;
  // After every update too.
  std::function<void()> on_selection_changed;

 private:
  void SelectionChanged();

  CPickListBase *levels_, *results_;
  std::string shown_search_text_;
  int shown_index_ = -1;  // the state's selection at the last update
};
