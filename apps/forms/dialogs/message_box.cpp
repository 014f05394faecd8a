/*
 * Asks the user something and returns the id of the button that was pressed. FRMMessageBox turns
 * its flags into a Box, which is then written to stderr where there is no display, handed to the
 * desktop's dialog, or laid out here as a form measured in cells. SystemDialog surrounds a desktop
 * dialog: it drops pending input and deactivates the forms before, and wakes the library after.
 * Kernel messages take the same path, but are queued for the thread of the forms when another
 * thread sends them.
 */
#include "apps/forms/dialogs/message_box.h"

#include <QCoreApplication>
#include <algorithm>
#include <cstdio>

#include "apps/forms/dialogs/wording.h"
#include "apps/forms/focus.h"
#include "apps/forms/form_window.h"
#include "apps/forms/input.h"
#include "apps/forms/keys.h"
#include "apps/forms/library.h"
#include "apps/forms/run_loop.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace forms {
namespace {

// Each group of bits holds one choice, so it is masked and compared as a whole, never tested bit
// by bit.
constexpr uint32_t kButtonSetBits = 0xF, kDefaultButtonBits = 0xF0, kIconBits = 0xF00;
constexpr int kWidestLine = 66, kBoxButtonWidth = 10, kIconColumns = 6;  // in cells
constexpr int kNarrowestBox = 32;

// Its address marks a form as a message box.
char box_mark = 0;

struct BoxButton {
  ControlId id;
  Word caption;
  gui::Answer answer;
};
constexpr BoxButton kOkButton = {kOk, Word::kOkCaption, gui::Answer::kOk},
                    kCancelButton = {kCancel, Word::kCancelCaption, gui::Answer::kCancel},
                    kYesButton = {kYes, Word::kYesCaption, gui::Answer::kYes},
                    kNoButton = {kNo, Word::kNoCaption, gui::Answer::kNo},
                    kRetryButton = {kRetry, Word::kRetryCaption, gui::Answer::kRetry};

struct BoxIcon {
  uint32_t flag;
  const char* name;
  gui::Tone tone;
};
constexpr BoxIcon kBoxIcons[] = {{kStopIcon, "x-octagon", gui::Tone::kError},
                                 {kQuestionIcon, "question-circle", gui::Tone::kInformation},
                                 {kWarningIcon, "exclamation-triangle", gui::Tone::kWarning},
                                 {kInformationIcon, "info-circle", gui::Tone::kInformation}};

struct Box {
  std::string_view text;
  std::string title;
  std::vector<BoxButton> buttons;
  size_t preferred = 0;
  BoxIcon icon = {0, "", gui::Tone::kInformation};
};

std::vector<BoxButton> ButtonsOf(uint32_t flags) {
  switch (flags & kButtonSetBits) {
    case kOkCancelBox:
      return {kOkButton, kCancelButton};
    case kRetryCancelBox:
      return {kRetryButton, kCancelButton};
    case kYesNoBox:
      return {kYesButton, kNoButton};
    case kYesNoCancelBox:
      return {kYesButton, kNoButton, kCancelButton};
    // An unknown set still gets a button. WriteToConsole and ShowOwnBox rely on there being at
    // least one.
    default:
      return {kOkButton};
  }
}

Box Describe(std::string_view text, std::string_view title, uint32_t flags) {
  Box box{text, title.empty() ? KXGetProgramInfo().name : std::string(title), ButtonsOf(flags)};
  if ((flags & kDefaultButtonBits) == kSecondIsDefault) box.preferred = 1;
  if ((flags & kDefaultButtonBits) == kThirdIsDefault) box.preferred = 2;
  // A default that the box does not have falls back to the first button: kThirdIsDefault on a box
  // with OK alone asks for index 2 of 1 and gets 0.
  if (box.preferred >= box.buttons.size()) box.preferred = 0;
  for (const BoxIcon& icon : kBoxIcons) {
    if (icon.flag == (flags & kIconBits)) box.icon = icon;
  }
  return box;
}

// Where nobody can answer a question, its text is followed by the answer that changes nothing.
int32_t WriteToConsole(const Box& box) {
  // Yes-no boxes answer No even when they have Cancel; the others answer with their last button,
  // which is Cancel, or OK where it stands alone.
  const BoxButton& answer = box.buttons.front().id == kYes ? kNoButton : box.buttons.back();
  std::string said = box.buttons.size() > 1 ? " " + Wording(answer.caption) : "";
  // Captions mark their shortcut key with an ampersand, so "&No" is written as "No".
  std::erase(said, '&');
  std::fprintf(stderr, "%s\n", kernel::MessageToUtf8(std::string(box.text) + said).c_str());
  return answer.id;
}

int32_t ShowSystemBox(const Box& box) {
  gui::Question question{
      gui::ToQt(box.text), box.icon.tone, {}, box.preferred, gui::ToQt(box.title)};
  question.icon = box.icon.name;
  for (const BoxButton& button : box.buttons) question.answers.push_back(button.answer);

  // Has to be there before the question is asked and until it is answered, as its constructor and
  // destructor do the work around the dialog.
  const SystemDialog dialog;
  const auto pressed =
      std::ranges::find(box.buttons, gui::Ask(dialog.Parent(), question), &BoxButton::answer);
  return pressed != box.buttons.end() ? pressed->id : 0;
}

// A line that is too long goes on in the next: it is often a file's name, whose end matters most.
std::vector<std::string> LinesOf(std::string_view text) {
  std::string rest(text);
  std::erase(rest, '\r');
  // Line ends at the close would become empty lines. If the text has nothing else, the search
  // gives npos, which becomes 0 with the 1 added, and all of it is erased.
  rest.erase(rest.find_last_not_of('\n') + 1);

  std::vector<std::string> lines;
  // Runs once at least, so that an empty text still gives one line.
  for (bool more = true; more;)
    more = FRMWrapText(lines.emplace_back(), SIZE_MAX, rest, kWidestLine);
  return lines;
}

// Three lines stand in two rows.
KXStatus AddLines(FormHandle form, const std::vector<std::string>& lines, int column) {
  constexpr uint32_t kSteps[] = {0, kHalfUp, kHalfDown};
  // A single line stands level with the middle of the icon.
  const bool is_alone = lines.size() == 1 && column != 0;
  for (int i = 0; i < std::ssize(lines); ++i) {
    RETURN_IF_ERROR(FRMAddText(form, static_cast<ControlId>(i + 1),
                               is_alone ? kHalfDown : kSteps[i % 3],
                               i / 3 * 2 + (i % 3 != 0 ? 1 : 0), column, kAutoWidth, lines[i]));
  }
  return 0;
}

int ButtonWidth(const Box& box) {
  int width = kBoxButtonWidth;
  for (const BoxButton& button : box.buttons) {
    width = std::max(width, FRMTextWidth(Wording(button.caption)) + 2);
  }
  return width;
}

int32_t ShowOwnBox(const Box& box) {
  const std::vector<std::string> lines = LinesOf(box.text);
  const int text_column = box.icon.flag != 0 ? kIconColumns : 0;
  const int button_width = ButtonWidth(box);
  // One cell stands between two buttons: three buttons of 10 cells take 3 * 11 - 1 = 32.
  const int buttons_width = static_cast<int>(box.buttons.size()) * (button_width + 1) - 1;
  int width =
      std::max({kNarrowestBox, buttons_width, std::min(FRMTextWidth(box.title) + 2, kWidestLine)});
  for (const std::string& line : lines)
    width = std::max(width, text_column + FRMTextWidth(line) + 1);
  // Three lines fill rows 0 and 1 and put the buttons in row 3. A single line puts them in row 2,
  // the least there is.
  const int button_row = std::max(static_cast<int>(lines.size()) * 2 / 3 + 1, 2);

  const ShownMeanwhile even_if_minimised;
  const Level level;
  FormHandle form = FRMCreateForm(kDialog | kCentred | kMargins, 0, 0, button_row + 1, width,
                                  box.title, EndWithButton);
  if (form == nullptr) return kCannotDisplayForm;
  form->user_data = &box_mark;

  if (box.icon.flag != 0) RETURN_IF_ERROR(FRMAddIcon(form, kNoControl, 0, 0, 0, box.icon.name));
  RETURN_IF_ERROR(AddLines(form, lines, text_column));
  // The row of buttons ends at the right edge: in a width of 40, three buttons of 10 cells begin
  // at column 8.
  int column = width - buttons_width;
  for (const BoxButton& button : box.buttons) {
    RETURN_IF_ERROR(FRMAddButton(form, button.id, 0, button_row, column, button_width,
                                 Wording(button.caption)));
    column += button_width + 1;
  }
  return FRMRunForm(form, box.buttons[box.preferred].id);
}

bool IsOwnThread() { return std::this_thread::get_id() == TheLibrary().thread; }

KXStatus AddPromptControls(FormHandle form, ControlId field, const char* prompt, size_t size) {
  constexpr ControlId kPrompt = 1;
  RETURN_IF_ERROR(FRMAddText(form, kPrompt, 0, 0, 1, 64, kernel::OrEmpty(prompt)));
  // Leaves room for the closing zero, so a buffer of 6 takes 5 characters. The size must not be 0
  // here, or the subtraction would wrap; PromptForInput returns before that.
  const int longest = static_cast<int>(std::min<size_t>(size - 1, INT16_MAX));
  RETURN_IF_ERROR(FRMAddEdit(form, field, 0, 1, 1, 64, longest));
  RETURN_IF_ERROR(
      FRMAddButton(form, kOk, kEnterButton | kHalfDown, 2, 42, 11, Wording(Word::kOkCaption)));
  return FRMAddButton(form, kCancel, kHalfDown, 2, 54, 11, Wording(Word::kCancelCaption));
}

}  // namespace

// The old value is kept because these dialogs may nest: an inner one puts back true, and only the
// outermost clears the flag.
SystemDialog::SystemDialog() : was_up_(std::exchange(TheLibrary().in_system_dialog, true)) {
  NeedScreen();
  CancelHeldKey();
  DropInput();
  Deactivate();
}

SystemDialog::~SystemDialog() {
  TheLibrary().in_system_dialog = was_up_;
  Wake();
}

// Null when no form has been active, and the dialog then has no parent.
QWidget* SystemDialog::Parent() const {
  const Form* form = TheFocus().last_active;
  return form != nullptr ? form->window.get() : nullptr;
}

int32_t EndWithButton(FormHandle, ControlId control, Event event, intptr_t) {
  return event == kPressed ? control : 0;
}

bool IsMessageBox(const Form& form) { return form.user_data == &box_mark; }

void ShowKernelMessage(const char* text) {
  // The text is copied, since a queued call runs after this function has returned and the caller's
  // text may be gone.
  const auto show = [message = std::string(kernel::OrEmpty(text))] {
    FRMMessageBox(message, "Message", kOkBox);
  };
  if (IsOwnThread()) return show();

  // A worker must not wait for a box: the thread of the forms may be waiting for the worker.
  if (!QMetaObject::invokeMethod(QCoreApplication::instance(), show, Qt::QueuedConnection)) {
    WriteToConsole(Describe(kernel::OrEmpty(text), {}, kOkBox));
  }
}

int PromptForInput(const char* title, const char* prompt, const char* initial, char* buffer,
                   size_t size) {
  constexpr ControlId kField = 2;
  // These cases return 0 just as a cancelled prompt does, and leave the buffer as it was.
  if (size == 0 || !IsOwnThread() || !HasDisplay()) return 0;

  const Cells& place = TheLibrary().settings.input_form;
  const ShownMeanwhile even_if_minimised;
  const Level level;
  FormHandle form =
      FRMCreateForm(kDialog, place.row, place.column, 3, 66, kernel::OrEmpty(title), EndWithButton);
  if (AddPromptControls(form, kField, prompt, size) != 0) return 0;
  FRMSetValue(form, kField, kernel::OrEmpty(initial));

  if (FRMRunForm(form) != kOk) return 0;
  kernel::CopyText(buffer, TextOf(form, kField), size);
  return 1;
}

}  // namespace forms

int32_t FRMMessageBox(std::string_view text, std::string_view title, uint32_t flags) {
  const forms::Box box = forms::Describe(text, title, flags);
  if (!forms::HasDisplay()) return WriteToConsole(box);
  return forms::TheLibrary().settings.common_dialogs ? ShowSystemBox(box) : ShowOwnBox(box);
}
