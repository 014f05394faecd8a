/*
 * Takes the data environment through building, refreshing, replacing and stopping, and checks what
 * its holders see meanwhile. Each test has a TestInstallation of its own, builds through HKSInit
 * or HKSRefreshDataEnvironment, and then looks at the environment acquired, the log or the error.
 * The current environment belongs to the whole process, so the order of calls matters: HKSInit
 * leaves an existing one alone, and an edited kxwserve.ini takes effect with a refresh. Where a
 * test compares environments themselves, equal pointers mean that the old one was kept.
 */
#include "engine/transport/housekeeping/environment.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <set>
#include <thread>

#include "engine/transport/housekeeping/testing/test_installation.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/program/language.h"
#include "kernel/thread.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// "GBN With names: GBR GBRNAM GBRMPS"
std::vector<std::string> Maps(const HKSDataEnvironment& environment) {
  std::vector<std::string> maps;
  for (const HKDataMap_t& map : environment.maps) {
    std::string text = map.name + " " + map.description + ": " + map.base->name;
    // The lists are written by role, not in the order of the DataMappings line: GBRTEL+GBRNAM+GBR
    // comes out as "GBR GBRNAM GBRTEL", with the base first.
    for (const HKHSetList* list : {&map.subsidiary, &map.additional, &map.key_finders}) {
      for (const HKHDataSet* set : *list) text += " " + set->name;
    }
    maps.push_back(std::move(text));
  }
  return maps;
}

// The result of the search is dereferenced unchecked, so the environment must hold GBR as a base
// set.
std::string InstalledRelease(const HKSDataEnvironment& environment) {
  return HKHFindDataSetInList("GBR", HKHDataSet::kBase, environment.sets)->date_text;
}

TEST(Environment, GroupsWhatIsInstalledAndPassesOverWhatIsNot) {
  TestInstallation installation;
  ASSERT_EQ(HKSInit(), 0);
  auto environment = HKSAcquireDataEnvironment();
  EXPECT_THAT(Maps(*environment),
              ElementsAre("GBR Great Britain: GBR", "GBN With names: GBR GBRNAM GBRMPS",
                          "LPG Local and national: LP1 GBR", "USA United States: USA USANAM"));
  const std::string log = installation.kernel.Log();
  EXPECT_THAT(log, HasSubstr("nofile.tpx at " + installation.folder.Path("none")));
  EXPECT_THAT(log, HasSubstr("InstalledData is incorrect or missing: 'badline'"));
  EXPECT_THAT(log, HasSubstr("Invalid DataMappings line 'BAD,Broken'"));

  // Anybody may ask for refreshes. A new start tells everything.
  ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
  // The complaints already made are remembered from one refresh to the next, so an unchanged file
  // adds nothing to the log.
  EXPECT_EQ(installation.kernel.Log(), log);
  // Without the stop, HKSInit would find an environment and return at once. With it, HKSInit
  // forgets the earlier complaints and builds again, which writes the same text a second time.
  HKSStop();
  ASSERT_EQ(HKSInit(), 0);
  EXPECT_EQ(installation.kernel.Log(), log + log);
  // The usa line lacks its "+" and so belongs to no key, and the "+tst" after it has no key to
  // continue either. Both are named as stray, while the note is not.
  installation.Configure(
      "[KXDefault]\nInstalledData=gbr,DATA/gbr1\nusa,DATA/usa\n+tst,DATA/tst\n"
      "DataMappings=GBR,,GBR\n; A note.\n+NEW\n");
  ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
  // The log holds the same text twice by now, so the cut leaves what this last refresh has added.
  const std::string news = installation.kernel.Log().substr(2 * log.size());
  EXPECT_THAT(news, HasSubstr("Invalid DataMappings line 'NEW'"));
  EXPECT_THAT(news, AllOf(HasSubstr("passed over: usa,"), HasSubstr("passed over: +tst,"),
                          Not(HasSubstr("note"))));
}

TEST(Environment, NamesMapsInTheLanguageOfTheBuild) {
  TestInstallation installation;
  KXSetLanguage(33);
  ASSERT_EQ(HKSInit(), 0);
  EXPECT_EQ(HKSAcquireDataEnvironment()->maps[0].description, "Royaume-Uni");
  // An environment never changes, so its descriptions stay in the language of its build until a
  // refresh makes another.
  KXSetLanguage(49);
  ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
  EXPECT_EQ(HKSAcquireDataEnvironment()->maps[0].description, "United Kingdom");
}

// Every line but the last is refused for its own reason and leaves the others alone.
TEST(Environment, SaysWhyALineGivesNoMap) {
  // A null reason marks the row that does give a map. It is written "tel" but becomes TEL, which
  // is why the row after it counts as a duplicate.
  const struct {
    const char* line;
    const char* reason;
  } cases[] = {
      {"A,Unknown,GBR+NONE", "Unable to locate data set 'NONE' for data map 'A'"},
      {"A,Unknown,GBR+NONE", "(NONE.ads or .kfx at "},
      {"B,Not in step,GBR+USA",
       "Unable to add Subsidiary set 'USA' to data mapping 'B' (Dual Search Files out of sync or "
       "unavailable)"},
      {"C,Addenza,GBR+GBRDEM", "Addenza set 'GBRDEM' is not valid to be added to data mapping 'C'"},
      {"D,No base,GBRNAM", "Data mapping 'D' does not include a base data set"},
      {"E,Twice,GBR+GBRNAM+gbrnam", "Unable to add ADS set 'GBRNAM' to data mapping 'E'"},
      {"tel,With telephone numbers,GBRTEL+GBRNAM+GBR", nullptr},
      {"TEL,Again,GBR", "Duplicate data map (TEL) already specified"},
  };
  std::string mappings = "[KXDefault]\nInstalledData=gbr,DATA/gbr1\n+usa,DATA/usa\nDataMappings=";
  // The first row completes "DataMappings=", and the "+" left behind by each row makes the next
  // one a continuation of the same key.
  for (const auto& row : cases) mappings.append(row.line).append("\n+");
  TestInstallation installation;
  installation.Configure(mappings);
  ASSERT_EQ(HKSInit(), 0);
  EXPECT_THAT(Maps(*HKSAcquireDataEnvironment()),
              ElementsAre("TEL With telephone numbers: GBR GBRNAM GBRTEL"));
  for (const auto& row : cases) {
    if (row.reason == nullptr) continue;
    EXPECT_THAT(installation.kernel.Log(), HasSubstr(row.reason));
  }
}

// Anybody may save new ones, and the next refresh complains of them.
TEST(Environment, DoesNotComplainOfCountlessLines) {
  TestInstallation installation;
  std::string names = "044MappingNames=GBR,Great Britain\n";
  for (int i = 0; i < 5000; ++i) names += "+NONE,None\n";
  installation.Configure("[KXDefault]\nInstalledData=gbr,DATA/gbr1\nDataMappings=GBR,,GBR\n" +
                         names);
  ASSERT_EQ(HKSInit(), 0);
  // With 5000 faulty names, this limit leaves less than one character for each, so they can't be
  // reported one by one.
  EXPECT_LT(installation.kernel.Log().size(), 5000U);
  // Here the names follow "InstalledData=" directly, so they are all read as lines of installed
  // data, and the refresh fails.
  installation.Configure("[KXDefault]\nInstalledData=" + names);
  EXPECT_EQ(HKSRefreshDataEnvironment(), housekeeping::kInvalidConfiguration);
}

TEST(Environment, TakesTheMapsOfTheBatchSectionWithoutOthers) {
  TestInstallation installation;
  installation.Configure(
      "[KXDefault]\nInstalledData=gbr,DATA/gbr1\n"
      "[Merrow Batch Session]\nDataMappings=MBS,Batch,GBR\n");
  ASSERT_EQ(HKSInit(), 0);
  EXPECT_THAT(Maps(*HKSAcquireDataEnvironment()), ElementsAre("MBS Batch: GBR"));
}

TEST(Environment, StaysWithItsHoldersAfterARefresh) {
  TestInstallation installation;
  ASSERT_EQ(HKSInit(), 0);
  const auto old = HKSAcquireDataEnvironment();
  installation.Configure("[KXDefault]\nInstalledData=gbr,DATA/gbr2\nDataMappings=GBR,New,GBR\n");
  // HKSInit succeeds without reading the new file, because an environment is already current.
  ASSERT_EQ(HKSInit(), 0);
  EXPECT_EQ(HKSAcquireDataEnvironment(), old);

  ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
  EXPECT_EQ(InstalledRelease(*HKSAcquireDataEnvironment()), TestInstallation::kNewRelease);
  EXPECT_EQ(InstalledRelease(*old), TestInstallation::kRelease);
  EXPECT_EQ(old->maps.size(), 4U);
}

TEST(Environment, TakesItsMapsFromOtherSettingsOnlyWhereItHasNone) {
  TestInstallation installation;
  ASSERT_EQ(HKSInit(), 0);
  // These settings name no installed data. The data sets still come from kxwserve.ini, and just
  // the maps are taken from here.
  const KXIni mappings = kernel::IniFromText("[KXDefault]\nDataMappings=OWN,My map,GBR\n");
  std::shared_ptr<const HKSDataEnvironment> own;
  ASSERT_EQ(HKSReplaceDataEnvironment(mappings, false, own), 0);
  EXPECT_THAT(Maps(*own), ElementsAre("OWN My map: GBR"));
  EXPECT_EQ(HKSAcquireDataEnvironment()->maps.size(), 4U);

  // A refresh from the file may end without any maps; the check against that applies to maps
  // brought along by a caller.
  installation.Configure("[KXDefault]\nInstalledData=gbr,DATA/gbr1\n");
  ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
  ASSERT_EQ(HKSReplaceDataEnvironment(mappings, false, own), 0);
  // The current environment had no maps, so the caller's own became current for everybody,
  // although for_all was false.
  EXPECT_EQ(HKSAcquireDataEnvironment(), own);
}

TEST(Environment, StaysWhenARebuildFails) {
  TestInstallation installation;
  ASSERT_EQ(HKSInit(), 0);
  const auto current = HKSAcquireDataEnvironment();

  installation.folder.Write("usa/usa.tpx", "no settings");
  EXPECT_EQ(HKSRefreshDataEnvironment(), kDataFileDamaged);
  std::shared_ptr<const HKSDataEnvironment> own;
  // Even with for_all the build fails before anything is made current.
  EXPECT_EQ(HKSReplaceDataEnvironment(current->configuration, true, own), kDataFileDamaged);
  std::filesystem::remove(installation.folder.Path("kxwserve.ini"));
  EXPECT_EQ(HKSRefreshDataEnvironment(), kFileNotFound);
  EXPECT_EQ(HKSAcquireDataEnvironment(), current);
}

TEST(Environment, AppearsWithItsConfigurationAndGoesWithTheKernel) {
  {
    TestInstallation installation;
    std::filesystem::remove(installation.folder.Path("kxwserve.ini"));
    // The stop handler is registered before the build is tried, so it is in place although this
    // start fails.
    EXPECT_EQ(HKSInit(), kFileNotFound);
    EXPECT_EQ(HKSAcquireDataEnvironment(), nullptr);
    installation.Configure(TestInstallation::Configuration());
    EXPECT_EQ(HKSRefreshDataEnvironment(), 0);
    EXPECT_NE(HKSAcquireDataEnvironment(), nullptr);
  }
  // The installation has gone with the block above, and the environment was dropped with it.
  EXPECT_EQ(HKSAcquireDataEnvironment(), nullptr);
}

TEST(Environment, ClearsAwayWhatAServerLeftThatWasKilledInASave) {
  TestInstallation installation;
  installation.folder.Write("kxwserve.ini.999999999-1.tmp", "half");
  // Leftovers are cleared just before the first build, so this needs a start without a current
  // environment.
  ASSERT_EQ(HKSInit(), 0);
  EXPECT_FALSE(installation.folder.Has("kxwserve.ini.999999999-1.tmp"));
}

// Clients know what they hold by the key alone.
TEST(Environment, HasAKeyOfItsOwnHoweverFastTheNextIsBuilt) {
  TestInstallation installation;
  std::set<std::string> keys;
  for (int i = 0; i < 50; ++i) {
    // The changing number makes each configuration differ. With equal content the old environment
    // would stay, and its key would turn up twice. Builds within one millisecond still differ,
    // since the tick is at least the last one plus 1: two builds at 700 get 700 and 701.
    installation.Configure("[KXDefault]\nInstalledData=none,DATA\nChanged=" + std::to_string(i));
    ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
    EXPECT_TRUE(keys.insert(HKSAcquireDataEnvironment()->key).second);
  }
}

// Clients keep old environments for long, and anybody may ask for a refresh as often as he likes.
TEST(Environment, IsMadeAnewOnlyWhereSomethingHasChanged) {
  TestInstallation installation;
  ASSERT_EQ(HKSInit(), 0);
  const auto first = HKSAcquireDataEnvironment();
  // A refresh answers those who asked strictly before it began. If the clock shows 1000, this asks
  // as of 999, so a refresh begun at 1000 still counts as later.
  const int64_t asked_before = kernel::SteadyMilliseconds() - 1;
  ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
  EXPECT_EQ(HKSAcquireDataEnvironment(), first);

  installation.Configure(TestInstallation::Configuration() + "\n[New]\nAddressLineCount=1\n");
  ASSERT_EQ(HKSRefreshDataEnvironment(asked_before), 0);
  EXPECT_EQ(HKSAcquireDataEnvironment(), first) << "that refresh has answered it too";
  ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
  const auto second = HKSAcquireDataEnvironment();
  EXPECT_NE(second, first);
  // The new section changes the configuration but not the data set's file, so both environments
  // share one settings text.
  EXPECT_EQ(second->maps[0].base->settings.text, first->maps[0].base->settings.text);

  // The same data under another name, and back after others.
  for (const char* data : {"usa,DATA/usa", "gbr,DATA/./gbr1"}) {
    installation.Configure(std::string("[KXDefault]\nDataMappings=GBR,,GBR\nInstalledData=") +
                           data);
    ASSERT_EQ(HKSRefreshDataEnvironment(), 0);
  }
  const auto last = HKSAcquireDataEnvironment();
  EXPECT_EQ(last->maps[0].base->settings.text, first->maps[0].base->settings.text);
}

TEST(EnvironmentThreads, ReadersSeeWholeEnvironmentsWhileOthersRefresh) {
  TestInstallation installation;
  ASSERT_EQ(HKSInit(), 0);
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 4; ++thread) {
    threads.emplace_back([thread] {
      KXThreadAttachment attachment;
      for (int i = 0; i < 20; ++i) {
        // One thread refreshes while the other three just read. The files stay as they are, so
        // each pass must find four maps.
        EXPECT_EQ(thread == 0 ? HKSRefreshDataEnvironment() : 0, 0);
        const auto environment = HKSAcquireDataEnvironment();
        EXPECT_EQ(environment->maps.size(), 4U);
        // Each thread reads through its own copy of the settings, and `environment` keeps the data
        // alive for the length of the pass.
        KXIni settings = environment->maps[0].base->settings;
        EXPECT_EQ(kernel::IniValue(settings, "GBR", "Identifier"), "GBR");
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
