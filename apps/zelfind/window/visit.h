// One visit of the operator: from the hot key, or whatever else brings the window up, until the
// next time that it comes up. Each visit has a new object, so nothing that was asked for, typed or
// pressed for one customer acts on the next. The window itself says what outlives a visit.
#pragma once

#include <string>

#include "gui/framework/qt/popup_window.h"

namespace zelfind {

struct Visit {
  // The reason for the visit. It is an ordinary one again as soon as the window is put away.
  gui::PopupReason reason = gui::PopupReason::kOrdinary;

  // Of what the engine has still to say whether it is a layout that can be used: a name that the
  // hot key or zelshow gave, or else the title of the window in which the hot key was pressed.
  enum class AskedLayout { kNone, kTitle, kName } asked_layout = AskedLayout::kNone;
  bool asked_data = false;  // likewise
  // It cannot. The operator is told, and then the window goes.
  bool is_refused = false;

  // The text to begin with, until it has been searched for or put before the operator: that of the
  // other program, or else what the operator has left in the field.
  std::string requested_text = {};
  bool is_request_from_outside = false;
  bool searches_at_once = false;  // also without a layout that says so

  // What an earlier visit has found stays on show until the first letter, which begins a new
  // search. Once the operator works on it, it is this visit's, and letters add to it.
  bool shows_earlier_search = false;
  // Such an address, perhaps of another customer, is never pasted unseen.
  bool shows_earlier_address = false;

  bool typed = false;              // since the last request to the engine
  bool enter_is_pending = false;   // it came before the text had been searched for
  bool takes_only_result = false;  // the entry of a list that has one is chosen at once
  bool undelivered = false;        // the address found no window to be typed into
};

}  // namespace zelfind
