// The migrator as a script runs it, without a display, and as a person uses its pages.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <sstream>

#include "apps/forms/testing/form_user.h"
#include "apps/zelmigrate/pages.h"
#include "apps/zelmigrate/program.h"
#include "kernel/testing/test_folder.h"

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

size_t Occurrences(const std::string& text, const std::string& part) {
  size_t count = 0;
  for (size_t at = 0; (at = text.find(part, at)) != std::string::npos; ++at) ++count;
  return count;
}

// In a folder with copies of the sample's old layouts and of its configuration.
class Zelmigrate : public testing::Test {
 protected:
  Zelmigrate() {
    std::filesystem::current_path(folder.Path());
    std::filesystem::copy(OLD_LAYOUTS, ".");
    std::filesystem::copy(ZEL_SAMPLE_DATA "/kxwserve.ini", ".");
    before = folder.Read("kxwserve.ini") + "[Long]\nKey=" + std::string(5000, 'x') + "\n";
    folder.Write("kxwserve.ini", before);
  }

  // The exit status; what it says is in the file "said".
  int Shell(const std::string& command) const {
    const std::string line = "env -u DISPLAY -u WAYLAND_DISPLAY -u QT_QPA_PLATFORM " + command;
    return WEXITSTATUS(std::system((line + " >said 2>&1").c_str()));
  }
  int Migrate(const std::string& arguments) const { return Shell("'" ZELMIGRATE "' " + arguments); }

  // The address of Mr Alex Sample.
  std::string Formatted(const std::string& layout) const {
    folder.Write("zelcore.ini", "[KXDefault]\nProgDir=.\n[Sample]\nUseLocalComms=Yes\n");
    EXPECT_EQ(0, Shell("'" SHOW_ADDRESSES "' --config zelcore.ini --layout " + layout +
                       " GBN alex sample, 12 high street, anytown"));
    return folder.Read("said");
  }

  static int32_t Pages() {
    char name[] = "zelmigrate";
    char* arguments[] = {name, nullptr};
    return migration::MIGMain(1, arguments);
  }

  const TestFolder folder;
  std::string before;
};

TEST_F(Zelmigrate, ImportsTheSampleSoThatTheEngineFormatsWithIt) {
  ASSERT_EQ(Migrate("-Q -X old_layouts.txt " + folder.Path("kxwserve.ini")), 0);
  EXPECT_EQ(folder.Read("said"), "");
  EXPECT_EQ(folder.Read("kxwserve.bak"), before);

  const std::string after = folder.Read("kxwserve.ini");
  for (const char* line :
       {"\nGBNAddressLine1=N23,N21,N11\r", "\nGBNPasteLine1={Tab}\r",
        "\n+ALT+U [Imported-Main,GBN]\r",
        "\nDataMappings=GB0,United Kingdom 0,GBR+GBRGAS\r\n+GBR,United Kingdom,GBR\r"}) {
    EXPECT_THAT(after, HasSubstr(line));
  }
  std::istringstream old_lines(before);
  for (std::string line; std::getline(old_lines, line);) {
    if (line.starts_with("DataMappings=")) continue;
    EXPECT_NE(after.find(line + "\r\n"), after.npos) << line;
  }

  const std::string log = folder.Read("kwimport.log");
  EXPECT_THAT(log, AllOf(HasSubstr(" ERRORS  : 2\r\n Warnings: 4\r\n"),
                         HasSubstr("command line.)\r\n (Extended logging enabled.)\r\n"),
                         HasSubstr("No address layout in section:  \"[Window]\"")));
  EXPECT_EQ(Occurrences(log, "\n****  ERROR:"), 2u);
  EXPECT_EQ(Occurrences(log, "\n****  WARNING:"), 4u);

  EXPECT_THAT(Formatted("Imported-Main"),
              AllOf(HasSubstr("Mr Alex Sample"), HasSubstr("12 High Street")));

  ASSERT_EQ(Migrate("-Q old_layouts.txt " + folder.Path("kxwserve.ini")), 0);
  EXPECT_EQ(folder.Read("kxwserve.bak"), after);
  EXPECT_EQ(folder.Read("kxwserve.bak.1"), before);
  EXPECT_THAT(folder.Read("kwimport.log"), HasSubstr("kxwserve.bak.1\r\n"));
}

TEST_F(Zelmigrate, TheEngineFormatsWhatTheOldLayoutMeant) {
  const std::pair<const char*, const char*> cases[] = {
      {"Line1=PERS~T F S;~ TOWN", "Mr Alex Sample; Anytown"},
      {"Line1=PERS~S/T F~", "Sample/ Mr Alex"},
      {"Line1=PERS~T 1.2.S~", "Mr A. Sample"},
      {"Line1=PERS~F S}~ TOWN", "Alex Sample Anytown"},
      {"Line1=XW40 XLStreet NUMB THOR", "12 High Street"},
      {"Line1=NUMB THOR TOWN\nFieldEnd=94", "12 High Street, Anytown"},
      {"Line1=THOR TOWN COUN\nNoCounty=Always", "High Street Anytown\n"},
      {"Line1=NUMB THOR TOWN\nFieldEnd=125\nLineEnd=125", "12 High Street, Anytown"},
  };
  std::string old_file;
  for (size_t i = 0; i < std::size(cases); ++i) {
    old_file += "[" + std::to_string(i) + "]\nAddressLines=1\n" + cases[i].first + "\n";
  }
  folder.Write("old.ini", old_file);
  ASSERT_EQ(Migrate("-Q -N old"), 0);

  for (size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_THAT(Formatted("Imported-" + std::to_string(i)), HasSubstr(cases[i].second));
  }
}

TEST_F(Zelmigrate, ANewLayoutThatTheEngineRefusesIsAnError) {
  folder.Write("old.ini", "[Form]\nAddressLines=2\nLine1=NUMB THOR\nLine2=OUTP INPO\n");
  ASSERT_EQ(Migrate("-Q -P old"), 0);
  EXPECT_THAT(folder.Read("kwimport.log"),
              AllOf(HasSubstr("[Imported-Form] for GBR cannot be used"), HasSubstr("syntax (C111)"),
                    HasSubstr(" ERRORS  : 1\r\n")));
}

TEST_F(Zelmigrate, AnEditorMayHaveSavedTheFilesInUnicode) {
  const std::u16string_view old = u"\uFEFF[Köln]\nAddressLines=1\nLine1=TOWN\n";
  folder.Write("old.ini", {reinterpret_cast<const char*>(old.data()), 2 * old.size()});
  folder.Write("kxwserve.ini", "\xEF\xBB\xBF[KXDefault]\nDataMappings=UKM,,GBR\n");
  ASSERT_EQ(Migrate("-Q old"), 0);
  EXPECT_THAT(folder.Read("kxwserve.ini"), HasSubstr("[Imported-K\xF6ln]\r\nUKMComment"));
}

TEST_F(Zelmigrate, ARunThatFailsOrOnlyAnswersSaysSoAndChangesNothing) {
  folder.Write("none.ini", "No sections.\n");
  folder.Write("window.ini", "[Window]\nTop=1\n");
  const struct {
    const char* preparation;
    const char* arguments;
    int status;
    const char* said;
  } cases[] = {
      {"true", "a b c", 1, "ZELMIGRATE: [-Q] [-F|-S]"},
      {"true", "-version", 0, "ZELMIGRATE 2.01"},
      {"true", "-help", 1, "-X enables extended logging"},
      {"true", "-Z old_layouts", 255, "zelmigrate: "},
      {"true", "", 1, "display"},
      {"true", "gone", 255, "Unable to open input file for reading"},
      {"true", "-Q gone", 255, "gone.ini)"},
      {"true", "нет-ü", 255, "/нет-ü.ini\n"},
      {"true", "old_layouts gone", 255, "Unable to open output file for writing"},
      {"true", "old_layouts old_layouts", 255, "The output file is the input file"},
      {"true", "-Q -S none", 255, "does not contain any sections"},
      {"true", "-S window", 0, "completed"},
      {"mkdir kxwserve.bak", "old_layouts", 255, "No backup made."},
      {"true", "-Q old_layouts", 255, "kxwserve.bak)"},
      {"rm kwimport.log; mkdir kwimport.log", "-S old_layouts", 255, "Unable to open log file"},
  };
  for (const auto& [preparation, arguments, status, said] : cases) {
    ASSERT_EQ(Shell(preparation), 0);
    EXPECT_EQ(Migrate(arguments), status) << arguments;
    EXPECT_THAT(folder.Read("said"), HasSubstr(said)) << arguments;
    EXPECT_EQ(folder.Read("kxwserve.ini"), before) << arguments;
  }

  ASSERT_EQ(Shell("rmdir kwimport.log"), 0);
  Migrate("gone");
  EXPECT_THAT(folder.Read("kwimport.log"), HasSubstr("gone.ini")) << "where one is told to look";

  ASSERT_EQ(Shell("rm kwimport.log; mkdir kwimport.log"), 0);
  EXPECT_EQ(Migrate("-Q -F old_layouts"), 0) << "without log and backup";
  EXPECT_THAT(folder.Read("kxwserve.ini"), HasSubstr("[Imported-Main]"));
}

TEST_F(Zelmigrate, ThePagesImportAFileThatWasFoundAndShowTheLog) {
  FormUser user(FormUser::Look::kSmallScreen);
  setenv("HOME", folder.Path().c_str(), 1);
  for (const char* subfolder : {"TAVELIN/Office", "TAVELIN/Batch"}) {
    std::filesystem::create_directories(subfolder);
    std::filesystem::copy(OLD_LAYOUTS, subfolder);
  }
  folder.Write("TAVELIN/Batch/batch.id", "");
  folder.Write("TAVELIN/vurived.ini", "");
  const std::string found = folder.Path("TAVELIN/Office/old_layouts.ini");

  const int32_t result = user.Run(Pages, [&] {
    user.Answer();
    EXPECT_THAT(user.Items("The following standard configuration files were found:"),
                testing::ElementsAre(found));
    user.Press("Return");
    EXPECT_EQ(user.Answer().text, "Could not find input file.");
    user.Choose("The following standard configuration files were found:", 0);
    EXPECT_EQ(user.Text("Input File:"), found);
    user.Screenshot("migrate-input");
    user.Press("Return");

    EXPECT_EQ(user.Status(), "Name of output V6 configuration");
    EXPECT_EQ(user.Text("Backup:"), folder.Path("kxwserve.bak"));
    user.Screenshot("migrate-output");
    user.Fill("Backup:", found);
    user.Click("Finish");
    EXPECT_THAT(user.Answer(forms::kNo).text, HasSubstr("No backup made."));
    EXPECT_EQ(user.Status(), "Problem opening files");
    user.Click("Yes");
    EXPECT_FALSE(user.IsEnabled("Backup:"));
    user.Click("Finish");
    EXPECT_EQ(user.Answer().title, "Finished");

    constexpr int kLogLines = 4;
    user.Click("Previous");
    EXPECT_THAT(user.Text(kLogLines), HasSubstr("[Imported-Odd] for GB0 could not be tried"));
    user.Click("Previous");
    EXPECT_THAT(user.Text(kLogLines), HasSubstr("to terminate lines: ';'"));
    EXPECT_TRUE(user.IsInView(kLogLines, user.Selection(kLogLines) + 2)) << "the entry's last line";
    user.Click("Next");
    user.Click("Next");
    EXPECT_EQ(user.Answer(forms::kYes).title, "End of file");
    EXPECT_THAT(user.Text(kLogLines), HasSubstr("This layout includes the Organisation."));
    user.Screenshot("migrate-log");
    user.Click("Done");
  });

  EXPECT_EQ(result, migration::kFinish);
  EXPECT_THAT(folder.Read("kxwserve.ini"), HasSubstr("[Imported-Main]"));
  EXPECT_THAT(folder.Read("kwimport.log"), HasSubstr("(output file not backed up)"));
  EXPECT_EQ(folder.Read("TAVELIN/Office/old_layouts.ini"), folder.Read("old_layouts.ini"));
}

TEST_F(Zelmigrate, ThePagesAskForAnOutputFileAndCanBeLeft) {
  std::filesystem::rename("kxwserve.ini", "other.ini");
  folder.Write("kwimport.log", "of the import before");
  FormUser user(FormUser::Look::kLargeFont);
  const int32_t result = user.Run(Pages, [&] {
    user.Answer();
    EXPECT_THAT(user.EmptyText("The following standard configuration files were found:"),
                HasSubstr("browse"));
    user.Type("old_layouts.ini");
    user.Press("Return");
    EXPECT_EQ(user.Text("Target File:"), "(no file selected)");
    user.Screenshot("migrate-no-output");
    user.Fill("Target File:", "другой.ini");
    user.Click("Back");
    user.Press("Return");
    EXPECT_EQ(user.Text("Target File:"), "другой.ini") << "in the letters of any language";
    user.Click("Browse");
    user.ChooseFile(folder.Path("other.ini"));
    EXPECT_TRUE(user.HasFocus("Target File:"));
    EXPECT_THAT(user.Text("Backup:"), EndsWith("other.bak"));
    user.Press("Alt+B");
    EXPECT_THAT(user.Text("Input File:"), EndsWith("old_layouts.ini"));
    user.Press("Esc");
    user.Answer(forms::kNo);
    EXPECT_TRUE(user.HasFocus("Input File:"));
    user.Click("Cancel");
    EXPECT_EQ(user.Answer(forms::kYes).title, "Quit import utility");
  });
  EXPECT_EQ(result, migration::kAbandon);
  EXPECT_EQ(folder.Read("other.ini"), before);
  EXPECT_EQ(folder.Read("kwimport.log"), "of the import before");
}

}  // namespace
