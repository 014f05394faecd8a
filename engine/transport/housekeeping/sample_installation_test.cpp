// Housekeeping on the data files that the build compiles.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/transport/housekeeping/testing/test_housekeeping.h"
#include "kernel/program/language.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Gives the program folder a configuration with broken entries among good ones, then checks which
// maps are served, what is logged and how a change of language shows.
TEST(SampleInstallation, IsFoundBesideTheProgramAndServedWithoutItsBrokenLines) {
  const TestFolder program_folder;
  // A line that begins with + adds an entry to the key above it. InstalledData thus has five
  // entries, of which nofile and badline are unusable, and DataMappings has five, of which BAD
  // names no set.
  program_folder.Write("kxwserve.ini",
                       "[KXDefault]\n"
                       "InstalledData=gbr," ZEL_SAMPLE_DATA
                       "\n"
                       "+lpg," ZEL_SAMPLE_DATA
                       "\n"
                       "+usa," ZEL_SAMPLE_DATA
                       "\n"
                       "+nofile,/none\n"
                       "+badline\n"
                       "DataMappings=GBR,United Kingdom,GBR\n"
                       "+GBN,With names,GBRNAM+GBRMPS+GBR\n"
                       "+LPG,Local and national,LPG+GBR\n"
                       "+USA,United States,USA+USANAM\n"
                       "+BAD,Broken\n"
                       "044MappingNames=GBR,Great Britain\n"
                       "033MappingNames=GBR,Royaume-Uni\n");
  // The fixture also points KXWSERVE at a configuration of its own, but the program's directory is
  // searched first, so the file written above is the one in use.
  const TestHousekeeping housekeeping("ProgDir=" + program_folder.Path() + "\n");
  const auto program = housekeeping.Start();
  // GBR shows the name from 044MappingNames instead of the one in DataMappings. Maps without an
  // entry there keep their own description.
  EXPECT_THAT(program.Maps(), ElementsAre("GBR Great Britain", "GBN With names",
                                          "LPG Local and national", "USA United States"));
  EXPECT_EQ(program.Details()->maps[2].base->name, "LPG");
  for (const char* skipped : {"nofile.tpx at /none", "'badline'", "'BAD,Broken'"}) {
    EXPECT_THAT(housekeeping.installation.kernel.Log(), HasSubstr(skipped));
  }

  // Language 33 goes with the 033MappingNames line. The client was created before the change and
  // gets the French name after its refresh.
  KXSetLanguage(33);
  ASSERT_EQ(HKCDispatch(HKCRefresh{.client = program.client.get()}), 0);
  EXPECT_EQ(program.Maps()[0], "GBR Royaume-Uni");
}

TEST(SampleInstallation, HasAllThatItsConfigurationNames) {
  const TestHousekeeping housekeeping("ProgDir=" ZEL_SAMPLE_DATA "\n");
  const auto program = housekeeping.Start();
  HKCGetServerConfig server{.client = program.client.get()};
  ASSERT_EQ(HKCDispatch(server), 0);
  const auto details = program.Details();
  // A configured line that was skipped would leave fewer maps than DataMappings has lines.
  EXPECT_EQ(details->maps.size(),
            kernel::IniLines(server.configuration, "KXDefault", "DataMappings").size());
  for (const HKDataMap_t& map : details->maps) {
    HKCGetDataSetSettings base{.client = program.client.get(), .name = map.base->name};
    ASSERT_EQ(HKCDispatch(base), 0) << map.name;
    EXPECT_TRUE(KXIniHasSection(base.settings, map.base->section.c_str())) << map.name;
  }
  EXPECT_EQ(housekeeping.installation.kernel.Log(), "");
}

TEST(SampleInstallation, KeepsEachEngineFromOverridesThatItCannotRead) {
  const TestHousekeeping housekeeping("ProgDir=" ZEL_SAMPLE_DATA "\n");
  // The first four values are refused. The last one, S11:70;95, gets status 0, which shows that an
  // override as such is no error.
  const struct {
    const char *section, *key, *value;
    KXStatus status;
  } cases[] = {{"Override.Brenvik", "Filters", "?", housekeeping::kInvalidConfiguration},
               {"Override.Velmora", "SearchModes", "?", housekeeping::kInvalidConfiguration},
               {"NLD.Velmora", "StreetExact", "?", housekeeping::kInvalidConfiguration},
               {"Override.VelmoraShared", "CareOf", "?,,=", housekeeping::kInvalidConfiguration},
               {"Override.Velmora", "ScoreThreshold1", "S11:70;95", 0}};
  for (const auto& [section, key, value, status] : cases) {
    // Each case edits a fresh copy, so a value refused earlier cannot decide the status of a later
    // case.
    KXIni edited = kernel::IniCopy(HKSAcquireDataEnvironment()->configuration);
    ASSERT_EQ(KXIniSetStr(edited, section, key, value), 0);
    EXPECT_EQ(HKSTryConfiguration(edited), status) << key;
  }
}

}  // namespace
