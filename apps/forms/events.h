// What a form's callback is told, and the ids and keys that come with it. Programs include forms.h.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/desktop/keys.h"

struct KXList;

namespace forms {

// The program chooses the ids of its controls, from 1 to 4095.
using ControlId = uint16_t;
inline constexpr ControlId kTheForm = 0;
inline constexpr ControlId kNoControl = 0xFFFF;
// For the focus: the control that had it, else the first that takes it.
inline constexpr ControlId kFirstControl = 0xFFFF;

// The buttons of the dialogs, and their results.
inline constexpr ControlId kOk = 1024, kCancel = 1025, kYes = 1026, kNo = 1027, kRetry = 1028;

// A sent event is a call, and its answer is ignored unless noted. A posted one waits in the queue
// of the run, and a non-zero answer to it ends that run. Where a type is noted, the parameter is
// the address of one: see Argument. Free codes such as kOwnEvent are the program's.
enum Event : uint16_t {
  kFormCreated = 4096,  // sent before it has controls; non-zero refuses the form
  kFormDestroyed = 4097,
  kFormActivated = 4098,
  kFormDeactivated = 4099,
  kMinimised = 4100,
  kRestored = 4101,  // std::string: the pop-up request
  kFocusGained = 4102,
  kFocusLost = 4103,
  kChanged = 4104,           // by the user
  kPressed = 4105,           // posted: a button, a bound key, a click or Space in a list
  kItemActivated = 4106,     // posted: Enter or a double click in a list with kActivates
  kCtrlEnter = 4107,         // int32_t: the caret's place in the field
  kBackspaceAtStart = 4108,  // the same
  kDeleteAtEnd = 4109,       // the same
  kStepKey = 4110,           // ReplayKeyCode: Up, Down, PgUp or PgDn in a field
  kInsertInList = 4111,      // posted
  kDeleteInList = 4112,      // posted
  kHelpKey = 4113,           // posted
  kCharacterTyped = 4114,    // char; non-zero keeps it out of the field
  kRunResult = 4115,         // int32_t, which the callback may change
  kRunStarted = 4116,        // posted
  kOwnEvent = 4117,
  kHighlightQuery = 4118,  // Highlight; above 0 asks again for the same item
  kCaretMoved = 4119,      // Caret
  kHover = 4120,           // uint32_t: the style of the control under the mouse, whose id may be 0
  kListShown = 4121,       // painted, or its selection has moved
  kRaised = 4122,          // posted by FRMPostFromThread
};

template <typename T>
T& Argument(intptr_t parameter) {
  return *reinterpret_cast<T*>(parameter);
}

// Colours that a control, or a stretch of a list's item, can be given.
enum class Scheme : uint16_t { kNone = 0, kRed = 1, kGreen = 2, kAlarm = 3 };

// The callback sets start, end and colour to mark the characters from start to before end.
struct Highlight {
  KXList* list;
  int32_t index;
  std::string_view text;
  uint16_t start = 0, end = 0;
  bool selected = false;
  uint16_t query_count = 0;
  Scheme colour = Scheme::kNone;  // none: as selected text
};

// The callback may change key, column and repaint.
struct Caret {
  static constexpr ReplayKeyCode kMousePress = 0xFF0000, kMouseDrag = 0x2FF0000;
  enum Repaint : uint16_t { kNothing = 0, kItem = 1, kList = 2 };

  KXList* list;
  int32_t index;
  ReplayKeyCode key;  // 0 after a change without one
  uint16_t column;
  uint16_t repaint = kNothing;
};

// Letters and digits are their capitals; desktop::kAlt, kShift and kCtrl are added to them.
namespace key {
inline constexpr ReplayKeyCode kBackspace = 8, kTab = 9, kEnter = 13, kEscape = 27, kSpace = 32,
                               kPageUp = 33, kPageDown = 34, kEnd = 35, kHome = 36, kLeft = 37,
                               kUp = 38, kRight = 39, kDown = 40, kInsert = 45, kDelete = 46,
                               kF1 = 0x70, kPlus = 0xBB, kComma = 0xBC, kPeriod = 0xBE;
}

}  // namespace forms
