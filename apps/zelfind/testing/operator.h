// What the tests of the capture program work with: an installation of their own, and an operator
// who presses keys in the program's window and reads what it shows. Only tests and
// benchmarks include this.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kernel/testing/test_folder.h"
#include "kernel/types.h"

class CZimDlg;
class QWidget;

// A copy of the sample installation. The settings are further lines of [KXDefault] in the program's
// own file.
class TestInstallation {
 public:
  explicit TestInstallation(const std::string& settings = {});

  // The command line of the program on this installation.
  std::vector<std::string> Command() const;

  const TestFolder folder;
};

// All texts are UTF-8. Keys are named as Qt does: "Ctrl+Z".
class Operator {
 public:
  // Runs the program in this process, from its start to its end, with the work in the place of its
  // event loop. There must be a QApplication.
  static KXStatus Session(const TestInstallation& installation,
                          const std::function<void(Operator&)>& work,
                          const std::vector<std::string>& options = {});

  // Turns the events until the condition holds; false when it still does not after a very long
  // time.
  static bool Await(const std::function<bool()>& condition);
  // Until the program has answered all that it was asked.
  void AwaitRest();

  // Both wait for that rest afterwards. Typing does not wait for the pause that starts a search.
  void Press(const char* keys);
  void Type(const char* text);
  // Types, and waits for the list that comes of it.
  void Search(const char* text);
  void Command(const char* menu_text);

  std::string Title() const;
  std::string SearchText() const;
  std::string Status() const;
  std::string Button() const;
  // The main text of the selected entry.
  std::string Selected() const;
  // The lines joined by "|"; empty while no address is on show.
  std::string Address() const;
  bool IsReadyForTyping() const;

  CZimDlg& window;
};
