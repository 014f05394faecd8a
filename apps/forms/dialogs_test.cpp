// Message boxes, file dialogs, and the forms that every program has.
#include <QApplication>
#include <QTextBrowser>
#include <filesystem>
#include <fstream>

#include "apps/forms/testing/test_forms.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/logs/log.h"
#include "kernel/program/language.h"

namespace forms {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Makes the library draw its own boxes and file dialog instead of using the desktop's.
constexpr char kOwnDialogs[] = "CommonDialogs=No\n";
enum : ControlId { kFileName = 102, kFileList, kFolderList = 106, kTypeList = 108 };

// The parameter is true for the library's own boxes and false for the desktop's.
class Boxes : public testing::TestWithParam<bool> {};

TEST_P(Boxes, GiveTheirDefaultButtonToEnter) {
  TestForms test(GetParam() ? kOwnDialogs : "");
  // The second case asks for the third button of a box that has one, which falls back to OK. The
  // retry box names no default and so gets its first button.
  const std::pair<uint32_t, int32_t> cases[] = {
      {0, kOk},
      {kOkBox | kThirdIsDefault | kStopIcon, kOk},
      {kOkCancelBox | kSecondIsDefault, kCancel},
      {kRetryCancelBox | kWarningIcon, kRetry},
      {kYesNoBox | kSecondIsDefault | kQuestionIcon, kNo},
      {kYesNoCancelBox | kThirdIsDefault | kInformationIcon, kCancel}};
  for (const auto& [flags, expected] : cases) {
    const auto ask = [flags = flags] {
      return FRMMessageBox("You have not saved.\nQuit?", "Title", flags);
    };
    const std::string name = (GetParam() ? "own-" : "desktop-") + std::to_string(flags);
    EXPECT_EQ(expected, test.user.Run(ask, [&] {
      test.user.Screenshot(name);
      test.user.Press("Return");
    })) << flags;
  }
  const auto ask = [] { return FRMMessageBox("?", "", kOkCancelBox); };
  // Esc closes the library's own box without a button, which gives 0, while the desktop's dialog
  // reports it as Cancel.
  EXPECT_EQ(GetParam() ? 0 : kCancel, test.user.Run(ask, [&] { test.user.Press("Esc"); }));
}
INSTANTIATE_TEST_SUITE_P(OwnAndDesktop, Boxes, testing::Bool());

TEST(BoxesWithoutADisplay, WriteTheirTextAndSayNo) {
  // Has to happen before the kernel and the library start, so that they find no screen.
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"}) unsetenv(name);
  // The 49 in the settings does not change the current language, which is why the answers below
  // read "No" and "Cancel".
  const TestKernel kernel("LogShow=Yes\nLanguage=49\n");
  ASSERT_EQ(0, FRMInitialise());
  EXPECT_EQ(KXCurrentLanguage(), dialling::kEnglish) << "as the texts of programs are";
  testing::internal::CaptureStderr();
  // The text goes in with one byte for its umlaut and comes out on stderr as UTF-8. The answer is
  // No although the box also has Cancel.
  EXPECT_EQ(kNo, FRMMessageBox("Gr\xFCn?", "", kYesNoCancelBox));
  EXPECT_EQ(kCancel, FRMMessageBox("Again?", "", kRetryCancelBox));
  EXPECT_EQ("Grün? No\nAgain? Cancel\n", testing::internal::GetCapturedStderr());
  // The boxes were answered without creating an application object.
  EXPECT_EQ(nullptr, QCoreApplication::instance());
  FRMTerminate();
}

// The parameter is a language's number and the caption that Retry must have in it. The numbers 1
// and 44 both give English.
class Languages : public testing::TestWithParam<std::pair<uint16_t, const char*>> {};

TEST_P(Languages, CutNoText) {
  TestForms test(kOwnDialogs);
  FormUser& user = test.user;
  KXSetLanguage(GetParam().first);
  const std::string name = std::to_string(GetParam().first) + "-";
  // At 167 characters the path is much longer than the 66 cells of a box's line, so it has to be
  // wrapped.
  const std::string long_name = "/nowhere/" + std::string(150, 'x') + "/end.ini";
  // With this file there, typing its name brings up a question under kConfirmOverwrite; "new" has
  // no file and does so under kConfirmCreate.
  test.kernel.folder.Write("old.ini", "");

  // The three dialogs come one after the other, so the script below has to answer them in this
  // order: box, prompt, file dialog.
  const auto program = [&] {
    std::string text(20, 0);
    FRMMessageBox("Text", "", kRetryCancelBox | kStopIcon);
    KXGetInputHook()("Input", "Name of the server:", "", text.data(), text.size());
    return FRMFileDialog("File", "", "Settings (*.ini)", kConfirmCreate | kConfirmOverwrite, "",
                         &text);
  };
  user.Run(program, [&] {
    EXPECT_EQ(GetParam().second, user.Text(kRetry));
    for (const char* window : {"retry", "input"}) {
      user.Screenshot(name + window);
      user.Click(kCancel);
    }
    user.Screenshot(name + "files");
    for (const std::string& typed :
         {std::string("Q:\\x"), long_name, std::string("new"), std::string("old.ini")}) {
      user.Fill(kFileName, typed);
      user.Press("Return");
      ASSERT_TRUE(user.IsAsked());
      // The typed names have 4, 167, 3 and 7 characters, so their lengths keep the pictures apart.
      user.Screenshot(name + "refused-" + std::to_string(typed.size()));
      // The end of the path must still be there to read, which shows that the text was wrapped and
      // not cut.
      if (typed == long_name) {
        EXPECT_THAT(user.Prose(), HasSubstr("end.ini"));
      }
      // Closes only the question; the file dialog stays open for the next name, and the Esc after
      // the loop closes it.
      user.Press("Esc");
    }
    user.Press("Esc");
  });
}
INSTANTIATE_TEST_SUITE_P(All, Languages,
                         testing::Values(std::pair(1, "Retry"), std::pair(44, "Retry"),
                                         std::pair(49, "Erneut versuchen"),
                                         std::pair(33,
                                                   "R\xE9"
                                                   "essayer"),
                                         std::pair(31, "Opnieuw proberen")));

class FileDialogs : public testing::Test {
 protected:
  // The result and the name, within the home folder.
  std::string Ask(TestForms& test, uint32_t flags, const std::function<void()>& script) {
    // Serves as the name to begin with and as the place for the result, so it still reads
    // "start.ini" when no file was chosen.
    std::string name = "start.ini";
    const int32_t result = test.user.Run(
        [&] { return FRMFileDialog("File", ".ini", "Settings (*.ini;*.cfg)", flags, name, &name); },
        script);
    // The home folder's path is cut off so that the expected names do not depend on where it lies.
    const std::string home = test.kernel.folder.Path();
    return std::to_string(result) + " " +
           (name.starts_with(home) ? name.substr(home.size()) : name);
  }
};

TEST_F(FileDialogs, TheOwnOneBrowses) {
  TestForms test(kOwnDialogs);
  FormUser& user = test.user;
  std::filesystem::create_directory(test.kernel.folder.Path() + "/sub");
  // One file matches the second pattern of the filter, one matches neither, and one is found only
  // after going into the folder.
  for (const char* name : {"B.cfg", "a.txt", "sub/inner.ini"}) test.kernel.folder.Write(name, "");

  EXPECT_EQ("1024 /sub/inner.ini", Ask(test, kMustExist, [&] {
              EXPECT_THAT(user.Items(kFileList), ElementsAre("B.cfg", "kerneltest.ini"));
              EXPECT_THAT(user.Items(kTypeList),
                          ElementsAre("Settings (*.ini;*.cfg)", "All Files (*.*)"));
              // The name is still start.ini, which does not exist, so kMustExist refuses it and
              // the dialog stays open.
              user.Press("Return");
              EXPECT_THAT(user.Answer().text, HasSubstr("This file does not exist."));
              // A pattern typed as a name filters the list and does not end the dialog.
              user.Fill(kFileName, "*.txt");
              user.Press("Return");
              EXPECT_THAT(user.Items(kFileList), ElementsAre("a.txt"));
              user.Choose(kTypeList, 1);
              EXPECT_THAT(user.Items(kFileList), testing::IsSupersetOf({"a.txt", "B.cfg"}));

              // Goes to the folders, opens the last one, which is sub, and returns to the name,
              // where Down takes the file from the list.
              user.Press("Alt+D");
              user.Press("End");
              user.Press("Return");
              user.Press("Alt+N");
              user.Press("Down");
              EXPECT_EQ("inner.ini", user.Text(kFileName));
              user.Press("Return");
            }));

  const auto type = [&](const char* name) {
    return Ask(test, 0, [&] {
      user.Fill(kFileName, name);
      user.Click(kOk);
    });
  };
  // A name without an extension gets the default one. A dot at its end asks for none and is itself
  // removed.
  EXPECT_EQ("1024 /new.ini", type("new"));
  EXPECT_EQ("1024 /new", type("new."));
  EXPECT_EQ("1025 start.ini", Ask(test, 0, [&] { user.Click(kCancel); }));
}

TEST_F(FileDialogs, TheDesktopsOneAsksAboutTheNameWithItsExtension) {
  TestForms test;
  const std::string home = test.kernel.folder.Path();
  // No file is called kerneltest, but kerneltest.ini exists, so the question must be about the
  // completed name. After No the dialog comes again, and the new name is taken without a question.
  EXPECT_EQ("1024 /new.ini", Ask(test, kConfirmOverwrite, [&] {
              EXPECT_EQ("File", test.user.ChooseFile(home + "/kerneltest"));
              EXPECT_THAT(test.user.Answer(kNo).text,
                          HasSubstr("kerneltest.ini\nThis file already exists."));
              test.user.ChooseFile(home + "/new");
            }));
  // Leaving the desktop's dialog without a file gives 0, where the library's own gives 1025 for
  // Cancel.
  EXPECT_EQ("0 start.ini", Ask(test, kMustExist, [&] { test.user.ChooseFile(""); }));
}

TEST(KernelHooks, AskThroughForms) {
  TestForms test;
  // Holds five characters and the closing zero. Of the six that are typed over "old" the last is
  // refused, which leaves "new v".
  char text[6] = "";
  const auto program = [&] {
    KXGetMessageHook()("Hello");
    return KXGetInputHook()("Title", "Prompt", "old", text, sizeof text);
  };
  EXPECT_EQ(1, test.user.Run(program, [&] {
    EXPECT_EQ("Message", test.user.Answer().title);
    test.user.Type("new va");
    EXPECT_THAT(test.user.Answer().text, testing::HasSubstr("up to 5 characters"));
    test.user.Press("Return");
  }));
  EXPECT_STREQ("new v", text);
}

TEST(Help, OpensThePageOfTheControlOrElseOfItsForm) {
  TestForms test;
  std::string map;
  KXHostPath((std::string(KXProgramDir()) + "/kerneltest.hcm").c_str(), &map);
  // KXDefault has no Dialog entry, so its number stays 0 and the contents open.
  std::ofstream(map) << "[Page]\nHelpFile=forms\nDialog=7\nTown=8\n[KXDefault]\nHelpFile=forms\n";
  // FRMHelp returns at once as long as no form has been active.
  FRMSetFocus(test.NewForm(), kTheForm);

  // Taking the first browser found is enough, because all the pages here belong to one help file
  // and so share a window.
  const auto page_for = [](const char* form, const char* control) {
    FRMHelp(form, control);
    for (QWidget* widget : QApplication::allWidgets()) {
      if (auto* browser = qobject_cast<QTextBrowser*>(widget)) return browser->source().fileName();
    }
    return QString();
  };
  EXPECT_EQ("8.md", page_for("Page", "Town"));
  // Street is not in the map, so the form's own number is used.
  EXPECT_EQ("7.md", page_for("Page", "Street"));
  EXPECT_EQ("index.md", page_for("", "Town"));
  std::filesystem::remove(map);
}

TEST(LogWindow, KeepsTheLastLines) {
  TestForms test("LogForm=2,2,20,75\nOutputHistory=10\n");
  FormUser& user = test.user;
  test.Run(test.NewForm(), [&] {
    EXPECT_THAT(user.Windows(), ElementsAre("Page"));
    // Shows the log but leaves the page active, as its title confirms.
    user.Press("Alt+Shift+.");
    EXPECT_EQ("Page", user.Title());
    // The first two pieces join into one line, and the third stays in the line that the line end
    // opened.
    for (const char* piece : {"one ", "line\r\n", "open"}) KXLogWrite(piece);
    user.Press("Ctrl+Tab");
    EXPECT_THAT(user.Items(1), ElementsAre("one line", "open"));

    for (int line = 0; line < 30; ++line) KXLogMessage(std::string(10 * line + 1, 'x').c_str());
    user.Press("End");
    user.Screenshot("log");
    const std::vector<std::string> lines = user.Items(1);
    ASSERT_EQ(23U, lines.size());
    // Index 22 is the line still open, so 21 is the last text: 10 * 29 + 1 = 291 characters, cut
    // to 255.
    EXPECT_EQ(255U, lines[21].size());

    user.CloseWindow();
    EXPECT_THAT(user.Windows(), ElementsAre("Page"));
    user.Press("Alt+=");
    // The second press finds the dialog open and does nothing, so the list has it only once.
    user.Press("Alt+=");
    EXPECT_THAT(user.Windows(), ElementsAre("Page", "SYSTEM INFORMATION"));
    EXPECT_THAT(user.Items(1), testing::Contains(HasSubstr("KXFRMLA")));
    user.Screenshot("system");
    user.Press("Esc");
    user.Press("Esc");
  });
}

}  // namespace
}  // namespace forms
