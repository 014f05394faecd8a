// What the tests of the editor work with: an installation of their own, and an administrator who
// works the editor's window. Only tests include this.
#pragma once

#include <QWidget>
#include <functional>
#include <string>
#include <vector>

#include "apps/zelsetup/model/testing/test_installation.h"
#include "gui/framework/qt/controls.h"
#include "kernel/types.h"

class CCfgConfiguration;
class CCfgView;
class CMainFrame;
class ScriptedAnswers;

// A copy of the samples with the programs' own file beside it. The settings are further lines of
// [KXDefault] in that file.
class SetupInstallation : public zelsetup::SampleCopy {
 public:
  explicit SetupInstallation(const std::string& settings = {}, Data data = Data::kShared);

  // The command line of a program on this installation.
  std::vector<std::string> Command(const std::string& program = "zelsetup") const;
  // Replaces the first occurrence in the server's configuration, which must be there.
  void Replace(const std::string& old_text, const std::string& new_text) const;
};

// All texts are UTF-8. Keys are named as Qt does, with blanks between them: "Ctrl+Tab Down".
class Administrator {
 public:
  // Runs the editor in this process, with the work in the place of its event loop. Unless the work
  // closes the window, the editor ends without saving or asking. There must be a TestApplication.
  static KXStatus Session(const SetupInstallation& installation, ScriptedAnswers& answers,
                          const std::function<void(Administrator&)>& work);

  // Selects an item of the tree by its labels: "United Kingdom/Orders/Pasting/Pasting Options",
  // "Dataset Manager". Layouts begin with their data mapping.
  void Open(const std::string& path);
  // The path of the selected item, in the same form.
  std::string Selected() const;
  CCfgView& Page() const;
  CCfgConfiguration& Configuration() const;

  // A control of the page by its number; a missing one fails the test.
  template <typename Widget = QWidget>
  Widget& Control(int id) const {
    return dynamic_cast<Widget&>(Find(id));
  }
  void Click(int id);
  // One of commands.def, which must be enabled.
  void Command(int id);
  // Both go to the control with the focus, in whichever window that is.
  static void Press(const char* keys);
  static void Type(const char* text);
  std::string InfoText() const;
  // The lines of the page's preview, joined by "|".
  std::string Preview() const;
  // Chooses from the menu of a button, through its submenus: "Additional Elements/County".
  void Choose(int button_id, const std::string& path);

  // Delivers what was posted, and brings the main window to the front again after a dialog.
  void Settle();
  // Turns the events until the condition holds; false when it still does not after a very long
  // time.
  static bool Await(const std::function<bool()>& condition);

  CMainFrame& window;

 private:
  QWidget& Find(int id) const;
};
