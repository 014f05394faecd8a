// What settings, the environment and the installed data change for a caller of the library.
#include <filesystem>
#include <optional>

#include "api/pool/ticks.h"
#include "api/testing/test_caller.h"
#include "api/workers.h"
#include "engine/transport/testing/test_port.h"
#include "kernel/text/text.h"
#include "samples/testing/running_server.h"

namespace api {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Ne;
using testing::SizeIs;
using testing::StartsWith;

// A kxwserve.ini of its own for three of the samples. The library finds it when its
// configuration names no ProgDir.
class OwnInstallation {
 public:
  // The given text follows straight after the InstalledData list, inside [KXDefault]. One that
  // begins with "+lpg," therefore adds to that list, and one that begins with "DataMappings="
  // starts the next key.
  explicit OwnInstallation(const std::string& settings) {
    folder_.Write("kxwserve.ini", "[KXDefault]\nInstalledData=gbr," ZEL_SAMPLE_DATA
                                  "\n+can," ZEL_SAMPLE_DATA "\n+aus," ZEL_SAMPLE_DATA "\n" +
                                      settings);
    setenv("KXWSERVE", folder_.Path().c_str(), 1);
  }
  // Clears the variable and does not bring back an earlier value, so two such objects cannot be
  // nested. Tests declare theirs before the TestConfiguration, which then shuts the library down
  // while the variable is still set.
  ~OwnInstallation() { unsetenv("KXWSERVE"); }

 private:
  const TestFolder folder_;
};

const std::string kTwoMaps = "DataMappings=CAN,Canada,CAN\n+GBR,United Kingdom,GBR\n";

// The relative name is valid only while the test's folder is the current directory. The first
// search comes after the change back, so it has to work without "./test.ini" leading to the file.
TEST(Settings, AreFoundAgainAfterTheHostHasChangedItsDirectory) {
  const TestConfiguration configuration;
  const auto before = std::filesystem::current_path();
  int32_t handle = 0;
  std::filesystem::current_path(configuration.folder.Path());
  // EXPECT and not ASSERT: a return at this point would leave the directory changed for the tests
  // that follow in this process.
  EXPECT_EQ(KX_Open("./test.ini", "Test", &handle), 0);
  std::filesystem::current_path(before);

  EXPECT_EQ(KX_Search(handle, "high street"), 0) << Errors();
  EXPECT_EQ(KX_EndSearch(handle), 0);
  AdvanceClock(3600000);
  EXPECT_EQ(KX_GetDataCount(handle, nullptr), 0) << Errors();
}

// Five different data sets are asked for with room for three connections, so the pool cannot keep
// one for each. GBR comes back at the end, after the four others have had their turn.
TEST(Settings, AFullPoolOfIdleConnectionsServesOtherDataAfterHeavyWork) {
  for (const int32_t engine : {KX_ENGINE_BATCH, KX_ENGINE_SINGLE_LINE}) {
    const TestConfiguration configuration("MaxConnections=3\n");
    const TestCaller caller(configuration, "GBR", engine);
    ASSERT_EQ(KX_SetEngineOption(caller, KX_OPTION_STATELESS, engine != KX_ENGINE_BATCH), 0);
    for (const char* data : {"GBR", "IRL", "AUS", "NZG", "DEU", "GBR"}) {
      ASSERT_EQ(KX_SetActiveData(caller, data), 0);
      EXPECT_EQ(KX_Search(caller, kHighStreetSearch), 0) << data << " with engine " << engine;
    }
  }
}

// The clock moves by 7 * 3600000 = 25200000, less than the cycle of 86400000, so no refresh is due
// when USA and AUS are first asked for. Only GBR has been searched until then.
TEST(Settings, DataThatNobodyUsesOutlastALongRefreshCycle) {
  const TestConfiguration configuration(
      "DataRefreshCycleTime=86400000\nBackgroundThreads=No\nConnectionLingerTime=0\n");
  const TestCaller caller(configuration);
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
  AdvanceClock(7 * 3600000);
  for (const char* data : {"USA", "AUS"}) {
    ASSERT_EQ(KX_SetActiveData(caller, data), 0);
    EXPECT_EQ(KX_Search(caller, "main st"), 0) << data;
  }
}

TEST(Settings, SpottingDoesNotStumbleOverFirstDataThatRefuseBatches) {
  const OwnInstallation installation(kTwoMaps);
  // The empty second argument takes the place of kSamples, so no ProgDir is written and the
  // library turns to the folder in KXWSERVE.
  const TestConfiguration configuration("CountryBase=GBR\n", "");
  const TestCaller caller(configuration, "SPOT", KX_ENGINE_BATCH);
  EXPECT_EQ(caller.State(), KX_STATE_NO_SEARCH);
  EXPECT_EQ(KX_GetLayoutCount(caller, nullptr), 0) << Errors();
}

TEST(Settings, WithoutACountryFileOnlyTheBatchEngineIsMissing) {
  // Declared first so that it outlives the configuration that names it as ProgDir. It stays empty,
  // and the data come from the installation instead.
  const TestFolder no_country_file;
  const OwnInstallation installation(kTwoMaps);
  const TestConfiguration configuration({}, "ProgDir=" + no_country_file.Path() + "\n");
  const TestCaller caller(configuration);
  EXPECT_THAT(caller.Find(kHighStreetSearch), HasSubstr("12 High Street"));
  ASSERT_EQ(KX_SetEngine(caller, KX_ENGINE_BATCH), 0);
  for (const char* data : {"GBR", "SPOT"}) {
    ASSERT_EQ(KX_SetActiveData(caller, data), 0);
    EXPECT_EQ(KX_Search(caller, kHighStreetSearch), KX_ERR_NO_COUNTRY_FILE) << data;
  }
}

TEST(Settings, ALayoutThatNobodyChoseDoesNotFollowToOtherData) {
  // The layout's keys carry the prefix GBR, so this text describes a layout for GBR and none for
  // CAN. The caller sets no layout, and its first search must not tie it to the one that served
  // GBR.
  const OwnInstallation installation(kTwoMaps + "GBRAddressLineCount=1\nGBRAddressLine1=W99,...\n");
  const TestConfiguration configuration({}, "");
  const TestCaller caller(configuration);
  EXPECT_THAT(caller.Find(kHighStreetSearch), HasSubstr("12 High Street, Anytown"));
  ASSERT_EQ(KX_SetActiveData(caller, "CAN"), 0);
  EXPECT_EQ(KX_Search(caller, "main"), 0) << Errors();
}

TEST(Settings, AMonikerFindsAMapWhoseNameIsLongerThanItsCode) {
  // The map's identifier GBR_1 is longer than GBR, the code of the data behind it, so the moniker
  // has to lead back to the map and not merely to the data.
  const OwnInstallation installation("DataMappings=CAN,Canada,CAN\n+GBR_1,United Kingdom,GBR\n");
  const TestConfiguration configuration({}, "");
  const TestCaller first(configuration, "GBR_1"), second(configuration, "CAN");
  ASSERT_EQ(KX_SetEngineOption(first, KX_OPTION_STATELESS, 1), 0);
  first.Type(kHighStreetSearch);
  EXPECT_THAT(second.Restore(first.Detail(0, KX_DETAIL_MONIKER)),
              ElementsAre(HasSubstr("12 High")));
  EXPECT_EQ(second.ActiveData(), "GBR_1");
}

TEST(Settings, ASecondBaseSetMayBringItsNames) {
  const OwnInstallation installation("+lpg," ZEL_SAMPLE_DATA
                                     "\nDataMappings=LGN,Local and national,LPG+GBR+GBRNAM\n");
  const TestConfiguration configuration({}, "");
  const TestCaller caller(configuration, "LGN");
  EXPECT_THAT(caller.Find("7 station road, anytown"), HasSubstr("7 Station Road"));
}

TEST(Settings, AServerWithoutDataMapsIsGivenThoseOfTheCaller) {
  const OwnInstallation installation("");
  for (const std::string section : {"[KXDefault]", "[Merrow Batch Session]"}) {
    const TestConfiguration configuration({}, "");
    // Replaces the file before the caller opens it, so the library sees only this text. It has no
    // [Test], the section that TestCaller asks for, and the map must be found all the same.
    configuration.folder.Write("test.ini", section + "\nDataMappings=OWN,Our own,GBR\n");
    const TestCaller caller(configuration, "OWN");
    EXPECT_THAT(caller.Find(kHighStreetSearch), HasSubstr("12 High Street")) << section;
  }
}

TEST(Settings, AnEntryIsRestoredByTypedownWhereTheDataHaveNoSingleLine) {
  const TestConfiguration configuration;
  const TestCaller first(configuration, "GBS", KX_ENGINE_TYPEDOWN), second(configuration);
  int32_t has_single_line = 1;
  ASSERT_EQ(KX_SetEngineOption(first, KX_OPTION_STATELESS, 1), 0);
  ASSERT_EQ(KX_GetEngineStatus(first, KX_ENGINE_SINGLE_LINE, &has_single_line), 0);
  ASSERT_EQ(has_single_line, 0);
  // Narrows down by town and then by street, stepping into the first entry each time; "12" then
  // picks the house. The second caller starts on GBR and must end up with the same lines.
  for (const char* text : {"anyt", "high"}) {
    first.Type(text);
    first.StepIn();
  }
  first.Type("12");
  EXPECT_THAT(second.Restore(first.Detail(0, KX_DETAIL_MONIKER)), SizeIs(1));
  EXPECT_EQ(second.Lines(), first.Lines());
}

TEST(Settings, ADataSetSaysWhichEnginesItHasWhicheverIsChosen) {
  const TestConfiguration configuration;
  // The constructor chooses the engine before the data, so an engine that GBS lacks can be set
  // without an error. The answers must follow the data and not this choice.
  const TestCaller caller(configuration, "GBS", KX_ENGINE_SINGLE_LINE);
  for (const auto& [engine, expected] :
       {std::pair(KX_ENGINE_SINGLE_LINE, 0), {KX_ENGINE_TYPEDOWN, 1}}) {
    int32_t available = -1;
    EXPECT_EQ(KX_GetEngineStatus(caller, engine, &available), 0);
    EXPECT_EQ(available, expected) << engine;
  }
}

TEST(Settings, AnEngineWhoseFileIsMissingIsSaidToBeMissingAndTheOthersGoOn) {
  const TestFolder incomplete;
  // With LUX.bkx left out, the data can still be made active and typedown stays available. The
  // single line search fails, and its error names the file.
  for (const char* file : {"LUX.dts", "LUX.tpx"}) {
    std::filesystem::copy(std::filesystem::path(ZEL_SAMPLE_DATA) / file, incomplete.Path());
  }
  const OwnInstallation installation("+lux," + incomplete.Path() +
                                     "\nDataMappings=LUX,Luxembourg,LUX\n");
  const TestConfiguration configuration({}, "");
  const TestCaller caller(configuration, "LUX", KX_ENGINE_SINGLE_LINE);
  for (const auto& [engine, expected] :
       {std::pair(KX_ENGINE_SINGLE_LINE, 0), {KX_ENGINE_TYPEDOWN, 1}}) {
    int32_t available = -1;
    EXPECT_EQ(KX_GetEngineStatus(caller, engine, &available), 0);
    EXPECT_EQ(available, expected) << engine;
  }
  EXPECT_EQ(KX_Search(caller, "grand rue"), KX_ERR_DATA_UNAVAILABLE);
  EXPECT_THAT(Errors(), HasSubstr("LUX.bkx"));
}

TEST(Settings, AFlatListOfVerificationCanBeCutToTheMostMatches) {
  const TestConfiguration configuration("SLMaxMatches=3\nVerOverrideMaxMatches=Yes\n");
  const TestCaller caller(configuration, "GBR", KX_ENGINE_VERIFICATION);
  ASSERT_EQ(KX_SetEngineOption(caller, KX_OPTION_FLATTEN, 1), 0);
  EXPECT_THAT(caller.Type("High Street|Anytown"), SizeIs(3));
  EXPECT_EQ(caller.Status(KX_STATUS_CONTINUE_TYPING), 1);
}

TEST(Settings, ACustomersTextStaysWithItsInstance) {
  const OwnInstallation installation(
      "DataMappings=AUS,Australia,AUS\nAddressLineCount=1\nAddressLine1=W70,AUSBAR.Ext67\n");
  const TestConfiguration of_customer("CustomerInformation=No 4711\n", ""), configuration({}, "");
  const TestCaller first(of_customer, "AUS"), second(configuration, "AUS");
  // The order second, first, second matters: the last search shows that the other instance's text
  // has not stayed behind. "Ext67=13" is the label Ext67 and the start of a value that both have
  // in common.
  const std::string plain_barcode = second.Find("3 high street, sampleton");
  ASSERT_THAT(plain_barcode, StartsWith("Ext67=13"));
  EXPECT_THAT(first.Find("3 high street, sampleton"),
              AllOf(StartsWith("Ext67=13"), Ne(plain_barcode)));
  EXPECT_EQ(second.Find("3 high street, sampleton"), plain_barcode);
}

TEST(Settings, ACustomersTextIsNoMarkOfAMatch) {
  const OwnInstallation installation(
      "DataMappings=CAN,Canada,CAN\nAddressLineCount=1\nAddressLine1=W9,CANVMA.RSMatched\n");
  const TestConfiguration of_customer("CustomerInformation=FFFFFFFF\n", ""), configuration({}, "");
  const TestCaller with(of_customer, "CAN"), without(configuration, "CAN");
  constexpr char kSearch[] = "7 lakeshore dr, sampleville";
  EXPECT_EQ(with.Find(kSearch), without.Find(kSearch));
}

TEST(Settings, TheLogTellsWhatPeopleSearchForFromLevelThreeOn) {
  constexpr char kTyped[] = "samplebury 960107";
  for (const char level : {'2', '3'}) {
    const TestConfiguration configuration(
        {}, std::string(TestConfiguration::kSamples) + "ComponentLog=*," + level + "\n");
    for (const int32_t engine : {KX_ENGINE_SINGLE_LINE, KX_ENGINE_TYPEDOWN, KX_ENGINE_VERIFICATION,
                                 KX_ENGINE_KEY_FINDER, KX_ENGINE_SAGORA}) {
      const TestCaller caller(configuration, "GBR", engine);
      (void)KX_Search(caller, kTyped);
    }
    KX_Shutdown();
    const std::string log = kernel::Lower(configuration.Log());
    // Holds at both levels and so shows that a log was written at all; without it, an empty log
    // would pass as level 2.
    EXPECT_THAT(log, HasSubstr("new connection"));
    // Either half of the typed text counts as a trace of it: at level 2 neither may appear, at
    // level 3 at least one must.
    EXPECT_EQ(log.find("samplebury") != log.npos || log.find("960107") != log.npos, level == '3');
  }
}

TEST(SettingsThreads, TheEnvironmentNamesTheServersWhenTheSettingsDoNot) {
  const TestPort dead, alive;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  // Has to be set before the caller opens its instance. The dead server stands first, so the
  // search has to go on to the second, and the comma at the end must not count as a third server.
  setenv("KXServerList", (dead.Address() + ", " + alive.Address() + ",").c_str(), 1);
  const RunningServer server(alive.Place());
  const TestConfiguration configuration("SystemPrefix=SYS\n");
  const TestCaller caller(configuration);
  // Cleared before the first search: the instance must have taken the list over when it was
  // opened.
  unsetenv("KXServerList");
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
  EXPECT_THAT(caller.Type("SYS:ServerList"), ElementsAre(dead.Address(), alive.Address()));
}

TEST(SettingsThreads, ACallerElsewhereReadsWhichFileIsMissing) {
  const TestFolder incomplete;
  for (const char* file : {"LUX.dts", "LUX.tpx"}) {
    std::filesystem::copy(std::filesystem::path(ZEL_SAMPLE_DATA) / file, incomplete.Path());
  }
  const OwnInstallation installation("+lux," + incomplete.Path() + "\n+nld," + incomplete.Path() +
                                     "\nDataMappings=LUX,Luxembourg,LUX\n+NLD,Netherlands,NLD\n");
  const TestPort port;
  std::optional<RunningServer> server(std::in_place, port.Place());
  const TestConfiguration configuration("ServerAddress=" + port.Address() + "\n");
  const TestCaller caller(configuration, "LUX", KX_ENGINE_SINGLE_LINE);
  EXPECT_EQ(KX_Search(caller, "grand rue"), KX_ERR_DATA_UNAVAILABLE);
  EXPECT_THAT(Errors(), HasSubstr("File not found (LUX.bkx at "));

  server.reset();  // an answer that nobody waits for
  EXPECT_EQ(KX_SetActiveData(caller, "NLD"), KX_ERR_DATA_UNAVAILABLE);
  EXPECT_THAT(Errors(), HasSubstr("File not found (nld.tpx at "));
}

TEST(SettingsThreads, AServerThatCanSearchNothingNamesItsConfiguration) {
  // The section name ends [KXDefault], so InstalledData still stands there but the maps do not.
  const OwnInstallation installation("[Misspelt]\n" + kTwoMaps);
  const TestPort port;
  testing::internal::CaptureStderr();
  { const RunningServer server(port.Place()); }
  // The block before this has already destroyed the server, so what it wrote until its end is in
  // the captured text.
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::ContainsRegex("no line of DataMappings in /.*/kxwserve.ini"));
}

}  // namespace
}  // namespace api
