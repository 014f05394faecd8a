#include "engine/transport/housekeeping/data_releases.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/housekeeping/testing/test_housekeeping.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/program/language.h"
#include "kernel/text/accents.h"
#include "kernel/text/text.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using namespace kernel::literals;

constexpr uint32_t kApi = 1;
constexpr bool kRemove = true;
enum Row : uint32_t { kNewData = 0, kOldData = 1, kCurrentData = 2, kUnusedData = 3 };

class DataReleases : public testing::Test {
 protected:
  std::vector<ACCValue> Report(Row row) {
    COMQuery query{.end_point = housekeeping_.end_point.get(), .api = kApi, .row = row};
    EXPECT_EQ(COMDispatch(query), 0);
    return query.values;
  }
  // As "01/06/2026 gbr1".
  std::vector<std::string> Releases(Row row) {
    std::vector<std::string> releases;
    for (const ACCValue& value : Report(row)) {
      const auto columns = kernel::Split(value.text, '\t');
      const std::string directory(columns.at(2));
      releases.push_back(std::string(columns[1]) + " " + Relative(directory));
    }
    return releases;
  }
  KXStatus Change(Row row, uint32_t item = 0, bool remove = false) {
    COMChange change{.end_point = housekeeping_.end_point.get(),
                     .api = kApi,
                     .row = row,
                     .item = item,
                     .remove = remove};
    return COMDispatch(change);
  }
  std::vector<std::string> Lines(const char* key) {
    KXIni configuration;
    EXPECT_EQ(HKSReadServerConfig(configuration), 0);
    std::vector<std::string> lines = kernel::IniLines(configuration, "KXDefault", key);
    for (std::string& line : lines) line = Relative(line);
    return lines;
  }
  std::string Relative(std::string text) const {
    const std::string folder = installation_.folder.Path() + "/";
    const size_t at = text.find(folder);
    return at == std::string::npos ? text : text.erase(at, folder.size());
  }
  static std::string ReleaseInUse() {
    return HKHFindDataSetInList("GBR", HKHDataSet::kBase, HKSAcquireDataEnvironment()->sets)
        ->date_text;
  }

  const TestHousekeeping housekeeping_;
  const TestInstallation& installation_ = housekeeping_.installation;
};

TEST_F(DataReleases, ChangeToNewDataAndBack) {
  EXPECT_THAT(Releases(kCurrentData),
              ElementsAre("01/06/2026 gbr1", "01/06/2026 lp1", "01/06/2026 usa"));
  EXPECT_THAT(Releases(kNewData), ElementsAre("01/09/2026 gbr2"));
  EXPECT_EQ(Change(kNewData), 0);
  EXPECT_EQ(ReleaseInUse(), TestInstallation::kNewRelease);
  EXPECT_THAT(Lines("InstalledData"),
              ElementsAre("gbr,gbr2", "lp1,lp1", "usa,usa", "nofile,none", "badline"));
  EXPECT_THAT(Lines("NewInstalledData"), IsEmpty());
  EXPECT_THAT(Lines("PreviousInstalledData"), ElementsAre("gbr,gbr1"));
  EXPECT_THAT(Lines("AllInstalledData"), ElementsAre("gbr,gbr1", "gbr,gbr2"));

  EXPECT_THAT(Releases(kOldData), ElementsAre("01/06/2026 gbr1"));
  EXPECT_EQ(Change(kOldData), 0);
  EXPECT_EQ(ReleaseInUse(), TestInstallation::kRelease);
  EXPECT_THAT(Lines("PreviousInstalledData"), IsEmpty());
  EXPECT_THAT(Releases(kUnusedData), ElementsAre("01/09/2026 gbr2"));
}

TEST_F(DataReleases, TellTheOtherModulesOnceTheNewDataIsCurrent) {
  struct Module : transport::Handler {
    KXStatus HandleMessage(COMConnection&, const COMMessage&) override { return 0; }
    KXStatus Reset(COMConnection&) override {
      seen.push_back(ReleaseInUse());
      return 0;
    }
    std::vector<std::string> seen;
  };
  const auto module = std::make_shared<Module>();
  COMDispatch(COMRegister{housekeeping_.end_point.get(), 100, 100, module});
  const auto program = housekeeping_.Start();

  COMChange not_served{.end_point = housekeeping_.end_point.get(),
                       .api = kApi,
                       .row = kNewData,
                       .with_answer = true};
  EXPECT_EQ(COMDispatch(not_served), 0);
  EXPECT_EQ(ReleaseInUse(), TestInstallation::kRelease);
  EXPECT_EQ(Change(kNewData), 0);
  EXPECT_THAT(module->seen, ElementsAre(TestInstallation::kNewRelease));
}

TEST_F(DataReleases, StayWithTheOldDataWhenTheNewIsDamaged) {
  installation_.folder.Write("gbr2/gbr.tpx", "no settings");
  EXPECT_EQ(Change(kNewData), kDataFileDamaged);
  EXPECT_EQ(ReleaseInUse(), TestInstallation::kRelease);
  EXPECT_EQ(Change(kOldData), 0);
  EXPECT_EQ(Lines("InstalledData")[0], "gbr,gbr1");
}

// Names of files differ in case from one installer to the next.
TEST_F(DataReleases, ReplaceDataThatIsSpeltOtherwise) {
  installation_.Configure(
      "[KXDefault]\nInstalledData=GBR,DATA/gbr1\nNewInstalledData=gbr,DATA/gbr2\n");
  EXPECT_EQ(Change(kCurrentData), 0);
  EXPECT_THAT(Lines("InstalledData"), ElementsAre("gbr,gbr2"));
}

TEST_F(DataReleases, UseOrDeleteUnusedData) {
  ASSERT_EQ(Change(kNewData), 0);
  std::vector<ACCValue> unused = Report(kUnusedData);
  ASSERT_EQ(unused.size(), 1U);
  EXPECT_EQ(Change(kUnusedData, unused[0].id + 1, kRemove), 0);
  EXPECT_TRUE(installation_.folder.Has("gbr1"));

  EXPECT_EQ(Change(kUnusedData, unused[0].id), 0);
  EXPECT_EQ(ReleaseInUse(), TestInstallation::kRelease);
  EXPECT_THAT(Lines("PreviousInstalledData"), ElementsAre("gbr,gbr2"));

  unused = Report(kUnusedData);
  ASSERT_EQ(unused.size(), 1U);
  KXFileHandle read_elsewhere;
  KXFileOpen(nullptr, nullptr, installation_.folder.Path("gbr2/gbrtel.kfx").c_str(), nullptr,
             kFileRead, &read_elsewhere);
  EXPECT_EQ(Change(kUnusedData, unused[0].id, kRemove), kFileInUse);
  EXPECT_EQ(Report(kUnusedData), unused);
  KXFileClose(read_elsewhere);

  EXPECT_EQ(Change(kUnusedData, unused[0].id, kRemove), 0);
  EXPECT_FALSE(installation_.folder.Has("gbr2"));
  EXPECT_TRUE(installation_.folder.Has("gbr1/gbr.tpx"));
  EXPECT_THAT(Lines("AllInstalledData"), ElementsAre("gbr,gbr1"));
  EXPECT_THAT(Lines("PreviousInstalledData"), IsEmpty());
}

// Each directory holds a release that is not in use, and something else.
TEST_F(DataReleases, DeleteNothingThatSomebodyNeeds) {
  const std::string settings = TestInstallation::BaseSettings("GBR", "01/03/2026", "Old release");
  for (const char* directory : {"here", "parent", "books", "usa", "drive"}) {
    installation_.WriteDataFile(std::string(directory) + "/gbr.tpx", settings);
  }
  std::filesystem::create_directory(installation_.folder.Path("parent/child"));
  std::filesystem::create_directory_symlink("usa", installation_.folder.Path("link"));
  KXMapDrive('X', installation_.folder.Path("drive").c_str(), 2);
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(installation_.folder.Path("here"));

  for (const std::string directory : {"", ".", "DATA/here", "DATA/parent", "DATA/books", "DATA/usa",
                                      "DATA/link", "DATA/gbr1/", "X:\\", "X:"}) {
    installation_.Configure(
        "[KXDefault]\nInstalledData=lp1,DATA/lp1\nAddressBookData=DATA/books\n"
        "AllInstalledData=gbr," +
        directory + "\n");
    const std::vector<ACCValue> unused = Report(kUnusedData);
    ASSERT_EQ(unused.size(), 1U) << directory;
    EXPECT_EQ(Change(kUnusedData, unused[0].id, kRemove), housekeeping::kInvalidConfiguration)
        << directory;
    EXPECT_EQ(Report(kUnusedData), unused) << directory;
  }
  std::filesystem::current_path(before);
  KXMapDrive('X', nullptr, 0);
}

TEST_F(DataReleases, DeleteNoFolderWhoseFileIsNoDataSet) {
  installation_.Configure(
      "[KXDefault]\nInstalledData=lp1,DATA/lp1\nAllInstalledData=gbr,DATA/gbr2\n");
  const std::vector<ACCValue> unused = Report(kUnusedData);
  ASSERT_EQ(unused.size(), 1U);
  installation_.folder.Write("gbr2/gbr.tpx", "somebody's letter");
  EXPECT_EQ(Change(kUnusedData, unused[0].id, kRemove), 0);
  EXPECT_TRUE(installation_.folder.Has("gbr2/gbr.tpx"));
}

TEST_F(DataReleases, NeverDeleteTheConfigurationThatLiesWithThem) {
  const std::string folder = installation_.folder.Path("gbr2");
  installation_.folder.Write("gbr2/kxwserve.ini",
                             "[KXDefault]\nAllInstalledData=gbr," + folder + "\n");
  setenv("KXWSERVE", folder.c_str(), 1);
  const std::vector<ACCValue> unused = Report(kUnusedData);
  ASSERT_EQ(unused.size(), 1U);
  EXPECT_EQ(Change(kUnusedData, unused[0].id, kRemove), housekeeping::kInvalidConfiguration);
  EXPECT_TRUE(installation_.folder.Has("gbr2/kxwserve.ini"));
}

TEST_F(DataReleases, HeadTheirColumnsInTheCurrentLanguage) {
  KXSetLanguage(33);
  COMReportFields request{.end_point = housekeeping_.end_point.get(), .api = kApi};
  ASSERT_EQ(COMDispatch(request), 0);
  ASSERT_EQ(request.fields.size(), 4U);
  for (const COMReportField& field : request.fields) {
    EXPECT_EQ(field.unit, u"Base de données\tVersion\tEmplacement"_w);
  }
}

}  // namespace
