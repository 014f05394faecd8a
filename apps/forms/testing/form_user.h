// A person at the screen, for tests of programs that are made of forms. Only tests include this.
//
//   FormUser user;
//   const int32_t result = user.Run([&] { return LSTMain(argc, argv); }, [&] {
//     user.Choose(kLayouts, "Orders");
//     user.Click("Delete");
//     EXPECT_EQ("Are you sure?", user.Answer(forms::kYes).title);
//     user.Press("Alt+X");
//   });
//
// Program and script take turns: each call here returns when the program waits for the user again,
// or has ended, so the script may also look at the program's data. It must not call the library,
// since it runs on a thread of its own. What cannot be done (no such control, a disabled one, a box
// in the way) fails the test and ends the script. Texts are Windows-1252, without "&".
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "apps/forms/forms.h"

class FormUser {
 public:
  // A control of the form in use: by its id, or by its caption or that of its label.
  struct Control {
    Control(int number) : id(static_cast<forms::ControlId>(number)) {}
    Control(const char* text) : caption(text) {}
    forms::ControlId id = forms::kNoControl;
    std::string caption;
  };
  struct Box {
    std::string title, text;
  };
  enum class Look { kLight, kDark, kLargeFont, kSmallScreen };

  // Starts Qt without a screen, with a user's folder of its own. The program starts the library.
  explicit FormUser(Look look = Look::kLight);
  ~FormUser();

  // Gives the program's result. A program that still waits at the script's end fails the test, and
  // is cancelled.
  int32_t Run(const std::function<int32_t()>& program, const std::function<void()>& script);

  // ---- Doing
  void Press(const std::string& keys);  // "Tab", "Alt+N", "Shift+Tab", "Return", "Esc", "F1"
  void HoldDown(const std::string& key);
  void Release(const std::string& key);
  void Type(const std::string& text);
  void Fill(const Control& field, const std::string& text);  // in place of what it holds
  void Click(const Control& control);
  void Hover(const Control& control);
  // Clicks an item of a list box or a combo box.
  void Choose(const Control& list, const std::string& item);
  void Choose(const Control& list, int index);
  void DoubleClick(const Control& list, int index);
  void CloseWindow();
  // Turns to another form that can be used.
  void SwitchTo(const std::string& title);
  // Presses a button of the message box that waits, the desktop's or the forms' own.
  Box Answer(forms::ControlId button = forms::kOk);
  // Answers the desktop's file dialog and gives its title. No name cancels it.
  std::string ChooseFile(const std::string& name);
  // Lets the program's timers and threads work until the condition holds; a minute at most.
  void WaitUntil(const std::function<bool()>& condition);
  // For what the calls here do not cover: runs on the program's thread, with the form in use.
  void Do(const std::function<void(FormHandle)>& work);

  // ---- Looking
  bool HasEnded();
  bool IsAsked();                      // a message box waits
  std::string Title();                 // of the form in use, or of the box
  std::vector<std::string> Windows();  // the titles of all forms on show, oldest first
  // What a field, text or button shows; of a list its selected item.
  std::string Text(const Control& control);
  std::string Prose();  // all texts of the form, joined with blanks
  std::string Status();
  std::vector<std::string> Items(const Control& list);
  std::string EmptyText(const Control& list);  // what it says in place of items
  int32_t Selection(const Control& list);
  bool IsInView(const Control& list, int index);  // whole, without scrolling
  bool IsChecked(const Control& control);
  bool IsEnabled(const Control& control);
  bool HasFocus(const Control& control);
  // Fails the test when a text of the form in use is cut or two controls overlap. With
  // ZEL_SCREENSHOTS=folder it also saves NAME.png of the form or box, to be looked at.
  void Screenshot(const std::string& name);

 private:
  class Session;
  std::unique_ptr<Session> session_;
};
