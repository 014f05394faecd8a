/*
 * Plays the user of a program of forms inside a test: it finds controls by id or caption, sends
 * them keys and clicks, and reads back what they show. FormUser's methods are called on the
 * script's thread and wrap their work in jobs that Turns runs on the program's thread: Act for
 * input, Look (through Session::See) for queries. A job that cannot be done throws Problem, which
 * Turns catches there, so the helpers that throw belong inside a job. Session starts Qt offscreen
 * and answers the toolkit's questions. Its `turns` is set only during Run, so the calls that hand
 * over jobs belong in Run's script.
 */
#include "apps/forms/testing/form_user.h"

#include <QtTest/qtestmouse.h>
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMessageBox>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTableView>
#include <algorithm>

#include "apps/forms/controls/item_list.h"
#include "apps/forms/dialogs/message_box.h"
#include "apps/forms/focus.h"
#include "apps/forms/form_window.h"
#include "apps/forms/library.h"
#include "apps/forms/run_loop.h"
#include "apps/forms/status_line.h"
#include "apps/forms/testing/turns.h"
#include "gui/framework/base/testing/test_user.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/testing/looks.h"
#include "gui/framework/qt/text.h"
#include "kernel/testing/eventually.h"

namespace {

using Problem = Turns::Problem;

// Qt's own offscreen screen is smaller than any that people work at.
constexpr char kScreen[] =
    R"({"screens": [{"name": "", "x": 0, "y": 0, "width": 1600, "height": 1000, "logicalDpi": 96,
                     "logicalBaseDpi": 96, "dpr": 1}]})";
constexpr int kLargePoints = 14;

std::string Plain(const std::string& caption) {
  return gui::FromQt(gui::WithoutMnemonic(gui::ToQt(caption)));
}

// Gives null unless the active modal widget is a QMessageBox. The forms' own message boxes are
// forms, told apart by IsMessageBox, and are not found here.
QMessageBox* DesktopBox() { return qobject_cast<QMessageBox*>(QApplication::activeModalWidget()); }

// Throws while a desktop box or a file dialog is in the way, so callers that can deal with a box,
// such as SendKey, Answer and Title, test for it before they come here.
forms::Form& FormInUse() {
  if (const QMessageBox* box = DesktopBox())
    throw Problem{"A box waits: " + box->text().toStdString()};
  if (forms::TheLibrary().in_system_dialog) throw Problem{"A file dialog waits"};
  return *forms::TheFocus().current;
}

std::string TitleOf(const QWidget& window) { return gui::FromQt(window.windowTitle()); }

std::string ShownText(const forms::Control& control) {
  if (const auto* list = dynamic_cast<const forms::ItemList*>(&control)) {
    return list->items.TextAt(*list->Number());
  }
  if (const auto* button = qobject_cast<const QAbstractButton*>(&control.widget)) {
    return Plain(gui::FromQt(button->text()));
  }
  if (const auto* label = qobject_cast<const QLabel*>(&control.widget))
    return gui::FromQt(label->text());
  // Only a group's caption loses its mnemonic here. In a field an "&" is part of the content and
  // has to stay.
  return control.kind == forms::Control::kGroup ? Plain(*control.Text()) : *control.Text();
}

// "Delete" also finds "Delete...", and "Country" finds what follows the label "Country:".
bool IsCalled(const forms::Control& control, const std::string& caption) {
  using enum forms::Control::Kind;
  if (control.kind > kButton && control.kind != kText && control.kind != kGroup) return false;
  const std::string shown = ShownText(control);
  // Blanks and "<" go from the front; blanks, ".", ":" and ">" go from the end. "< Back" has first
  // = 2 and gives "Back"; "Next >" has last = 3 and gives "Next".
  const size_t first = shown.find_first_not_of("< "), last = shown.find_last_not_of(".:> ");
  // A text of blanks alone leaves both positions at npos, so first <= last would hold. The test
  // for npos then keeps substr from throwing.
  return shown == caption || (first <= last && first != std::string::npos &&
                              shown.substr(first, last - first + 1) == caption);
}

forms::Control& Locate(const FormUser::Control& wanted) {
  const forms::Form& form = FormInUse();
  if (forms::Control* control = form.Find(wanted.id)) return *control;

  bool follows_label = false;
  for (const auto& control : form.controls) {
    // The flag stays set once a caption has matched, so the result is the first input from the
    // match onwards, in the order of form.controls: a button is found itself, a label passes the
    // search on to the field behind it. An earlier match wins over a later one. With a bare id the
    // caption is empty and the flag stays false, so an unknown id ends in the Problem below.
    follows_label |= !wanted.caption.empty() && IsCalled(*control, wanted.caption);
    if (follows_label && control->IsInput()) return *control;
  }
  const std::string name = wanted.caption.empty() ? std::to_string(wanted.id) : wanted.caption;
  throw Problem{"\"" + TitleOf(*form.window) + "\" has no control " + name};
}

// For calls that act on a control: it must be enabled and of the wanted kind. Kind may be a Qt
// class such as QLineEdit, as the dynamic_cast also goes sideways from forms::Control to a widget
// class that the same object derives from.
template <typename Kind = forms::Control>
Kind& Usable(const FormUser::Control& wanted) {
  forms::Control& control = Locate(wanted);
  auto* of_kind = dynamic_cast<Kind*>(&control);
  if (of_kind == nullptr || !control.widget.isEnabled()) {
    throw Problem{"Control " + std::to_string(control.id) + " " + wanted.caption +
                  (of_kind != nullptr ? " is disabled" : " is of another kind")};
  }
  return *of_kind;
}

std::vector<std::string> ItemsOf(const FormUser::Control& wanted) {
  // Locate, not Usable, so that the items of a disabled list can be read too.
  const auto* list = dynamic_cast<forms::ItemList*>(&Locate(wanted));
  if (list == nullptr) throw Problem{"That is no list"};
  std::vector<std::string> texts;
  for (int item = 0; item < list->items.Count(); ++item) texts.push_back(list->items.TextAt(item));
  return texts;
}

std::string ProseOf(const forms::Form& form, const char* joint) {
  std::string prose;
  for (const auto& control : form.controls) {
    if (control->kind == forms::Control::kText)
      prose += (prose.empty() ? "" : joint) + ShownText(*control);
  }
  return prose;
}

// The receiver is looked up for each event, as the key before may have moved the focus or opened a
// window. The desktop's box has to be tried before FormInUse, which throws when one waits. Without
// a focus widget the window itself gets the key.
void SendKey(QEvent::Type type, QKeyCombination key, const QString& text) {
  QWidget* window = QApplication::activePopupWidget();
  if (window == nullptr) window = DesktopBox();
  if (window == nullptr) window = FormInUse().window.get();
  QKeyEvent event(type, key.key(), key.keyboardModifiers(), text);
  QCoreApplication::sendEvent(window->focusWidget() != nullptr ? window->focusWidget() : window,
                              &event);
}

void SendNamedKey(QEvent::Type type, const std::string& name) {
  const QKeySequence keys(QString::fromStdString(name));
  if (keys.isEmpty() || keys[0].key() == Qt::Key_unknown) throw Problem{"No such key: " + name};
  // Only the first combination of a sequence is sent. A space carries its text because a field
  // inserts the text of the event, not its key.
  SendKey(type, keys[0], keys[0].key() == Qt::Key_Space ? " " : "");
}

// Presses the item as the mouse would; the second time as a double click.
void PressItem(forms::ItemList& list, int index, bool twice) {
  if (index < 0 || index >= list.items.Count()) throw Problem{"The list has no such item"};
  // The index is set directly instead of through the popup, so the focus that a click would bring
  // is set first. `twice` makes no difference here, and setting the index that is already current
  // gives no change signal.
  if (auto* combo = qobject_cast<QComboBox*>(&list.widget)) {
    FRMSetFocus(&list.form, list.id);
    return combo->setCurrentIndex(index);
  }
  auto& view = static_cast<QTableView&>(list.widget);
  // A row out of view lies outside the viewport, where a click would miss it, so the list is
  // scrolled before the point is worked out.
  view.scrollTo(list.items.index(index));
  const QPoint point(2, view.visualRect(list.items.index(index)).center().y());
  twice ? QTest::mouseDClick(view.viewport(), Qt::LeftButton, {}, point)
        : QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, point);
}

FormUser::Box PressInDesktopBox(QMessageBox& box, forms::ControlId wanted) {
  // In the order of the ids.
  constexpr const char* kCaptions[] = {"OK", "Cancel", "Yes", "No", "Retry"};
  // Read before the click, which ends the box.
  const FormUser::Box seen{TitleOf(box), gui::FromQt(box.text())};
  for (QAbstractButton* button : box.buttons()) {
    // The id becomes an index by its distance from kOk, so `wanted` must be one of the five ids
    // that start there. A button "&Yes" is compared as "Yes".
    if (gui::WithoutMnemonic(button->text()) != kCaptions[wanted - forms::kOk]) continue;
    button->click();
    return seen;
  }
  throw Problem{"The box has no such button: " + seen.text};
}

void ExpectTidy(const forms::Form& form, const std::string& name) {
  // At the end of a form the buttons that stay in view are where they belong.
  QScrollBar* const bar = form.window->findChild<QScrollArea*>()->verticalScrollBar();
  const int shown = bar->value();
  bar->setValue(bar->maximum());
  for (const auto& control : form.controls) {
    const QRect place = control->widget.geometry();
    EXPECT_GE(place.width(), control->NeededWidth())
        << name << ": control " << control->id << " is cut";

    for (const auto& other : form.controls) {
      if (other == control || other->FillsForm() || control->kind >= forms::Control::kGroup)
        continue;
      const QRect theirs = other->widget.geometry();
      // Groups are skipped as `control` but not as `other`, so a control may lie wholly inside a
      // frame but not across its edge. Neighbours that just touch do not intersect: one at x = 0
      // with width 10 ends at pixel 9, beside one that starts at 10.
      const bool is_framed = other->kind == forms::Control::kGroup && theirs.contains(place);
      EXPECT_TRUE(is_framed || !theirs.intersects(place))
          << name << ": controls " << control->id << " and " << other->id << " overlap";
    }
  }
  // Puts the user's scroll position back, so that a screenshot taken next shows the part that was
  // in view.
  bar->setValue(shown);
}

}  // namespace

// The desktop's boxes are the real ones. Its file dialog would start threads and read the disk.
class FormUser::Session : public gui::Respondent {
 public:
  explicit Session(Look look) {
    const std::string platform =
        "offscreen:configfile=" +
        user_.folder.Write("screen.json", look == Look::kSmallScreen ? kSmallScreen : kScreen);
    // Both variables have to be set before StartQt, since Qt reads them as it starts. The platform
    // replaces a value from outside, while the logging rule, with 0 as its last argument, gives
    // way to one.
    setenv("QT_QPA_PLATFORM", platform.c_str(), 1);
    setenv("QT_LOGGING_RULES", "default.warning=false", 0);
    qt_ = gui::StartQt("test");
    if (look == Look::kDark) QApplication::setPalette(DarkPalette());
    if (look == Look::kLargeFont)
      QApplication::setFont(QFont(QApplication::font().family(), kLargePoints));
    gui::SetRespondent(this);
  }
  ~Session() override { gui::SetRespondent(nullptr); }

  int32_t Run(const std::function<int32_t()>& program, const std::function<void()>& script) {
    // Lives for this run alone. Its Run joins the script's thread before returning, so the script
    // is over when the rollback resets `turns`.
    Turns these([this] { return IsWaiting(); }, [this] { Cancel(); });
    const QScopedValueRollback taking(turns, &these);
    return these.Run(program, script);
  }

  // Carries a result from the program's thread back to the script. Capturing `result` by reference
  // works because a look has ended when Look returns, which Act does not promise. The result's
  // type needs a default value.
  template <typename Seen>
  auto See(Seen seen) {
    decltype(seen()) result{};
    turns->Look([&] { result = seen(); });
    return result;
  }

  gui::Answer Reply(const gui::Question& question) override {
    // Steps aside while Ask runs, so that the question brings up a real box instead of coming back
    // to this object.
    gui::SetRespondent(nullptr);
    const gui::Answer answer = gui::Ask(nullptr, question);
    gui::SetRespondent(this);
    return answer;
  }
  // Blocks in an event loop of its own, in which Turns goes on polling, until FormUser::ChooseFile
  // or Cancel quits it. The dialog lives on this stack, so `file_dialog` must not outlast the
  // call. After Cancel `chosen` is still empty.
  QString ChooseFile(const gui::FileQuestion& question) override {
    FileDialog dialog{question.title};
    const QScopedValueRollback open(file_dialog, &dialog);
    dialog.waiting.exec();
    return dialog.chosen;
  }
  int Operate(QDialog& dialog) override { return dialog.exec(); }

  struct FileDialog {
    QString title, chosen = {};
    QEventLoop waiting{};
  };
  FileDialog* file_dialog = nullptr;
  Turns* turns = nullptr;

 private:
  bool IsWaiting() const {
    // In a system dialog the program counts as waiting only once the box or the file dialog is
    // really there for the script to answer.
    if (!forms::TheLibrary().in_system_dialog) return forms::IsWaiting();
    return DesktopBox() != nullptr || file_dialog != nullptr;
  }

  // Says yes to everything, as "Are you sure?" wants it.
  void Cancel() {
    // Each call takes one step, and Turns calls again whenever the program waits once more. What
    // lies on top goes first: the file dialog, then the desktop's box, then the running form.
    if (file_dialog != nullptr) return file_dialog->waiting.quit();
    if (QMessageBox* box = DesktopBox()) {
      const auto is_yes = [&](QAbstractButton* button) {
        return box->buttonRole(button) == QMessageBox::YesRole;
      };
      const QList<QAbstractButton*> buttons = box->buttons();
      const auto yes = std::ranges::find_if(buttons, is_yes);
      // A box without a button in the yes role, such as one with OK alone, gets its first button
      // pressed.
      return (yes != buttons.end() ? *yes : buttons.front())->click();
    }
    forms::Form& form = *forms::RunningForm();
    // The counter moves only for a form that can be cancelled: tries 1 to 3 close its window and
    // the 4th releases the focus. Other forms go straight to releasing it.
    if (IsMessageBox(form) && form.Find(forms::kYes) != nullptr) {
      FRMPostEvent(&form, forms::kYes, forms::kPressed);
    } else if (CanBeCancelled(form) && ++closes_ % 4 != 0) {
      form.window->close();
    } else {
      forms::ReleaseFocus();
    }
  }

  // Declared before qt_, so it is destroyed after it: the folder with the screen's configuration
  // outlasts this hold on Qt.
  const TestUser user_;
  std::shared_ptr<void> qt_;
  int closes_ = 0;  // a form may refuse to close; every fourth try does not ask
};

FormUser::FormUser(Look look) : session_(std::make_unique<Session>(look)) {}
FormUser::~FormUser() = default;

int32_t FormUser::Run(const std::function<int32_t()>& program,
                      const std::function<void()>& script) {
  return session_->Run(program, script);
}

void FormUser::Press(const std::string& keys) {
  HoldDown(keys);
  // The press alone may end the program or open the file dialog. A release would then fail the
  // test, since no job can run any more or FormInUse refuses.
  if (!HasEnded() && session_->file_dialog == nullptr) Release(keys);
}

void FormUser::HoldDown(const std::string& key) {
  session_->turns->Act([key] { SendNamedKey(QEvent::KeyPress, key); });
}

void FormUser::Release(const std::string& key) {
  session_->turns->Act([key] { SendNamedKey(QEvent::KeyRelease, key); });
}

void FormUser::Type(const std::string& text) {
  session_->turns->Act([text] {
    // "a" is sent as Key_A with the text "a"; "A" has the same key and no Shift, so only the text
    // tells them apart. If a key moves the focus, the rest of the text follows it.
    for (const QChar character : gui::ToQt(text)) {
      const QKeyCombination key(static_cast<Qt::Key>(character.toUpper().unicode()));
      SendKey(QEvent::KeyPress, key, character);
      SendKey(QEvent::KeyRelease, key, character);
    }
  });
}

void FormUser::Fill(const Control& field, const std::string& text) {
  // The click brings the focus, so that the keys reach this field, and typing then replaces the
  // selection. An empty text sends no keys, so Backspace has to delete what is there.
  Click(field);
  session_->turns->Act([field] { Usable<QLineEdit>(field).selectAll(); });
  if (!Text(field).empty() && text.empty()) Press("Backspace");
  Type(text);
}

void FormUser::Click(const Control& control) {
  session_->turns->Act([control] {
    QWidget& widget = Usable(control).widget;
    // Half the height serves for x too, so a widget of 200 by 20 is clicked at (10, 10). The
    // middle of a wide check box may lie beyond its label, where Qt takes no click.
    const QPoint point(widget.height() / 2, widget.height() / 2);
    QTest::mouseClick(&widget, Qt::LeftButton, {}, point);
  });
}

void FormUser::Hover(const Control& control) {
  session_->turns->Act([control] {
    // Locate lets the mouse rest on a disabled control too.
    QWidget& widget = control.id == forms::kTheForm ? *FormInUse().window : Locate(control).widget;
    const QPoint point(1, 1);
    QMouseEvent move(QEvent::MouseMove, point, widget.mapToGlobal(point), Qt::NoButton, {}, {});
    QCoreApplication::sendEvent(&widget, &move);
  });
}

void FormUser::Choose(const Control& list, const std::string& item) {
  session_->turns->Act([list, item] {
    const std::vector<std::string> items = ItemsOf(list);
    // The match is exact, and of equal items the first is taken.
    const auto place = std::ranges::find(items, item);
    if (place == items.end()) throw Problem{item + " is not in " + testing::PrintToString(items)};
    PressItem(Usable<forms::ItemList>(list), static_cast<int>(place - items.begin()), false);
  });
}

void FormUser::Choose(const Control& list, int index) {
  session_->turns->Act([list, index] { PressItem(Usable<forms::ItemList>(list), index, false); });
}

void FormUser::DoubleClick(const Control& list, int index) {
  // An action of its own, so the program handles the selection before the double click arrives.
  Choose(list, index);
  session_->turns->Act([list, index] { PressItem(Usable<forms::ItemList>(list), index, true); });
}

void FormUser::CloseWindow() {
  session_->turns->Act([] { FormInUse().window->close(); });
}

void FormUser::SwitchTo(const std::string& title) {
  session_->turns->Act([title] {
    for (const auto& form : forms::TheLibrary().forms) {
      if (form->shown && TitleOf(*form->window) == title) return form->window->activateWindow();
    }
    throw Problem{"No form is called " + title};
  });
}

FormUser::Box FormUser::Answer(forms::ControlId button) {
  // Shared with the job, because the click may open another box and leave the job running after
  // this call has returned.
  const auto seen = std::make_shared<Box>();
  session_->turns->Act([seen, button] {
    if (QMessageBox* box = DesktopBox()) {
      *seen = PressInDesktopBox(*box, button);
      return;
    }
    // The desktop's box has been dealt with above, as FormInUse would throw for it. Title and
    // prose are read before the click, which may take the form away.
    const forms::Form& form = FormInUse();
    if (!IsMessageBox(form)) throw Problem{"No box waits over \"" + TitleOf(*form.window) + '"'};
    *seen = {TitleOf(*form.window), ProseOf(form, "\n")};
    Usable<QAbstractButton>(button).click();
  });
  return *seen;
}

std::string FormUser::ChooseFile(const std::string& name) {
  std::string title;
  session_->turns->Act([&] {
    // Cleared before the loop quits, so that IsWaiting does not take the answered dialog for one
    // that still waits.
    Session::FileDialog* dialog = std::exchange(session_->file_dialog, nullptr);
    if (dialog == nullptr) throw Problem{"No file dialog waits"};
    title = gui::FromQt(dialog->title);
    dialog->chosen = gui::ToQt(name);
    dialog->waiting.quit();
  });
  return title;
}

void FormUser::WaitUntil(const std::function<bool()>& condition) {
  const bool holds = Eventually([&] {
    // Evaluated on the script's thread while the program stands still, so it may read the
    // program's data.
    if (condition()) return true;
    session_->turns->Act([] {});  // so that the program goes on
    return false;
  });
  // A Problem has to be thrown inside a job to be recorded as a failure and to end the script.
  if (!holds) session_->turns->Act([] { throw Problem{"Waited in vain"}; });
}

void FormUser::Do(const std::function<void(FormHandle)>& work) {
  session_->turns->Act([work] {
    forms::Wake();
    // Takes the current form without FormInUse's checks, so this also runs while a desktop box
    // waits.
    work(forms::TheFocus().current);
  });
}

bool FormUser::HasEnded() { return session_->turns->HasEnded(); }

bool FormUser::IsAsked() {
  // Both cases are settled before See: a look at an ended program fails the test, and FormInUse
  // throws while a file dialog is open.
  if (HasEnded() || session_->file_dialog != nullptr) return false;
  return session_->See([] { return DesktopBox() != nullptr || IsMessageBox(FormInUse()); });
}

std::string FormUser::Title() {
  return session_->See([this] {
    if (session_->file_dialog != nullptr) return gui::FromQt(session_->file_dialog->title);
    return DesktopBox() != nullptr ? TitleOf(*DesktopBox()) : TitleOf(*FormInUse().window);
  });
}

std::vector<std::string> FormUser::Windows() {
  return session_->See([] {
    std::vector<std::string> titles;
    // Does without the form in use, so it also works while a box waits.
    for (const auto& form : forms::TheLibrary().forms) {
      if (form->window->isVisible()) titles.push_back(TitleOf(*form->window));
    }
    return titles;
  });
}

std::string FormUser::Text(const Control& control) {
  return session_->See([&] { return ShownText(Locate(control)); });
}

std::string FormUser::Prose() {
  return session_->See([] { return ProseOf(FormInUse(), " "); });
}

std::string FormUser::Status() {
  return session_->See([] {
    const forms::StatusLine* line = FormInUse().window->status_line;
    return line != nullptr ? gui::FromQt(line->text()) : "";
  });
}

std::vector<std::string> FormUser::Items(const Control& list) {
  return session_->See([&] { return ItemsOf(list); });
}

std::string FormUser::EmptyText(const Control& list) {
  return session_->See([&] { return gui::FromQt(Locate(list).widget.accessibleDescription()); });
}

int32_t FormUser::Selection(const Control& list) {
  // A control without a number counts as having no item selected.
  return session_->See([&] { return Locate(list).Number().value_or(forms::kNoItem); });
}

bool FormUser::IsInView(const Control& list, int index) {
  return session_->See([&] {
    // Tests a point on the row's bottom edge, so a row cut off at the lower end is not in view. A
    // combo box is no QTableView and ends in a Problem.
    const auto& view = Usable<QTableView>(list);
    return view.viewport()->rect().contains(
        2, view.visualRect(view.model()->index(index, 0)).bottom());
  });
}

// A check box gives its state through the same Number as a list its selection.
bool FormUser::IsChecked(const Control& control) { return Selection(control) == 1; }

bool FormUser::IsEnabled(const Control& control) {
  return session_->See([&] { return Locate(control).widget.isEnabled(); });
}

bool FormUser::HasFocus(const Control& control) {
  return session_->See([&] {
    const forms::Control& wanted = Locate(control);
    // The library's record of the focus and Qt's own have to agree.
    return &wanted == forms::FocusedControl() && wanted.widget.hasFocus();
  });
}

void FormUser::Screenshot(const std::string& name) {
  session_->turns->Act([name] {
    QWidget* window = DesktopBox();
    if (window == nullptr) {
      // The form is checked even when a popup lies over it; the popup is then what gets saved.
      ExpectTidy(FormInUse(), name);
      window = QApplication::activePopupWidget();
    }
    if (window == nullptr) window = FormInUse().window.get();
    SCOPED_TRACE(name);
    ExpectSuitsEverybody(*window, window->size());
    const QString folder = qEnvironmentVariable("ZEL_SCREENSHOTS");
    if (!folder.isEmpty()) window->grab().save(folder + u'/' + gui::ToQt(name) + ".png");
  });
}
