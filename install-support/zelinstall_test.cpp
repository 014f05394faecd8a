#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <regex>
#include <set>

#include "install-support/testing/test_installer.h"
#include "kernel/files/file.h"
#include "kernel/files/settings_block.h"
#include "kernel/text/text.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class Zelinstall : public TestInstaller {
 protected:
  std::string OutputOf(const std::string& command) const {
    EXPECT_EQ(std::system(("cd '" + folder.Path() + "' && " + command + " >output").c_str()), 0);
    return folder.Read("output");
  }

  // "code|data folder|base folder|flags", with "~" for the test's folder.
  std::string Where(const char* code, bool search = true, const char* subfolder = "") const {
    char found[KXISI_CODE_SIZE], data[KXISI_FOLDER_SIZE], base[KXISI_FOLDER_SIZE];
    int32_t flags;
    const std::string place = folder.Path(subfolder);
    const int32_t status =
        KXIsi_CheckIniForData(place.c_str(), code, search, found, data, base, &flags);
    if (status != 0) return std::to_string(status);
    const std::string answer =
        std::string(found) + "|" + data + "|" + base + "|" + std::to_string(flags);
    return std::regex_replace(answer, std::regex(folder.Path()), "~");
  }
};

std::set<std::string> Names(const std::string& text, const char* pattern) {
  const std::regex name(pattern);
  return {std::sregex_token_iterator(text.begin(), text.end(), name, 1), {}};
}

TEST_F(Zelinstall, ShowsExactlyTheFunctionsOfItsHeaderAndNeedsNoDesktop) {
  const auto declared =
      Names(OutputOf("cat '" ZELINSTALL_HEADER "'"), "\n(?:int32_t|void) (\\w+)\\(");
  EXPECT_EQ(declared.size(), 41u);
  EXPECT_EQ(Names(OutputOf("nm -D --defined-only '" ZELINSTALL "'"), " (\\S+)\n"), declared);
  EXPECT_THAT(OutputOf("ldd '" ZELINSTALL "'"), Not(testing::ContainsRegex("Qt|X11|zelcore")));
}

TEST_F(Zelinstall, ACProgramInstallsADataSetInWhichZelcoreThenFindsAnAddress) {
  const std::string data = CopyData(
      "new data", {"GBR.dts", "GBR.tpx", "GBR.bkx", "GBR.bkb", "GBRNAM.ads", "GBRNAM.bkx"});
  std::filesystem::copy(ZEL_SAMPLE_DATA "/kxwserve.ini", configuration);
  const std::string before = Configured();
  const std::string install = "'" INSTALL_DATA "' kxwserve.ini '" + data + "' 'new data/GBR.dts'";

  folder.Write("installer.ini", "[KXDefault]\nStressFileWrite=1\n");
  EXPECT_EQ(OutputOf(install), "GBR|United Kingdom|15 March 2026|-1013");
  EXPECT_EQ(Configured(), before);

  unsetenv("KXINI");
  folder.Write("new data/GBRNYB.ads", "cut short");
  EXPECT_EQ(OutputOf(install), "GBR|United Kingdom|15 March 2026|-1037");
  EXPECT_EQ(Configured(), before);

  std::filesystem::remove(folder.Path("new data/GBRNYB.ads"));
  EXPECT_EQ(OutputOf(install), "GBR|United Kingdom|15 March 2026|0");
  std::string after = Configured();
  for (const auto& [now, was] : std::vector<std::pair<std::string, std::string>>{
           {"\nInstalledData=GBR," + data, "\nInstalledData=gbr," ZEL_SAMPLE_DATA},
           {"\nAllInstalledData=GBR," + data, ""},
           {"=GBR,United Kingdom,GBR+GBRNAM\n+GBR_0001,", "=GBR,"}}) {
    ASSERT_THAT(after, HasSubstr(now));
    after.replace(after.find(now), now.size(), was);
  }
  EXPECT_EQ(after, before);

  folder.Write("zelcore.ini", "[KXDefault]\nProgDir=.\n[Sample]\nUseLocalComms=Yes\n");
  EXPECT_THAT(OutputOf("'" SHOW_ADDRESSES "' --config zelcore.ini GBR alex sample, 12 high street"),
              HasSubstr("Mr Alex Sample"));
}

TEST_F(Zelinstall, EditsValuesOfSeveralLinesAndLeavesTheRestAlone) {
  const std::string long_line(600, 'x');
  Configure("; A note\nData=GBR,C:\\Data\n+\n+" + long_line + "\n+USA,D:\\Data\nGone=1\n+2\n");
  intptr_t file, settings, other_file, other;
  ASSERT_EQ(KXIsi_IniOpen(&file, &settings, configuration.c_str()), 0);
  EXPECT_EQ(KXIsi_IniOpen(&other_file, &other, configuration.c_str()), KXISI_ERR_FILE_IN_USE);
  EXPECT_NE(KXIsi_IniSave(file, other), 0) << "settings that were never read";
  KXIsi_IniClose(other_file, other);
  auto value = [&](const char* keyword, uint16_t size = 1000) {
    char text[1000] = "stale";
    const int32_t status = KXIsi_IniGetString(settings, "KXDefault", keyword, text, size);
    return status == 0 ? std::string(text) : std::to_string(status) + text;
  };

  EXPECT_EQ(value("Data", 12), "GBR,C:\\Data");
  EXPECT_EQ(value("Absent"), "-8100");
  EXPECT_EQ(KXIsi_IniSetString(settings, "", "Data", "lost"), KXISI_ERR_NOT_POSSIBLE);
  EXPECT_EQ(KXIsi_IniRemoveStrings(settings, "KXDefault", "Data", "usa,d:\\data\nGBR"), 0);
  EXPECT_EQ(value("Data"), "GBR,C:\\Data\n\n" + long_line);
  EXPECT_EQ(KXIsi_IniAddString(settings, "KXDefault", "Data", "gbr,c:\\data\nFRA,E:\nFRA,E:"), 0);
  EXPECT_EQ(value("Data"), "gbr,c:\\data\n" + long_line + "\nFRA,E:");
  EXPECT_EQ(KXIsi_IniAddString(settings, "KXDefault", "Data", long_line.substr(300).c_str()), 0);
  EXPECT_THAT(value("Data"), HasSubstr(long_line)) << "lines are compared whole";
  EXPECT_EQ(KXIsi_IniRemoveStrings(settings, "KXDefault", "Data", value("Data").c_str()), 0);
  EXPECT_EQ(KXIsi_IniDeleteString(settings, "KXDefault", "Gone"), 0);

  ASSERT_EQ(KXIsi_IniOpen(&other_file, &other, folder.Write("b", "[B]\nKey=1\n+2\n").c_str()), 0);
  EXPECT_EQ(KXIsi_IniCopySetting(other, settings, "B", "Key"), 0);
  EXPECT_EQ(KXIsi_IniCopySetting(other, settings, "B", "Absent"), KXISI_ERR_NO_VALUE);
  KXIsi_IniClose(other_file, other);
  EXPECT_EQ(KXIsi_IniCopySetting(other, settings, "B", "Key"), KXISI_ERR_NOT_POSSIBLE);

  EXPECT_THAT(Configured(), HasSubstr("Gone=1"));
  EXPECT_EQ(KXIsi_IniSave(file, settings), 0);
  EXPECT_EQ(Configured(), "; A note\nData=\n[B]\nKey=1\n+2\n");
  KXIsi_IniClose(file, settings);
  EXPECT_THAT(folder.Read("install.log"),
              testing::AllOf(HasSubstr("Replace 0 [gbr,c:\\data]"), HasSubstr("Add 613 [FRA,E:]"),
                             HasSubstr("< KXIsi_IniSave = 0")));
}

TEST_F(Zelinstall, FindsWhereACountrysDataLies) {
  EXPECT_EQ(Where("GBR"), "-1011");
  CopyData("Sets/GBR.200", {"GBR.dts"});
  CopyData("GBR.200x", {"GBR.dts"});
  folder.Write("Sets/USA.rds", "");
  const struct {
    const char* settings;  // "~" is the test's folder
    const char* code;
    const char* answer;
  } cases[] = {
      {"InstalledData=USA,~/Sets", "GBR", "|||0"},
      {"InstalledData=USA,~/Sets", nullptr, "USA|~/Sets|~/Sets|4"},
      {"InstalledData=GBR,~/Sets\n+GBN,~/Sets/GBR.200/", "gbr", "GBN|~/Sets/GBR.200|~/Sets|0"},
      {"InstalledData=GBR,~/GBR.200x\nServerAddress=kxlocal:", "GBR",
       "GBR|~/GBR.200x|~/GBR.200x|0"},
      {"InstalledData=GBR,~/GBR.200x\nAllInstalledCountries=GBR,UK,Sets\\GBR.200\\GBR\nProgDir=~",
       "GBR", "GBR|~/Sets\\GBR.200|Sets|2"},
      {"InstalledData=GBR,Gone\n+GBR,~/GBR.200x", "GBR", "GBR|~/GBR.200x|~/GBR.200x|2"},
      {"InstalledData=GBR,/gone\nServerAddress=KXTCPIP:host", "GBR", "GBR|~/Data|~/Data|1"},
  };
  for (const auto& [settings, code, answer] : cases) {
    Configure(std::regex_replace(settings, std::regex("~"), folder.Path()));
    EXPECT_EQ(Where(code, code != nullptr), answer) << settings;
  }
  folder.Write("Sets/vurived.ini", "");
  std::filesystem::copy(configuration, folder.Path("Sets"));
  EXPECT_EQ(Where("GBR", true, "Sets"), "GBR|~/Data|~/Data|1");
}

TEST_F(Zelinstall, RecordsDataInPlaceOfItsCountrys) {
  const char* path = configuration.c_str();
  EXPECT_EQ(KXIsi_UpdateKxwserveV5(path, "GBR,D:", 1, 1, 0), KXISI_ERR_NO_CONFIGURATION);
  const std::string far = "USA,/" + std::string(2000, 'u');
  Configure("InstalledData=" + far + "\n+\n+gbr,C:\\Old\nAllInstalledData=GBR,D:\n");
  EXPECT_EQ(KXIsi_UpdateKxwserveV5(path, "GBR,D:", 1, 1, 1), KXISI_ERR_NOT_POSSIBLE);
  for (const char* line : {"GBR", "GBR,", "GBRNAM,D:", ",D:"}) {
    EXPECT_EQ(KXIsi_UpdateKxwserveV5(path, line, 1, 1, 0), KXISI_ERR_NOT_POSSIBLE) << line;
    EXPECT_EQ(KXIsi_UpdateKxwserve(folder.Path().c_str(), line), KXISI_ERR_NOT_POSSIBLE) << line;
  }
  EXPECT_EQ(KXIsi_UpdateKxwserveV5(path, "GBR,D:", 1, 1, 0), 0);
  EXPECT_EQ(KXIsi_UpdateKxwserveV5(path, "GBR,E:", 0, 1, 1), 0);
  EXPECT_EQ(Configured(), "InstalledData=GBR,D:\n+" + far +
                              "\nAllInstalledData=GBR,E:\n+GBR,D:\n+GBR,D:\n"
                              "NewInstalledData=GBR,E:\n");
}

TEST_F(Zelinstall, InstallersThatRunAtTheSameTimeKeepEachOthersLines) {
  constexpr int kSets = 20;
  Configure("");
  std::vector<pid_t> installers;
  for (const char* name : {"A%02d,/srv", "B%02d,/srv"}) {
    installers.push_back(fork());
    if (installers.back() != 0) continue;
    int status = 0;
    for (int set = 0; set < kSets && status == 0; ++set) {
      const std::string line = kernel::Format(name, set);
      status = KXIsi_UpdateKxwserveV5(configuration.c_str(), line.c_str(), 1, 1, 0);
    }
    _exit(status != 0);
  }
  for (const pid_t installer : installers) {
    int status;
    ASSERT_EQ(waitpid(installer, &status, 0), installer);
    EXPECT_EQ(status, 0);
  }
  // Each line stands in the list of data in use and in that of all data.
  EXPECT_EQ(std::ranges::count(Configured(), ','), 4 * kSets);
}

TEST_F(Zelinstall, RecordsCountriesAndTurnsThemIntoDataAndMappings) {
  const char *path = configuration.c_str(), *place = folder.Path().c_str();
  Configure("DataMappings=Kept\n");
  EXPECT_EQ(KXIsi_IsISOPresent("GBR", place), 1);
  EXPECT_EQ(KXIsi_InstCtryToDataMap(path), 0);
  EXPECT_EQ(Configured(), "DataMappings=Kept\n");

  // The new line is the beginning of the old one, which must stay on record all the same.
  Configure("InstalledCountries=GBR,UK,/d/GBR2\n+USA,US,/u/USA\n");
  EXPECT_EQ(KXIsi_UpdateKxwserve(place, "GBR,UK,/d/GBR"), 0);
  EXPECT_EQ(Configured(),
            "InstalledCountries=GBR,UK,/d/GBR\n+USA,US,/u/USA\n"
            "AllInstalledCountries=GBR,UK,/d/GBR2\n+GBR,UK,/d/GBR\n");

  Configure("ServerAddress=kxlocal:\nInstalledCountries=USA,US,/u/USA\n");
  EXPECT_NE(KXIsi_IsISOPresent("GB", place), 0);
  EXPECT_EQ(KXIsi_UpdateKxwserve(place, "GBR,UK,/d/GBR"), 0);
  EXPECT_THAT(Configured(), HasSubstr("\nInstalledCountries=USA,US,/u/USA\n"
                                      "NewInstalledCountries=USA,US,/u/USA\n+GBR,UK,/d/GBR\n"));
  EXPECT_EQ(KXIsi_IsISOPresent("gb", place), 0);

  const std::string countries = "InstalledCountries=GBR,A,/a/GBR\n+GBN,B,/b/GBR\n+GBR,C,/c/GBR\n";
  Configure(countries + "InstalledData=\n+usa,/u\n+USA,/U\nAllInstalledCountries=USN,US,/u/USA\n");
  EXPECT_EQ(KXIsi_InstalledCountriesToData(path), 0);
  EXPECT_EQ(KXIsi_InstCtryToDataMap(path), 0);
  EXPECT_EQ(Configured(), countries +
                              "InstalledData=usa,/u\n+GBR,/a\nAllInstalledCountries=USN,US,/u/USA\n"
                              "AllInstalledData=USA,/u\n"
                              "DataMappings=GBR_0001,A,GBR\n+GBN,B,GBR+GBRNAM\n+GBR,C,GBR\n");
}

TEST_F(Zelinstall, AddsAMappingAndKeepsTheOthersToTheLetter) {
  // With the list of the dead single line would not search the map, and the names are not
  // Britain's.
  const std::string data =
      CopyData("data", {"GBR.dts", "GBRNYB.ads", "GBRNAM.ads", "GBRMOR.ads", "USANAM.ads"});
  folder.Write("data/GBROLD.ads", KXMakeSettingsBlock("[KXDefault]\nDate=15/03/2006\n", 0));
  const std::string others = ", Spaced ,GBR+" + std::string(300, 'S') + "\n+GBR_0001,B,GBR\n+odd\n";
  Configure("DataMappings=GBR" + others);
  auto add = [&](const char* code, const char* name) {
    return KXIsi_UpdateDataMappings(configuration.c_str(), code, data.c_str(), "", name);
  };

  EXPECT_EQ(add("USA", ""), KXISI_ERR_FILE_NOT_FOUND);
  EXPECT_EQ(add("GBR", "Kingdom, United"), KXISI_ERR_NOT_POSSIBLE);
  EXPECT_EQ(Configured(), "DataMappings=GBR" + others);
  for (const char* run : {"broken off after this step", "run again"}) {
    EXPECT_EQ(add("GBR", ""), 0);
    EXPECT_EQ(Configured(), "DataMappings=GBR,GBR data,GBR+GBRNAM+GBRNYB\n+GBR_0002" + others)
        << run;
  }
}

TEST_F(Zelinstall, TheReleaseInUseStaysSearchableWhileANewOneWithMoreSetsWaits) {
  const std::string in_use = CopyData("GBR.200", {"GBR.dts", "GBRNAM.ads"});
  const std::string next = CopyData("GBR.201", {"GBR.dts", "GBRNAM.ads", "GBRNYB.ads"});
  for (const bool waits : {true, false}) {
    Configure("InstalledData=GBR," + in_use + "\n");
    EXPECT_EQ(
        KXIsi_UpdateKxwserveV5(configuration.c_str(), ("GBR," + next).c_str(), !waits, 1, waits),
        0);
    EXPECT_EQ(KXIsi_UpdateDataMappings(configuration.c_str(), "GBR", next.c_str(), "", ""), 0);
    EXPECT_THAT(Configured(), HasSubstr(waits ? "GBR+GBRNAM\n" : "GBR+GBRNAM+GBRNYB\n"));
  }
}

TEST_F(Zelinstall, TellsWhatADataFileHolds) {
  const std::string file = CopyData("data", {"GBR.dts"}) + "/GBR.dts";
  char code[KXISI_CODE_SIZE], name[KXISI_NAME_SIZE], date[KXISI_DATE_SIZE], value[KXISI_VALUE_SIZE];
  EXPECT_EQ(KXIsi_DataVintage(date, file.c_str(), nullptr), 0);
  EXPECT_STREQ(date, "15/03/2026");
  EXPECT_EQ(KXIsi_FileLoadIni(code, name, date, file.c_str(), "33"), 0);
  EXPECT_EQ(std::string(code) + "|" + name + "|" + date, "GBR|Royaume-Uni|15 mars 2026");
  EXPECT_EQ(KXIsi_GetIniString(file.c_str(), "GBR", "CountryName", "49", value), 0);
  EXPECT_STREQ(value, "United Kingdom");
  EXPECT_EQ(KXIsi_GetIniString(file.c_str(), "GBR", "CountryName", "none", value), -1000);

  const std::string old =
      folder.Write("GBX.dts", KXMakeSettingsBlock("[KXDefault]\nDate=15/03/2006 Release 2\n", 0));
  EXPECT_EQ(KXIsi_FileLoadIni(code, name, date, old.c_str(), "44"), KXISI_ERR_OTHER_RELEASE);
  EXPECT_STREQ(name, "Royaume-Uni");
  KXIsi_Shutdown();
  KXIsi_Startup();
  EXPECT_EQ(KXIsi_FileLoadIni(code, name, date, old.c_str(), "44"), 0);
  EXPECT_EQ(std::string(code) + "|" + name + "|" + date, "GBX||15 March 2006 (Release 2)");

  KXIsi_FormatDateShortToLong(date, "1/2/2006", "44");
  for (const char* wrong : {"15/3", "15/3/26", "31/2/2026", "1/13/2026", "1/2/67562"}) {
    KXIsi_FormatDateShortToLong(date, wrong, "44");
  }
  EXPECT_STREQ(date, "01 February 2006");
}

TEST_F(Zelinstall, NamesAMissingFileAndHasATextForEachOfItsCodes) {
  char text[256];
  EXPECT_EQ(KXIsi_DataVintage(text, folder.Path("gone.dts").c_str(), nullptr),
            KXISI_ERR_FILE_NOT_FOUND);
  intptr_t file, settings;
  EXPECT_EQ(KXIsi_IniOpen(&file, &settings, folder.Path("gone.ini").c_str()),
            KXISI_ERR_FILE_NOT_FOUND);
  KXIsi_IniClose(file, settings);
  const std::string data = CopyData("data", {"GBR.dts", "GBRTEL.kfx"});
  Configure("DataMappings=GBS,All,GBR+GBRTEL+GBRNAM\n+USN,Names,USA+USANAM\n");
  EXPECT_EQ(KXIsi_UpdateKxwserveV5(configuration.c_str(), ("GBR," + data).c_str(), 1, 1, 0), 0);
  std::string history;
  for (int i = 0; KXErrorHistory(1, i, text, sizeof text) == 0; ++i) history += text;
  EXPECT_THAT(history, testing::AllOf(HasSubstr("gone.dts"), HasSubstr("gone.ini"),
                                      HasSubstr("GBRNAM.ads or .kfx at " + data),
                                      Not(HasSubstr("GBRTEL")), Not(HasSubstr("USANAM"))));
  for (const int32_t code : {KXISI_ERR_BAD_LINE, KXISI_ERR_NO_INTERCEPT, KXISI_ERR_NO_VALUE}) {
    KXErrorMessage(code, text, sizeof text);
    EXPECT_THAT(text, Not(HasSubstr(std::to_string(code))));
  }
}

TEST_F(Zelinstall, SumsTheSizesOfNamedFiles) {
  Configure(
      "Files=A,B,C:\\Data\\GBR.tpx,2047\n+A,B,/d/gbr.tpx.001,5000000000\n+A,B,/d/USA.tpx,4096\n"
      "Bad=A,B,/d/GBR.tpx,2048\n+A,B,GBR.tpx,2048\n");
  int32_t total;
  EXPECT_EQ(KXIsi_GetTotalFileSize(configuration.c_str(), "Files", "X\nGBR.tpx", &total), 0);
  EXPECT_EQ(total, 1 + 4882812);
  EXPECT_EQ(KXIsi_GetTotalFileSize(configuration.c_str(), "Bad", "GBR.tpx", &total), -1);
  EXPECT_EQ(total, 2);
}

TEST_F(Zelinstall, AFileThatIsBeingReadIsNotWriteable) {
  Configure("");
  EXPECT_EQ(KXIsi_FileWriteable(configuration.c_str()), 0);
  KXFileHandle handle;
  ASSERT_EQ(KXFileOpen(nullptr, nullptr, configuration.c_str(), nullptr, kFileRead, &handle), 0);
  const kernel::File reader(handle);
  EXPECT_EQ(KXIsi_FileWriteable(configuration.c_str()), KXISI_ERR_FILE_IN_USE);
}

TEST_F(Zelinstall, GivesItsTextsInEnglishWhereThereIsNoTranslation) {
  char text[8];
  EXPECT_EQ(KXIsi_ResSelectLang("49"), 0);
  EXPECT_EQ(KXIsi_ResGetString("KIRES_STR_WDI", 2101, text, 5), 0);
  EXPECT_STREQ(text, "%s d");
  EXPECT_EQ(KXIsi_ResGetString("KIRES_STR_WDI", 1, text, sizeof text), KXISI_ERR_NO_TEXT);
  EXPECT_EQ(KXIsi_ResGetString("Other", 2101, text, sizeof text), KXISI_ERR_NO_TEXT);
}

TEST_F(Zelinstall, CatchesCancelAndPassesEverythingElseOn) {
  const KXIsiWindowProcedure own = [](KXIsiWindow*, uint32_t, uintptr_t, intptr_t) -> intptr_t {
    return 7;
  };
  KXIsiWindow window{own};
  const auto handle = reinterpret_cast<intptr_t>(&window);
  EXPECT_EQ(KXIsi_StopWindowIntercept(), KXISI_ERR_NO_INTERCEPT);
  EXPECT_EQ(KXIsi_StartWindowIntercept(0), KXISI_ERR_NOT_POSSIBLE);
  ASSERT_EQ(KXIsi_StartWindowIntercept(handle), 0);
  EXPECT_EQ(window.procedure(&window, KXISI_MESSAGE_COMMAND, 0x10002, 0), 7);
  EXPECT_EQ(KXIsi_GetCancelState(), 0);
  EXPECT_EQ(window.procedure(&window, KXISI_MESSAGE_COMMAND, KXISI_COMMAND_CANCEL, 0), 0);
  EXPECT_EQ(KXIsi_StartWindowIntercept(handle), KXISI_ERR_NOT_POSSIBLE);
  EXPECT_EQ(KXIsi_StopWindowIntercept(), 1);
  EXPECT_EQ(KXIsi_GetCancelState(), 0);
  EXPECT_EQ(window.procedure, own);

  ASSERT_EQ(KXIsi_StartWindowIntercept(handle), 0);
  window.procedure = nullptr;
  EXPECT_EQ(KXIsi_StopWindowIntercept(), KXISI_ERR_NOT_POSSIBLE);
  EXPECT_EQ(window.procedure, own);
}

TEST_F(Zelinstall, TheUninstallerRunsOnlyAProgramNamedByItsWholePath) {
  for (const char* program : {"my tool", "kwmisin"}) {
    folder.Write(program, "#!/bin/sh\nsleep 0.1\nprintf '%s ' \"${0##*/}\" \"$@\"\n");
    std::filesystem::permissions(folder.Path(program), std::filesystem::perms::owner_all);
  }
  const std::pair<const char*, const char*> cases[] = {
      {"no-file \"-f$PWD/my tool.log\"", "my tool -quiet -remove 0"},
      {"\"-f\\\"$PWD/my tool.log\\\"\"", "my tool -quiet -remove 0"},
      {"-force \"-f$PWD/my tool.log\"", "my tool -quiet -remove 0"},
      {"-f \"$PWD/my tool.log\"", "my tool -quiet -remove 0"},
      {"-f$PWD/gone.log", "kwmisin -errmsg:a 0"},
      {"-f$PWD/gone/gone.log", "-1028"},
      {"'-fmy tool.log'", "-1"},
      {"-f/ab", "-1"},
      {"", "-1"},
  };
  for (const auto& [arguments, output] : cases) {
    EXPECT_EQ(OutputOf(std::string("PATH=$PWD:$PATH '" INSTALL_DATA "' ") + arguments), output);
  }
}

}  // namespace
