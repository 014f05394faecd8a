// The window toolkit of the small utilities. A form is a window whose controls stand on a grid of
// character cells, with one callback for all that happens on it. A page is built like this:
//
//   const forms::Level level;  // makes the page modal, and destroys it at the end of the scope
//   FormHandle form = FRMCreateForm(forms::kDialog, 1, 1, 4, 30, "Name", OnEvent);
//   RETURN_IF_ERROR(FRMAddEdit(form, kName, 0, 0, 2, 26, 255));
//   RETURN_IF_ERROR(FRMAddButton(form, forms::kOk, forms::kEnterButton, 2, 18, 10, "&OK"));
//   const int32_t result = FRMRunForm(form, kName);
//
// Texts are Windows-1252. Only the thread that started the library may call here, except for
// FRMPostFromThread. Qt stays inside, and starts with the first window or box.
//
// Failures are reported where they happen: -1001 for a form that is null, kInvalidControl for an id
// that the form lacks. Setters may be called without looking at the status.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "apps/forms/events.h"
#include "apps/forms/styles.h"
#include "kernel/types.h"

namespace forms {

struct Form;

inline constexpr KXStatus kInvalidControl = -1100;
inline constexpr KXStatus kDisabledControl = -1101;
inline constexpr KXStatus kUnknownAction = -1102;
inline constexpr KXStatus kEditIsIdle = -1103;
inline constexpr KXStatus kInvalidLevel = -1104;
inline constexpr KXStatus kCannotDisplayForm = -1105;

// As a width: as wide as the caption.
inline constexpr int kAutoWidth = 0xFFFF;
// As the value of a list.
inline constexpr int32_t kNoItem = -1;

// The text of a list's item, asked for when it is painted. Tabs part its columns.
using ItemFormatter = std::function<std::string(const void* item, uint32_t index)>;
// For a list of texts whose first characters are not to be shown.
ItemFormatter Skipping(size_t characters);

struct Column {
  uint16_t cells;
  uint16_t flags = 0;
};

}  // namespace forms

using FormHandle = forms::Form*;
// A non-zero answer to a posted event ends the run with it; events.h has the rest.
using FormEventProc = std::function<int32_t(FormHandle form, forms::ControlId control,
                                            forms::Event event, intptr_t parameter)>;

// ---- The library

// After the kernel's start. Needs no display.
[[nodiscard]] KXStatus FRMInitialise();
void FRMTerminate();
// The kernel with its command line, then the library; and the other way round.
[[nodiscard]] KXStatus FRMStartApp(const char* name, const char* version, const char* revision,
                                   uint32_t flags, int argc, char** argv, const char* own_options);
void FRMStopApp(KXStatus status);

// ---- Forms

// The place counts from 1 on the screen, the size is in cells. Null when it fails, or when the
// callback refuses kFormCreated. Without a display the process ends with one line and status 1.
FormHandle FRMCreateForm(uint32_t style, int top_row, int left_column, int rows, int columns,
                         std::string_view title, FormEventProc callback);
// A callback may destroy its own form.
KXStatus FRMDestroyForm(FormHandle form);
// While a level lasts, only its own forms and independent ones can be used. Its end destroys its
// forms and gives the focus back.
void FRMBeginLevel();
void FRMEndLevel();

// Shows a form without giving it the focus.
void FRMShowForm(FormHandle form);
void FRMHideForm(FormHandle form);
KXStatus FRMSetTitle(FormHandle form, std::string_view title);
KXStatus FRMGetFormSize(FormHandle form, int* rows, int* columns);
KXStatus FRMSetUserData(FormHandle form, void* value);
void* FRMGetUserData(FormHandle form);
// A lasting text holds against plain ones until the program next waits for the user.
void FRMSetStatusText(FormHandle form, uint16_t kind, std::string_view text);

// ---- Running

// Shows the form with the focus on a control (kFirstControl, kTheForm) and serves the user. Gives
// the answer that ended the run; 0 after Esc, a close or forms::ReleaseFocus; or an error.
[[nodiscard]] int32_t FRMRunForm(FormHandle form, forms::ControlId control = forms::kFirstControl);
// Calls the callback. Without a form: that of each enabled form, until one answers.
int32_t FRMSendEvent(FormHandle form, forms::ControlId control, forms::Event event,
                     intptr_t parameter = 0);
// Into the queue of the innermost run.
KXStatus FRMPostEvent(FormHandle form, forms::ControlId control, forms::Event event,
                      intptr_t parameter = 0);
// There is one such event a process; a new one replaces it.
void FRMPostDelayed(FormHandle form, forms::ControlId control, forms::Event event,
                    intptr_t parameter, int milliseconds);
// Posts kRaised, from any thread. It is dropped when the form has gone meanwhile.
void FRMPostFromThread(FormHandle form, forms::ControlId control, intptr_t parameter = 0);
// Without a form the focus is released, and the run ends when the callback returns.
KXStatus FRMSetFocus(FormHandle form, forms::ControlId control);
// Drops the keys that were typed ahead.
void FRMDiscardKeys();
// kNoControl removes the binding. An id without a control is posted as kPressed.
KXStatus FRMFormBindKey(FormHandle form, ReplayKeyCode key, forms::ControlId control);
void FRMBindCaptionKey(FormHandle form, forms::ControlId control, std::string_view caption);
// Acts as the key would on the current form; with `post` its control gets kPressed at once.
KXStatus FRMDispatchKey(ReplayKeyCode key, bool post = false);

// ---- Controls. Rows and columns count from 0; Tab follows the order of adding.

[[nodiscard]] KXStatus FRMAddButton(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                    int column, int width, std::string_view caption);
[[nodiscard]] KXStatus FRMAddCheckBox(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                      int column, std::string_view caption);
[[nodiscard]] KXStatus FRMAddRadio(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                   int column, std::string_view caption);
// The form's cells widen until the text fits, unless it has kEllipsis.
[[nodiscard]] KXStatus FRMAddText(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                  int column, int width, std::string_view text);
[[nodiscard]] KXStatus FRMAddGroup(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                   int column, int rows, int columns, std::string_view caption);
// An image of that name in the folder of the setting BitMapDll, else one of forms::DefinePicture.
[[nodiscard]] KXStatus FRMAddBitmap(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                    int column, int rows, int columns, std::string_view name);
// One of the suite's icons, such as "info-circle". It is no control.
[[nodiscard]] KXStatus FRMAddIcon(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                  int column, std::string_view name);
[[nodiscard]] KXStatus FRMAddEdit(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                  int column, int width, int maximum_length);
// The list stays the program's and is read at every paint, until kFormDestroyed or FRMSetList.
// Without a formatter it is a list of texts.
[[nodiscard]] KXStatus FRMAddListBox(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                     int column, int rows, int width, KXList* list,
                                     forms::ItemFormatter formatter = {});
[[nodiscard]] KXStatus FRMAddComboBox(FormHandle form, forms::ControlId id, uint32_t style, int row,
                                      int column, int dropped_rows, int width, KXList* list,
                                      forms::ItemFormatter formatter = {});

// Check boxes, radio buttons, lists and combo boxes have a number as value, all others a text. A
// value set by the program sends no kChanged.
KXStatus FRMSetValue(FormHandle form, forms::ControlId id, std::string_view text);
KXStatus FRMSetValue(FormHandle form, forms::ControlId id, int32_t number);
KXStatus FRMGetValue(FormHandle form, forms::ControlId id, std::string* text);
KXStatus FRMGetValue(FormHandle form, forms::ControlId id, int32_t* number);
// The getters give 0 on any error.
KXStatus FRMSetNumber(FormHandle form, forms::ControlId id, int32_t number);
int32_t FRMGetNumber(FormHandle form, forms::ControlId id);
KXStatus FRMSetSelection(FormHandle form, forms::ControlId id, int32_t index);
int32_t FRMGetSelection(FormHandle form, forms::ControlId id);
// A text as a number. A step is 1 for Up and Down and 10 for the page keys.
KXStatus FRMSetLong(FormHandle form, forms::ControlId id, int32_t number);
int32_t FRMGetLong(FormHandle form, forms::ControlId id);
int32_t FRMStepLong(FormHandle form, forms::ControlId id, int32_t minimum, int32_t maximum,
                    ReplayKeyCode key);

KXStatus FRMGetControlStyle(FormHandle form, forms::ControlId id, uint32_t* style);
void FRMEnableRange(FormHandle form, forms::ControlId first, forms::ControlId last, bool enabled);
// Only for the field that has the focus.
KXStatus FRMGetEditSelection(FormHandle form, forms::ControlId id, uint16_t* start, uint16_t* end);
KXStatus FRMSetEditSelection(FormHandle form, forms::ControlId id, uint16_t start, uint16_t end);

// After every change of the list too. An index beyond the end selects the last item.
KXStatus FRMSetList(FormHandle form, forms::ControlId id, KXList* list, int32_t selected);
// Moves the selection as the key would.
KXStatus FRMListKey(FormHandle form, forms::ControlId id, ReplayKeyCode key);
// The rows of the form that a list needs to show so many items.
int FRMListRows(int items, uint32_t style);
KXStatus FRMSetListColumns(FormHandle form, forms::ControlId id,
                           std::span<const forms::Column> columns);
// It stands in the row above the list.
KXStatus FRMSetListTitle(FormHandle form, forms::ControlId id, std::string_view title);

// ---- Dialogs

// kOk, kCancel, kYes, kNo or kRetry; 0 when the forms' own box is left with Esc. Without a display
// the text goes to standard error, and a question is answered with No or Cancel.
int32_t FRMMessageBox(std::string_view text, std::string_view title, uint32_t flags);
// The filter has lines like "Settings (*.ini;*.cfg)". With kOk the result is the full name of the
// file; otherwise it is the initial name, which may be the same string.
int32_t FRMFileDialog(std::string_view title, std::string_view default_extension,
                      std::string_view filter, uint32_t flags, std::string initial_name,
                      std::string* result);
// Opens the page that the program's help map, NAME.hcm, gives for the control.
void FRMHelp(std::string_view form_name, std::string_view control_name);
// Until the program next waits for the user.
void FRMShowWaitCursor();

// ---- Texts and cells

int FRMTextWidth(std::string_view text);
// Alt with the letter or digit after the first "&"; 0 when there is none.
ReplayKeyCode FRMAcceleratorKey(std::string_view caption);
std::string FRMEscapeAmpersands(std::string_view text);
// Moves words from the source to the line while it stays within `width` cells, fewer than `limit`
// characters of them. True when text remains in the source.
bool FRMWrapText(std::string& line, size_t limit, std::string& source, int width);
// Exactly `width` characters, by the alignment and kEllipsis of the style.
std::string FRMAlignText(uint32_t style, size_t width, std::string_view text);

namespace forms {

class Level {
 public:
  Level() { FRMBeginLevel(); }
  ~Level() { FRMEndLevel(); }
  Level(const Level&) = delete;
  Level& operator=(const Level&) = delete;
};

// Starts Qt unless it runs. Without a display the process ends with one line and status 1, so a
// program that cannot do without one calls this before it begins with a box or a file.
void NeedScreen();

inline void ReleaseFocus() { FRMSetFocus(nullptr, kTheForm); }
inline void Enable(FormHandle form, ControlId id, bool enabled) {
  FRMEnableRange(form, id, id, enabled);
}
bool IsEnabled(FormHandle form, ControlId id);
// Empty on any error.
std::string TextOf(FormHandle form, ControlId id);

// What a list box says in its middle while it has no items.
KXStatus SetEmptyText(FormHandle form, ControlId id, std::string_view text);
// Gives FRMAddBitmap a picture of that name: one of the suite's icons, large on a tinted panel.
void DefinePicture(std::string_view name, std::string_view icon);

}  // namespace forms
