// A display of its own for one test, and real programs on it. Only tests include this.
#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <vector>

#include "kernel/testing/eventually.h"
#include "kernel/testing/test_folder.h"
#include "platform/desktop/desktop.h"

// A program that runs until it ends or this object goes. It also dies with the test.
class TestProcess {
 public:
  // Its standard output goes to the file, if one is named.
  explicit TestProcess(std::vector<std::string> arguments, const std::string& output = {});
  ~TestProcess();
  TestProcess(const TestProcess&) = delete;
  TestProcess& operator=(const TestProcess&) = delete;

  pid_t Id() const { return id_; }
  void Signal(int signal) const;
  // Waits for its end and gives the exit status; -1 when a signal ended it.
  int Wait();

 private:
  pid_t id_;
  std::optional<int> status_;
};

// Starts Xvfb, by default with openbox, and points DISPLAY at it.
class TestDisplay {
 public:
  enum Kind { kWithWindowManager, kBare };
  explicit TestDisplay(Kind kind = kWithWindowManager);

  void StartWindowManager();
  TestProcess& WindowManager() { return *window_manager_; }
  // Real key presses, named as xdotool does: "alt+q", "Return".
  void Press(const std::string& keys) const;
  void Type(const std::string& text) const;
  // From now on a key that stays down is pressed again and again, as on a person's keyboard.
  void RepeatHeldKeys() const;

  // The test's own view of the display.
  desktop::Desktop& Desktop() const { return *desktop_; }
  // Waits until the process shows a window; 0 when it never does.
  desktop::WindowId WindowOf(pid_t process) const;
  // Waits until the window is minimised or hidden, which one does whose minimising takes too long.
  bool GoesAway(desktop::WindowId window) const;
  // Waits until a program that pops up on a hot key has started and put its window away, as it does
  // after defining the key.
  bool PutsWindowAway(pid_t process) const;

 private:
  TestFolder folder_;
  TestProcess server_;
  std::optional<TestProcess> window_manager_;
  std::unique_ptr<desktop::Desktop> desktop_;
};

// Another program to type into, with a menu bar, titled "Test form". It has the focus at first.
class TestForm {
 public:
  static constexpr int kEditor = 0;  // in place of fields: one text of many lines
  // With choices, "A|B", the third field is a combo box.
  explicit TestForm(int fields = kEditor, const std::string& first_text = {},
                    const std::string& third_choices = {});

  // UTF-8; fields are joined by "|".
  std::string Text() const { return folder_.Read("text"); }
  // Waits for the text to become this one, and gives what it then is.
  std::string TextOnceItIs(const std::string& expected) const;
  desktop::WindowId Window() const { return window_; }
  TestProcess& Process() { return process_; }

 private:
  TestFolder folder_;
  TestProcess process_;
  desktop::WindowId window_ = 0;
};
