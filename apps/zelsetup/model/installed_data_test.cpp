/*
 * Checks the edits of the data keys, the search for unused data with its deletion, and the text of
 * a test email. DataSetKeys supplies an empty DataKeys and a list of sets that Set fills; TidyUp
 * adds real files in the test kernel's folder, because the search depends on the disk. Where the
 * stored form matters, a test reads the keys, changes them, writes them and reads them once more.
 * The sets made by Set are also handed to the search, so adding one can change what counts as
 * unused.
 */
#include "apps/zelsetup/model/installed_data.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "apps/zelsetup/model/test_email.h"
#include "apps/zelsetup/model/unused_data.h"
#include "engine/transport/housekeeping/data_maps.h"
#include "kernel/files/file.h"
#include "kernel/testing/test_kernel.h"

namespace zelsetup {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using Texts = std::vector<std::string>;

class DataSetKeys : public testing::Test {
 protected:
  // Tests keep earlier references and addresses while they add further sets, so the container must
  // not move its elements when it grows.
  HKHDataSet& Set(const char* name, const std::string& folder) {
    HKHDataSet& set = sets_.emplace_back();
    set.name = set.file = name;
    set.directory = folder;
    // The comma is deliberate: it must be gone from the name of a mapping made from this set.
    set.description = "Land, far away";
    return set;
  }

  // Declared first, so it is there before the other members are built and goes after them.
  const TestKernel kernel_;
  HKHDataSets sets_;
  DataKeys keys_;
};

TEST_F(DataSetKeys, ANewReleaseTakesThePlaceOfTheOld) {
  keys_ = {
      .all = {}, .installed = {"gbr,/old", "usa , /us"}, .previous = {"GBR,/NEW"}, .mappings = {}};
  // "gbr,/old" is found without regard to case and moves to the previous sets. "GBR,/NEW" leaves
  // those, because folders that do not exist are compared without case.
  keys_.Activate(Set("GBR", "/new"));
  EXPECT_THAT(keys_.installed, ElementsAre("usa , /us", "GBR,/new"));
  EXPECT_THAT(keys_.previous, ElementsAre("gbr,/old"));
  EXPECT_THAT(keys_.all, ElementsAre("GBR,/new"));

  // Neither blanks nor the names of the files hide the old release.
  keys_.installed = {"usa,/us", " wls,/old"};
  HKHDataSet& renamed = Set("WLS", "/new");
  // The entry now starts like that of "usa", which must stay installed when the old release is
  // replaced below.
  renamed.file = "USAGE";
  keys_.Activate(renamed);
  EXPECT_THAT(keys_.installed, ElementsAre("usa,/us", "USAGE,/new"));
  keys_.Activate(Set("WLS", "/newer"), &renamed);
  EXPECT_THAT(keys_.installed, ElementsAre("usa,/us", "WLS,/newer"));
}

TEST_F(DataSetKeys, DeactivatingTakesOnlyTheMappingsThatHoldTheSet) {
  // The "/." at the end makes the folder's text differ from that of the set, so only its identity
  // can match. "AUS" has the set's code merely in its name and stays, whereas "LPU" holds "usa"
  // among its sets and goes.
  KXIni text = kernel::IniFromText("[KXDefault]\nInstalledData=usa," + kernel_.folder.Path() +
                                   "/.\nDataMappings=USA,States,USA\n+AUS,USA's "
                                   "friend,AUS+AUSADR\n+broken\n+LPU,Both,LPG+usa\n");
  keys_ = DataKeys::Read(text);
  keys_.Deactivate(Set("USA", kernel_.folder.Path()));
  ASSERT_EQ(keys_.Write(text), 0);

  keys_ = DataKeys::Read(text);
  EXPECT_THAT(keys_.mappings, ElementsAre("AUS,USA's friend,AUS+AUSADR", "broken"));
  EXPECT_THAT(keys_.installed, IsEmpty());
  // The entry is written anew from the set, which is why neither the small letters nor the "/."
  // return.
  EXPECT_THAT(keys_.previous, ElementsAre("USA," + kernel_.folder.Path()));
  EXPECT_EQ(keys_.all, keys_.previous);
}

TEST_F(DataSetKeys, ANewSetGetsTheFirstFreeId) {
  // The plain id and nine numbered ones leave AddMappingFor nothing to choose.
  Texts all_taken = {"GBR,x,X"};
  for (char digit = '0'; digit <= '8'; ++digit)
    all_taken.push_back(std::string("GB") + digit + ",x,X");
  // Each case has the lines before and the lines that should be added. "GBR_0001" does not occupy
  // "GBR", since whole ids are compared, and a line that already holds just this set makes a new
  // one needless.
  const std::pair<Texts, Texts> cases[] = {
      {{"GBR_0001,x,X"}, {"GBR,Land far away,GBR"}},
      {{"gb0,x,X", "GBR,x,X"}, {"GB1,Land far away,GBR"}},
      {{"GBR,Waiting for it,gbr"}, {}},
      {all_taken, {}},
  };
  for (const auto& [before, added] : cases) {
    keys_.mappings = before;
    keys_.AddMappingFor(Set("GBR", "/data"));
    EXPECT_EQ(Texts(keys_.mappings.begin() + std::ssize(before), keys_.mappings.end()), added);
  }
}

TEST_F(DataSetKeys, ANewMappingKeepsThoseOfABatchSectionInUse) {
  KXIni text = kernel::IniFromText("[Merrow Batch Session]\nDataMappings=USA,States,USA\n");
  keys_ = DataKeys::Read(text);
  keys_.AddMappingFor(Set("GBR", "/data"));
  ASSERT_EQ(keys_.Write(text), 0);
  // The line of the batch section has to be copied along, or the new line in the default section
  // would hide it.
  EXPECT_THAT(kernel::IniLines(text, "KXDefault", "DataMappings"),
              ElementsAre("USA,States,USA", "GBR,Land far away,GBR"));
}

TEST_F(DataSetKeys, ARemovedMappingOfABatchSectionStaysAway) {
  KXIni text = kernel::IniFromText("[Merrow Batch Session]\nDataMappings=USA,States,USA\n");
  keys_ = DataKeys::Read(text);
  keys_.RemoveMapping("USA");
  ASSERT_EQ(keys_.Write(text), 0);
  // The one empty line that Write leaves behind is what keeps "USA" from being read again.
  EXPECT_THAT(DataKeys::Read(text).mappings, ElementsAre(""));
  EXPECT_FALSE(HKSHasDataMappings(text));
}

TEST_F(DataSetKeys, AnEditOrRemovalTouchesItsOwnLineAndKeepsWhatWasNotOffered) {
  keys_.mappings = {"GBR_0001,Old,GBR", "GBR,Britain,GBR+gbrnam+GBRTEL+GBRMPS",
                    "LPN, Both ,LPG+GBR", "WLS,Wales,WLS"};
  // No name is given, so "Britain" stays. "gbrnam" stood at index 1 and was offered, so "GBRNYB"
  // takes that place before the sets that were not offered.
  keys_.EditMapping({.id = "GBR", .offered = {"GBRNAM", "GBRNYB"}, .chosen = {"GBRNYB"}});
  keys_.RemoveMapping("wls");
  EXPECT_THAT(keys_.mappings, ElementsAre("GBR_0001,Old,GBR", "LPN, Both ,LPG+GBR",
                                          "GBR,Britain,GBR+GBRNYB+GBRTEL+GBRMPS"));
}

TEST_F(DataSetKeys, TheCommonFolderIsAWholeOne) {
  const struct {
    Texts folders;
    const char* common;
  } cases[] = {{{"/data/GBR", "/data/GB2"}, "/data/"},
               {{"/data/GBR", "/data/GBR/names"}, "/data/GBR/"},
               {{"C:\\Data\\GBR", "C:\\Data\\USA"}, "C:\\Data\\"},
               {{"C:\\Data", "D:\\Data"}, ""}};
  for (const auto& [folders, common] : cases) {
    const HKDataMap_t maps[] = {{.base = &Set("A", folders[0])}, {.base = &Set("B", folders[1])}};
    EXPECT_EQ(CommonDataFolder({&maps[0], &maps[1]}), common);
  }
}

TEST(DataFamilies, AreThreeLettersOrTwoForGazetteers) {
  EXPECT_TRUE(CfgSameDataFamily("GBR", "GBRNAM"));
  EXPECT_FALSE(CfgSameDataFamily("GBR", "GBANAM"));
  EXPECT_TRUE(CfgSameDataFamily("LPA", "LPX"));
}

class TidyUp : public DataSetKeys {
 protected:
  TidyUp() {
    for (const char* folder : {"old", "new"}) fs::create_directory(Path(folder));
    // "GBA.dts" shares only two letters with the other files, and "GBRABK.abk" is the address book
    // that must be spared.
    for (const char* file : {"old/GBR.dts", "old/GBR.tpx", "old/GBRNAM.ads", "old/GBRABK.abk",
                             "old/GBA.dts", "new/GBR.dts", "new/GBR.tpx"}) {
      kernel_.folder.Write(file, "data");
    }
  }

  std::string Path(std::string_view name) const { return kernel_.folder.Path(name); }

  // "@" stands for the test's folder.
  KXIni Configuration(std::string keys) const {
    // Each search starts at the front again, so the path of the folder must not contain "@"
    // itself, or the loop would not end.
    for (size_t at; (at = keys.find('@')) != keys.npos;) keys.replace(at, 1, kernel_.folder.Path());
    return kernel::IniFromText("[KXDefault]\n" + keys + "\n");
  }

  Texts Doomed(const std::string& keys) const {
    Texts names;
    for (const UnusedData& data : FindUnusedData(Configuration(keys), sets_)) {
      // Only the names are kept, so a test cannot tell from them which folder a file is in.
      for (const std::string& file : data.files) names.push_back(KXFileNamePart(file.c_str()));
    }
    return names;
  }
};

TEST_F(TidyUp, NeverListsDataInUseHoweverItIsSpelt) {
  fs::create_directory_symlink(Path("old"), Path("link"));
  // Gives the entries without a code a file that they could wrongly claim.
  kernel_.folder.Write("old/.dts", "data");
  // Some of these spell the folder in use differently, others hold wildcards, a path or no code at
  // all. None of them may yield a file.
  for (const char* entry : {"GBR,@/old", "gbr,@/old/", "GBR.dts,@/OLD", "GBR,@\\old", "GBR,@/link",
                            "GBR,@/new/../old", "GB?,@/old", "*,@/old", ",@/old", ".dts,@/old",
                            "../new/GBR,@/old", "new\\GBR,@", "GBR,", "GBR", "USA,@/old"}) {
    EXPECT_THAT(Doomed(std::string("InstalledData=gbr,@/old\nAllInstalledData=") + entry),
                IsEmpty())
        << entry;
  }
  EXPECT_THAT(Doomed("InstalledData=gbr,old\nAllInstalledData=GBR,@/old"), IsEmpty());
  EXPECT_THAT(Doomed("NewInstalledData=gbr,@/new\nAllInstalledData=GBR,@/new"), IsEmpty());
}

TEST_F(TidyUp, SparesWhatOtherSetsNeedAmongTheFilesOfAnOldOne) {
  const std::string old = "InstalledData=gbr,@/new\nAllInstalledData=GBR,@/old\n";
  kernel_.folder.Write("old/GBRGRD.dap", "data");
  EXPECT_THAT(Doomed(old), ElementsAre("GBR.dts", "GBR.tpx", "GBRGRD.dap", "GBRNAM.ads"))
      << "but never an address book";

  // The installed set in "new" now reaches this file through a link, and the next line makes
  // "GBRGRD" a set of its own. Both files drop out of the list.
  fs::create_symlink(Path("old/GBRNAM.ads"), Path("new/GBRNAM.ads"));
  Set("GBRGRD", Path("old"));
  EXPECT_THAT(Doomed(old), ElementsAre("GBR.dts", "GBR.tpx"));

  kernel_.folder.Write("old/GB.dts", "data");
  // Names beginning with "GB" include those of the two installed sets, which keep theirs.
  EXPECT_THAT(Doomed("InstalledData=gbr,@/old\n+gba,@/old\nAllInstalledData=GB,@/old"),
              ElementsAre("GB.dts"));
}

TEST_F(TidyUp, LeavesASetWholeWhileOneOfItsFilesIsOpen) {
  KXFileHandle handle;
  ASSERT_EQ(KXFileOpen(nullptr, nullptr, Path("old/GBR.tpx").c_str(), nullptr, kFileRead, &handle),
            0);
  const kernel::File reader(handle);
  // One open file is enough to keep its closed companions off the list as well.
  EXPECT_THAT(Doomed("AllInstalledData=GBR,@/old"), IsEmpty());
}

TEST_F(TidyUp, DeletesOnlyWhatWasAgreedToAndIsUnusedStill) {
  const std::string lists =
      "AllInstalledData=GBR,@/old\n+GBR,@/new\n+GBA,@/old\nPreviousInstalledData=GBR,@/new\n"
      "+NLD,@/elsewhere\n";
  const std::vector<UnusedData> agreed = FindUnusedData(Configuration(lists), sets_);
  ASSERT_EQ(agreed.size(), 3u);
  EXPECT_EQ(agreed[0].pattern, Path("old/GBR*.*"));

  kernel_.folder.Write("old/GBRNEW.ads", "came while the question stood");
  // Between question and answer a file has arrived and "GBA" has come into use. Neither may be
  // deleted, though "GBA" was agreed to.
  const KXIni now = Configuration(lists + "InstalledData=gba,@/old");
  ASSERT_EQ(DeleteUnusedData(agreed, now, sets_), 0);

  Texts left;
  for (const auto& file : fs::directory_iterator(Path("old")))
    left.push_back(file.path().filename());
  EXPECT_THAT(left, testing::UnorderedElementsAre("GBA.dts", "GBRABK.abk", "GBRNEW.ads"));
  // The folder goes too once its last file is deleted.
  EXPECT_FALSE(kernel_.folder.Has("new"));
  EXPECT_THAT(DataKeys::Read(now).all, ElementsAre("GBA," + Path("old")));
  // "NLD" was never among the agreed data, so its line stays while that of "GBR" is forgotten.
  EXPECT_THAT(DataKeys::Read(now).previous, ElementsAre("NLD," + Path("elsewhere")));
}

TEST(TestEmail, KeepsTheBlankOfAnEarlyDayAndEscapesItsTexts) {
  const TestKernel kernel;
  GeneralOptions options;
  options.server_email = "Admin <a@example.com>";
  options.mail_server = "mail1";
  std::string message;
  // Of the two blanks in the middle one separates time and date, and the other belongs to the day
  // and must survive in "On".
  ASSERT_EQ(ComposeTestEmail(options, " 9:05:09  3/03/08", &message), 0);
  EXPECT_THAT(message, testing::StartsWith("XMC:Address Discrepancy Test\t<?xml"));
  EXPECT_THAT(message,
              testing::HasSubstr("<Test><Message>Test data discrepancy email</Message>"
                                 "<From>Admin &lt;a@example.com&gt;</From><Using>mail1</Using>"
                                 "<On> 3/03/08</On><At>9:05:09</At></Test>"));
}

}  // namespace
}  // namespace zelsetup
