/*
 * Loads data sets from a sample installation on disk and checks what ends up in the list, how the
 * sets are linked, the result and the log. Each test has a fixture of its own, and so a new
 * installation and an empty list. Files are written or changed before a load, since the loader
 * reads them at that moment. Where a test loads a set again and wants no clash, it clears the list
 * first, because a second base set of that name would be refused.
 */
#include "engine/transport/housekeeping/data_set_loader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "engine/settings/settings.h"
#include "engine/transport/housekeeping/testing/test_installation.h"
#include "kernel/error.h"

namespace {

using testing::HasSubstr;

std::string Names(const HKHSetList& sets) {
  std::string names;
  for (const HKHDataSet* set : sets) names += (names.empty() ? "" : " ") + set->name;
  return names;
}

class DataSetLoader : public testing::Test {
 protected:
  // The directory goes in as a full path and the file as it is, without the parsing that would put
  // it in lower case.
  KXStatus Load(const std::string& file, const std::string& directory, bool ignore_errors = false) {
    return HKSLoadBaseSet({file, installation.folder.Path(directory)},
                          {installation.folder.Path("books")}, ignore_errors, sets);
  }
  const HKHDataSet* Find(std::string_view name, HKHSetKind kind) {
    return HKHFindDataSetInList(name, kind, sets);
  }

  // In the order of the list, which is that of loading: a base set stands before its companions.
  std::string Loaded() {
    std::string names;
    for (const HKHDataSet& set : sets) names += (names.empty() ? "" : " ") + set.name;
    return names;
  }

  static constexpr std::string_view kRelease = TestInstallation::kRelease;
  TestInstallation installation;
  HKHDataSets sets;
};

// Searches would look through the folder for a name in another letter case.
TEST_F(DataSetLoader, NamesABaseSetAsTheDiskDoes) {
  installation.WriteDataFile("upper/GBR.tpx",
                             TestInstallation::BaseSettings("GBR", kRelease, "Upper case"));
  ASSERT_EQ(Load("gbr", "upper"), 0);
  EXPECT_EQ(sets.front().file, "GBR");
}

TEST_F(DataSetLoader, LinksASetWithWhatBelongsToIt) {
  ASSERT_EQ(Load("gbr", "gbr1"), 0);
  const HKHDataSet& gbr = sets.front();
  // The order is that of loading, which puts the pseudo set GBRPSE behind the Addenza sets that
  // have files.
  EXPECT_EQ(Names(gbr.addenza), "GBRDEM GBRGRD GBRPSE");
  EXPECT_EQ(Names(gbr.suppression), "GBR");  // has no section of its own
  EXPECT_EQ(Names(gbr.additional), "GBRNAM GBRMPS GBRNYB");
  EXPECT_EQ(Names(gbr.key_finders), "GBRTEL");
  EXPECT_EQ(Names(gbr.address_books), "STAFF");
  // GBROLD is listed in the settings too, but its release differs. It is missing above and only
  // the log tells, while the load succeeds.
  EXPECT_THAT(
      installation.kernel.Log(),
      HasSubstr("Data file 'gbrold(ads)' is of the wrong version - should be '01/06/2026'"));
  // Only the base set has no base; the others point straight to it, even those that belong to an
  // additional set.
  for (const HKHDataSet& set : sets) {
    EXPECT_EQ(set.base, &set == &gbr ? nullptr : &gbr) << set.name;
  }

  EXPECT_EQ(gbr.description, "United Kingdom sample");
  EXPECT_EQ(gbr.core_country, "GBR");
  EXPECT_EQ(gbr.engines, HKHDataSet::kAllowVerification | HKHDataSet::kAllowBatch);
  EXPECT_EQ(gbr.date, (KXDate{1, 6, 2026}));
  EXPECT_TRUE(gbr.dual_search_files);
  EXPECT_EQ(Find("GBRNAM", HKHDataSet::kAdditional)->contents, HKHDataSet::kNames);

  const HKHDataSet& pseudo = *Find("GBRPSE", HKHDataSet::kAddenza);
  EXPECT_EQ(pseudo.contents, HKHDataSet::kPseudo);
  EXPECT_EQ(pseudo.description, "Worked out items");
  EXPECT_EQ(pseudo.date_text + pseudo.copyright + pseudo.file, "01/06/2026Sample data");

  KXIni served = gbr.served_settings;
  EXPECT_TRUE(KXIniHasSection(served, "Engine"));
  EXPECT_FALSE(KXIniHasSection(served, "Engine.Server"));
}

// Nothing of it stays behind, and what was loaded before stays as it was.
TEST_F(DataSetLoader, ABaseSetThatFailsGoesWithItsCompanions) {
  // Each case puts `instead` in the place of the first `part` in good settings. LP1 is loaded
  // before, so `loaded` shows both what is left of the changed set and that LP1 is untouched. The
  // first case changes nothing and proves the settings good.
  const struct {
    const char* part;  // of the settings
    const char* instead;
    KXStatus status;
    const char* loaded;
  } cases[] = {
      {"", "", 0, "LP1 TST TSTDEM"},
      {"Build=1", "Build=2", 0, "LP1 TST"},  // its items belong to other addresses
      {"Date=", "Other=", kInvalidSetting, "LP1"},
      {"Copyright=Sample data", "", kInvalidSetting, "LP1"},
      {"Contents=Address", "Contents=Address\n+Unknown", kInvalidSetting, "LP1"},
      {"DPFiles=tstdem", "DPFiles=tstdem\nSDPFiles=a\n+b", kInvalidSetting, "LP1"},
      {"DPFiles=tstdem", "DPFiles=tstdem\nAddressBooks=a\n+b", kInvalidSetting, "LP1"},
      {"DPFiles", "SynchroniseFiles=tst:old\nDPFiles", housekeeping::kOtherRelease, "LP1"},
      {"DPFiles", "SynchroniseFiles=tst:none\nDPFiles", 0, "LP1"},  // reported
      {"DPFiles", "SynchroniseFiles=tst:own\nDPFiles", 0, "LP1 TST TSTDEM"},
      {"DPFiles", "SynchroniseFiles=tst:foreign\nDPFiles", housekeeping::kOtherRelease, "LP1"},
      {"DPFiles", "SynchroniseFiles=tst:unsaid\nDPFiles", housekeeping::kOtherRelease, "LP1"},
      {"DPFiles", "SynchroniseFiles=tst:copy\nDPFiles", housekeeping::kOtherRelease, "LP1"},
  };
  const std::string release = TestInstallation::Release(kRelease);
  installation.WriteDataFile("tst/tstdem.dap", release + "Build=1\n");
  installation.WriteDataFile("tst/tst.old", TestInstallation::Release("01/06/2025"));
  // The File setting has to name the file it stands in: tst.own does, while tst.copy has the same
  // text under another name and is refused.
  installation.WriteDataFile("tst/tst.own", release + "Build=1\nFile=TST.own\n");
  installation.WriteDataFile("tst/tst.copy", release + "Build=1\nFile=TST.own\n");
  installation.WriteDataFile("tst/tst.foreign", release + "Build=2\n");
  installation.WriteDataFile("tst/tst.unsaid", release);
  // The first 11 characters are the header [KXDefault], cut off so that Build=1 can stand right
  // below it.
  const std::string settings = "[KXDefault]\nBuild=1" +
                               TestInstallation::BaseSettings("TST", kRelease, "Test").substr(11) +
                               "DPFiles=tstdem\n" + TestInstallation::Section("TSTDEM", "Items");
  for (const auto& [part, instead, status, loaded] : cases) {
    SCOPED_TRACE(instead);
    sets.clear();
    ASSERT_EQ(Load("lp1", "lp1"), 0);
    std::string changed = settings;
    // An empty `part` is found at 0 and replaces nothing. One that is not in the settings would
    // make this throw.
    changed.replace(changed.find(part), std::strlen(part), instead);
    installation.WriteDataFile("tst/tst.tpx", changed);
    EXPECT_EQ(Load("tst", "tst"), status);
    EXPECT_EQ(Loaded(), loaded);
  }
}

// Two lines fail in different ways: tst has a list of two lines where one is allowed, and the
// second lp1 repeats a name. Both are passed over with a result of 0, as no environment is in use
// yet.
TEST_F(DataSetLoader, ASetWithAWrongSettingOrTheNameOfAnotherTakesNoneAway) {
  installation.WriteDataFile(
      "tst/tst.tpx", TestInstallation::BaseSettings("TST", kRelease, "Test") + "DPFiles=a\n+b\n");
  const KXIni configuration = kernel::IniFromText(
      "[KXDefault]\nInstalledData=tst," + installation.folder.Path("tst") + "\n+lp1," +
      installation.folder.Path("lp1") + "\n+lp1," + installation.folder.Path("lp1") + "\n");
  EXPECT_EQ(HKSLoadInstalledData(configuration, "InstalledData", false, sets), 0);
  EXPECT_EQ(Loaded(), "LP1");
  EXPECT_THAT(installation.kernel.Log(), HasSubstr("tst in "));
}

// Both base sets call themselves LP1, and the wrong one is listed first. It would take the name
// and keep the right one out, did its search file not have Build=2 against the Build=1 of its base
// file.
TEST_F(DataSetLoader, AnIndexUnderAnotherNameDoesNotTakeThePlaceOfItsSet) {
  const std::string settings = TestInstallation::BaseSettings("LP1", kRelease, "Local premises");
  for (const char* file : {"lp1/lp1.tpx", "tst/tst.tpx", "lp1/lp1.dts", "tst/tst.dts"}) {
    const char* build = std::string_view(file) == "tst/tst.dts" ? "2" : "1";
    installation.WriteDataFile(file,
                               "[KXDefault]\nBuild=" + std::string(build) + settings.substr(11));
  }
  const KXIni configuration =
      kernel::IniFromText("[KXDefault]\nInstalledData=tst," + installation.folder.Path("tst") +
                          "\n+lp1," + installation.folder.Path("lp1") + "\n");
  EXPECT_EQ(HKSLoadInstalledData(configuration, "InstalledData", false, sets), 0);
  ASSERT_EQ(Loaded(), "LP1");
  EXPECT_EQ(sets.front().file, "lp1");
  EXPECT_THAT(installation.kernel.Log(),
              HasSubstr("'tst.dts' was made from other addresses than 'tst.tpx'"));
}

TEST_F(DataSetLoader, OnlyASetInStepWithItsSearchFilesMayStandBesideAnother) {
  installation.WriteDataFile("tst/tst.dts", TestInstallation::Release(kRelease));
  installation.WriteDataFile("tst/tst.old", TestInstallation::Release("01/06/2025"));
  for (const char* files : {"tst:dts", "tst.dts", "tst:dts,tst:old", "tst:dts,tst:none", ""}) {
    SCOPED_TRACE(files);
    sets.clear();
    installation.WriteDataFile(
        "tst/tst.tpx",
        TestInstallation::BaseSettings("TST", kRelease, "Test") + "DSFiles=" + files + "\n");
    ASSERT_EQ(Load("tst", "tst"), 0);
    // Both entries for a single good file have 7 characters, "tst:dts" and "tst.dts"; the others
    // have 15, 16 or none. So the flag is expected with either spelling, but not when one file of
    // two fails or the list is empty.
    EXPECT_EQ(sets.front().dual_search_files, std::string_view(files).size() == 7);
  }
}

TEST_F(DataSetLoader, ASectionCanAllowAnotherRelease) {
  std::string settings = TestInstallation::BritishSettings(kRelease);
  // The 8 characters replaced are the header [GBROLD] itself, which is put back with the setting
  // below it.
  settings.replace(settings.find("[GBROLD]"), 8, "[GBROLD]\nBaseSynchronisation=No");
  installation.WriteDataFile("gbr1/gbr.tpx", settings);
  ASSERT_EQ(Load("gbr", "gbr1"), 0);
  EXPECT_NE(Find("GBROLD", HKHDataSet::kAdditional), nullptr);
}

TEST_F(DataSetLoader, PrefersTheAddressBookBesideTheData) {
  ASSERT_EQ(Load("gbr", "gbr1"), 0);
  EXPECT_EQ(Find("STAFF", HKHDataSet::kAddressBook)->directory, installation.folder.Path("books"));
  installation.WriteDataFile("gbr1/staff.abk", TestInstallation::Release("any"));
  sets.clear();
  ASSERT_EQ(Load("gbr", "gbr1"), 0);
  EXPECT_EQ(Find("STAFF", HKHDataSet::kAddressBook)->directory, installation.folder.Path("gbr1"));
}

TEST_F(DataSetLoader, RefusesASecondReleaseUnlessErrorsAreIgnored) {
  ASSERT_EQ(Load("gbr", "gbr1"), 0);
  const std::string loaded = Loaded();
  EXPECT_EQ(Load("gbr", "gbr2"), housekeeping::kInvalidConfiguration);
  EXPECT_EQ(Loaded(), loaded);

  sets.clear();
  const KXIni configuration =
      kernel::IniFromText("[KXDefault]\nAllInstalledData=gbr," + installation.folder.Path("gbr1") +
                          "\n+GBR.tpx," + installation.folder.Path("gbr2") + "\n");
  ASSERT_EQ(HKSLoadInstalledData(configuration, "AllInstalledData", true, sets), 0);
  // The kind is part of the condition because a suppression set is called GBR too.
  EXPECT_EQ(std::count_if(sets.begin(), sets.end(),
                          [](const HKHDataSet& set) { return set.Is("GBR", HKHDataSet::kBase); }),
            2);
}

// The extension given is not that of base sets and is replaced. Paths that lead nowhere give 0 and
// no set, not an error.
TEST_F(DataSetLoader, ReadsABaseSetFromItsPath) {
  ASSERT_EQ(HKSLoadSetsFromPath(installation.folder.Path("gbr1/gbr.dts"), sets), 0);
  EXPECT_EQ(sets.front().name, "GBR");
  EXPECT_EQ(sets.front().directory, installation.folder.Path("gbr1"));
  EXPECT_EQ(Names(sets.front().address_books), "");
  sets.clear();
  for (const char* path : {"/none/gbr.tpx", "none", ""}) {
    EXPECT_EQ(HKSLoadSetsFromPath(path, sets), 0);
    EXPECT_TRUE(sets.empty());
  }
}

}  // namespace
