// What the wizard is for: the capture program selects an entry in another program's combo box.
#include "apps/zelpaste/testing/wizard_user.h"
#include "apps/zelsetup/model/testing/test_editor.h"
#include "gui/framework/base/testing/test_user.h"
#include "platform/desktop/testing/test_display.h"

namespace {

// Fills in a form whose first field holds the search text, and gives what the form then holds.
std::string PasteIntoForm(const TestFolder& installation, const std::string& search,
                          const std::string& towns, const std::string& expected,
                          const char* hot_key = "alt+p") {
  const TestUser user;
  const TestDisplay display;
  // Set before the process below starts, because a program receives its environment at its start
  // and a later change here would not reach it.
  setenv("KXWSERVE", installation.Path().c_str(), 1);
  const std::string settings = installation.Write(
      "vurived.ini", "[KXDefault]\nUIDatabase=GBR\nHomeDir=" + installation.Path() + "\n");
  const TestProcess zelfind({ZEL_BIN "/zelfind", "-INI:" + settings});

  // An ASSERT_ macro would not compile here, as it needs a function that returns void; a failure
  // is noted and the paste still goes on.
  EXPECT_TRUE(display.PutsWindowAway(zelfind.Id()));

  const TestForm form(5, search, towns);
  display.Press(hot_key);
  return form.TextOnceItIs(expected);
}

TEST(OnTheDesktop, TheTownIsSelectedInAComboBox) {
  WizardUser user;
  user.Work([&] {
    user.SetUpTowns();
    user.SaveAndExit();
  });

  const std::string lion = "The Red Lion|21 High Street|Samplebury|AB2 4JA|";
  // Samplebury is the last of the four entries, so a box that stays at its first entry gives a
  // different text and the comparison fails.
  EXPECT_EQ(PasteIntoForm(user.folder, "the red lion, samplebury",
                          "Anytown|Glen Example|Newport Sample|Samplebury", lion),
            lion);
}

// Here the town's own text, typed into the box, would select nothing.
TEST(OnTheDesktop, AnEntryThatDiffersFromTheOutputIsSelectedToo) {
  WizardUser user;
  user.InstallTownMappings();
  const std::string lion = "The Red Lion|21 High Street|Zone 3|AB2 4JA|";
  EXPECT_EQ(
      PasteIntoForm(user.folder, "the red lion, samplebury", "Zone 1|Zone 2|Zone 3|Zone 4", lion),
      lion);
}

// The stages share one folder, and each works on what the one before left there: zelmigrate writes
// kxwserve.ini, the editor saves it, the wizard sets up the towns, and the paste then uses the
// result. A stage cannot be moved or run alone.
TEST(OnTheDesktop, AnOldLayoutIsMigratedEditedGivenAListBoxAndPasted) {
  WizardUser user;
  // Lets the bare names old.ini and kxwserve.ini, given to zelmigrate below, mean files in the
  // test's folder.
  std::filesystem::current_path(user.folder.Path());
  user.folder.Write(
      "old.ini",
      "[Main]\nAddressLines=4\nLine1=ORGA\nLine2=NUMB THOR\nLine3=TOWN\nLine4=POST\n"
      "PasteLine2={Tab}\nPasteLine3={Tab}\nPasteLine4={Tab}\nPasteLine5={Tab}\nHotkey=ALT+U\n");
  ASSERT_EQ(TestProcess({ZEL_BIN "/zelmigrate", "-Q", "old.ini", "kxwserve.ini"}).Wait(), 0);

  {
    // The inner block ends the editor and its kernel before the wizard starts on the same
    // settings.
    const TestKernel kernel;
    setenv("KXWSERVE", user.folder.Path().c_str(), 1);
    zelsetup::TestEditor editor;
    ASSERT_EQ(editor.Open(), 0);
    editor.Layout("GBR", "Imported-Main");
    // The leading bar is the empty first line, ORGA, of the previewed address.
    EXPECT_EQ(editor.Preview(), "|12 High Street|Anytown|AB1 2CD");
    ASSERT_EQ(editor.model.Save(), 0);
  }

  user.Work([&] {
    user.Choose("Country:", "United Kingdom");
    user.Choose("Layout:", "Imported-Main");
    user.SetUpTowns();
    user.SaveAndExit();
  });

  // So that the hot key needs no operator.
  KXIni server = kernel::IniFromText(user.folder.Read("kxwserve.ini"));
  for (const char* key : {"GBRPasteQuery", "GBRPasteQueryLen", "GBRPasteQueryLine1",
                          "GBRDirectSearch", "GBRDirectAccept", "GBRInitialEngine"}) {
    kernel::IniSetLines(server, "Imported-Main", key, kernel::IniLines(server, "Orders", key));
  }
  EXPECT_THAT(kernel::IniLines(server, "Imported-Main", "GBRPasteConvert3"),
              testing::Contains("Samplebury = {home}S"));
  // The copied keys exist only in memory until this write, so it has to come before the paste.
  user.folder.Write("kxwserve.ini", kernel::IniToText(server));

  const std::string lion = "The Red Lion|21 High Street|Samplebury|AB2 4JA|";
  // The key is the Hotkey of old.ini, so this also checks that it came through the migration.
  EXPECT_EQ(PasteIntoForm(user.folder, "the red lion, samplebury",
                          "Anytown|Glen Example|Newport Sample|Samplebury", lion, "alt+u"),
            lion);
}

TEST(OnTheDesktop, ExitEndsAProgramThatWaitsForAHotKeyToo) {
  const TestUser user;
  const TestDisplay display;
  TestProcess zelpaste(
      {ZEL_BIN "/zelpaste", "-FILE:" ZEL_SAMPLE_DATA "/kxwserve.ini", "-HOTKEY:Alt+K"});
  ASSERT_TRUE(display.PutsWindowAway(zelpaste.Id()));
  display.Press("alt+k");
  ASSERT_TRUE(Eventually([&] {
    const auto window = display.Desktop().Describe(display.Desktop().ActiveWindow());
    return window && window->title.starts_with("Listbox pasting");
  }));
  // Pressed only once the list box window is active, so that the key goes to that window.
  display.Press("alt+x");
  EXPECT_EQ(zelpaste.Wait(), 0);
}

TEST(WithoutADisplay, TheProgramSaysSoInOneLine) {
  // QT_QPA_PLATFORM goes as well, since a value such as offscreen lets a Qt program start without
  // a display.
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"}) unsetenv(name);
  // EXPECT_EXIT runs the statement in a child process, so execl replaces that child and not the
  // test. The pattern is anchored at both ends, which makes a second line of error output a
  // failure.
  EXPECT_EXIT(
      execl(ZEL_BIN "/zelpaste", "zelpaste", "-FILE:" ZEL_SAMPLE_DATA "/kxwserve.ini", nullptr),
      testing::ExitedWithCode(1), "^zelpaste: cannot open a display[^\n]*\n$");
}

}  // namespace
