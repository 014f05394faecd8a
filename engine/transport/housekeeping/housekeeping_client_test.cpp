/*
 * Runs the client calls against a housekeeping server in the test's own process and, in the
 * HousekeepingClient fixture, against a handler that sends whatever bytes the test has chosen.
 * Start() gives a Program with a connection and a client of its own, and tests compare what such
 * programs are given before and after a refresh, a reload or a write. The count of bytes received
 * shows whether a content travelled or only its id. The order of steps matters, since programs of
 * one test share the server and the cache of the process.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "engine/transport/housekeeping/testing/test_housekeeping.h"
#include "engine/transport/testing/transport_fixture.h"
#include "kernel/error.h"
#include "kernel/program/language.h"
#include "kernel/testing/test_hex.h"
#include "kernel/thread.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Program = TestHousekeeping::Program;

KXStatus Refresh(const Program& program) {
  return HKCDispatch(HKCRefresh{.client = program.client.get()});
}

// A refused request marks the test as failed but does not end it, and the caller then goes on with
// an empty configuration.
KXIni Configuration(const Program& program) {
  HKCGetServerConfig request{.client = program.client.get()};
  EXPECT_EQ(HKCDispatch(request), 0);
  return request.configuration;
}

TEST(Housekeeping, TellsClientsWhatIsInstalled) {
  const TestHousekeeping housekeeping;
  const Program program = housekeeping.Start();
  const auto details = program.Details();
  EXPECT_THAT(program.Maps(), ElementsAre("GBR Great Britain", "GBN With names",
                                          "LPG Local and national", "USA United States"));
  // Index 1 is the map "GBN With names" in the list above, the one that brings the additional set.
  // The set is called "GBRNAM" elsewhere, so this also shows that the case of a name does not
  // matter.
  const HKHDataSet* names = HKHFindDataSet("gbrnam", HKHDataSet::kAdditional, details->maps[1]);
  ASSERT_NE(names, nullptr);
  EXPECT_EQ(names->description, "Residents");
  EXPECT_EQ(HKHRootDataSet(*names).name, "GBR");
  // The server knows the suppression set, but what it sends to clients leaves it out. Both halves
  // are needed: the second check alone would also pass if the set were not installed.
  EXPECT_NE(
      HKHFindDataSetInList("GBR", HKHDataSet::kSuppression, HKSAcquireDataEnvironment()->sets),
      nullptr);
  EXPECT_EQ(HKHFindDataSetInList("GBR", HKHDataSet::kSuppression, details->sets), nullptr);

  KXSetLanguage(33);
  // The refresh makes the program drop the details that it holds with their English texts. Without
  // it, Details would return the same entry again, whatever the language.
  EXPECT_EQ(Refresh(program), 0);
  EXPECT_EQ(program.Details()->maps[0].description, "Royaume-Uni");
}

TEST(Housekeeping, SendsOnlyTheIdOfWhatTheProcessHolds) {
  const TestHousekeeping housekeeping;
  const Program first = housekeeping.Start();
  const Program second = housekeeping.Start();
  // Brings the content into the cache of the process and keeps it alive, so that the second client
  // has an id to offer.
  const auto details = first.Details();
  EXPECT_EQ(second.Details(), details);
  // Four bytes are the 32-bit id alone. The equal pointers above show that both clients share one
  // entry.
  EXPECT_EQ(second.connection->BytesReceived(), 4U);
  // A reload does ask the server, which answers with the id once more: 4 + 4 = 8. The call of
  // Details after it is served from the client's own list, so the count stays at 8.
  EXPECT_EQ(HKCDispatch(HKCReloadDetails{.client = second.client.get()}), 0);
  EXPECT_EQ(second.connection->BytesReceived(), 8U);
  second.Details();
  EXPECT_EQ(second.connection->BytesReceived(), 8U);
}

TEST(Housekeeping, KeepsClientsOnTheirDataUntilTheyAsk) {
  const TestHousekeeping housekeeping;
  const Program old_client = housekeeping.Start();
  const Program refreshing = housekeeping.Start();
  const auto before = old_client.Details();
  // Changes only the file. Neither client sees anything of it until a refresh makes the server
  // read it.
  housekeeping.installation.Configure(
      "[KXDefault]\nInstalledData=gbr,DATA/gbr2\nDataMappings=NEW,New,GBR\n");
  EXPECT_EQ(Refresh(refreshing), 0);
  EXPECT_THAT(refreshing.Maps(), ElementsAre("NEW New"));

  // The server answers from the environment tied to this connection, which the other client's
  // refresh did not touch. The id is therefore the old one, and the reload ends with the same
  // entry as before.
  EXPECT_EQ(HKCDispatch(HKCReloadDetails{.client = old_client.client.get()}), 0);
  EXPECT_EQ(old_client.Details(), before);
  EXPECT_EQ(Refresh(old_client), 0);
  EXPECT_THAT(old_client.Maps(), ElementsAre("NEW New"));
  // Both clients have moved on to the new release by now, but these details still own the records
  // of the old one.
  EXPECT_EQ(before->maps[0].base->date_text, TestInstallation::kRelease);
}

TEST(Housekeeping, ServesTheSettingsOfBaseSetsButForTheServersOwn) {
  const TestHousekeeping housekeeping;
  const Program program = housekeeping.Start();
  HKCGetDataSetSettings request{.client = program.client.get(), .name = "GBR"};
  ASSERT_EQ(HKCDispatch(request), 0);
  EXPECT_EQ(kernel::IniValue(request.settings, "Engine", "Setting"), "for clients too");
  EXPECT_FALSE(KXIniHasSection(request.settings, "Engine.Server"));
  const uint64_t received = program.connection->BytesReceived();
  // The same name a second time is found in the client's list, so not one more byte arrives.
  ASSERT_EQ(HKCDispatch(request), 0);
  EXPECT_EQ(program.connection->BytesReceived(), received);

  // This set exists, but as an additional one, and the server looks for the name among base sets
  // only.
  request.name = "GBRNAM";
  EXPECT_EQ(HKCDispatch(request), housekeeping::kUnknownDataSet);
  EXPECT_THAT(housekeeping.installation.kernel.Log(), HasSubstr("Set 'GBRNAM' is not recognised."));
}

TEST(Housekeeping, WritesTheConfigurationAndReadsItAtTheNextRefresh) {
  const TestHousekeeping housekeeping;
  const Program program = housekeeping.Start();
  // Getting the configuration also makes the server note it as seen by this client. That noted
  // text goes into the save together with the edit.
  KXIni changed = Configuration(program);
  ASSERT_EQ(KXIniCopyText(changed), 0);
  ASSERT_EQ(KXIniSetStr(changed, "KXDefault", "DataMappings", "ONE,Only one,USA"), 0);
  HKCWriteServerConfig write{.client = program.client.get(), .configuration = changed};
  EXPECT_EQ(HKCDispatch(write), 0);

  const Program another = housekeeping.Start();
  // The file has been replaced but not yet read, so even a program that starts now is given the
  // four maps of the old configuration.
  EXPECT_EQ(another.Details()->maps.size(), 4U);
  // Writes the same edit again, this time followed by a refresh, after which the program has the
  // one new map.
  write.refresh = true;
  EXPECT_EQ(HKCDispatch(write), 0);
  EXPECT_THAT(program.Maps(), ElementsAre("ONE Only one"));
  // The edit did not touch this section, which must come back unchanged from the written file.
  KXIni letter = Configuration(program);
  EXPECT_EQ(kernel::IniValue(letter, "Letter", "AddressLine1"), "TName,N11");

  // A configuration that never arrived must not replace one that works.
  EXPECT_NE(HKCDispatch(HKCWriteServerConfig{.client = program.client.get()}), 0);
  // The refresh reads the file again, so the map found below proves that the file itself is intact
  // and not just what the server had in memory.
  EXPECT_EQ(Refresh(program), 0);
  EXPECT_THAT(program.Maps(), ElementsAre("ONE Only one"));
}

TEST(Housekeeping, ReplacesTheDataMapsOfItsProcessUntilTheNextRefresh) {
  const TestHousekeeping housekeeping;
  const Program program = housekeeping.Start();
  HKCReplaceDataMaps request{.client = program.client.get()};
  request.mappings = kernel::IniFromText("[KXDefault]\nDataMappings=TMP,For now,GBR\n");
  EXPECT_EQ(HKCDispatch(request), 0);
  EXPECT_THAT(program.Maps(), ElementsAre("TMP For now"));
  // Another client gets the replaced maps too, because the server runs in this process.
  EXPECT_THAT(housekeeping.Start().Maps(), ElementsAre("TMP For now"));
  // A refresh goes back to the configuration file and so ends the replacement.
  EXPECT_EQ(Refresh(program), 0);
  EXPECT_EQ(program.Details()->maps.size(), 4U);
}

TEST(Housekeeping, LooksAtDataThatIsNotInstalled) {
  const TestHousekeeping housekeeping;
  Program program = housekeeping.Start();
  HKCInfoFromPath request{.client = program.client.get(),
                          .path = housekeeping.installation.folder.Path("gbr2/gbr.tpx")};
  EXPECT_EQ(HKCDispatch(request), 0);
  HKCInfoFromPath missing{.client = program.client.get(), .path = "/no/such/set"};
  EXPECT_EQ(HKCDispatch(missing), housekeeping::kNoDataSets);
  // Closes the client and its connection before the set is looked at. The set must stay usable,
  // and its companions with it, because the request owns the whole list.
  program = {};
  ASSERT_NE(request.set, nullptr);
  EXPECT_EQ(request.set->date_text, TestInstallation::kNewRelease);
  EXPECT_NE(HKHFindChildDataSet(*request.set, "GBRDEM", HKHDataSet::kAddenza), nullptr);
}

TEST(Housekeeping, ReportsAFailedRefreshAndServesTheOldData) {
  const TestHousekeeping housekeeping;
  const Program program = housekeeping.Start();
  // Overwrites one installed set with settings that cannot be loaded. The refresh must say so,
  // while the client is given the environment that is still current, with all four maps.
  housekeeping.installation.WriteDataFile("lp1/lp1.tpx", "[KXDefault]\nSection=LP1\n");
  EXPECT_EQ(Refresh(program), -4785);
  EXPECT_EQ(program.Details()->maps.size(), 4U);
}

TEST(Housekeeping, ServesDataAgainThatWereAwayAtARefresh) {
  // Runs once with only the set that goes away and once with a second one that stays, so that
  // either no map or one map is left. The server has to search again in both cases.
  for (const std::string others : {"", "+lp1,DATA/lp1\n"}) {
    const TestHousekeeping housekeeping;
    const std::string& folder = housekeeping.installation.folder.Path();
    housekeeping.installation.Configure("[KXDefault]\nInstalledData=usa,DATA/usa\n" + others +
                                        "DataMappings=USA,,USA\n+LP1,,LP1\n");
    std::filesystem::rename(folder + "/usa", folder + "/away");
    const Program program = housekeeping.Start();
    // A set whose folder is away does not make the refresh fail. Its map is merely missing from
    // the list.
    ASSERT_EQ(Refresh(program), 0);
    const size_t left = program.Maps().size();
    EXPECT_EQ(left, others.empty() ? 0U : 1U);

    std::filesystem::rename(folder + "/away", folder + "/usa");
    const auto latest = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    // Each pass needs a new program, because a connection that has been given maps keeps them and
    // would not see the set return. The search may take a while, hence the pauses of 100 ms and
    // the limit of 30 seconds.
    while (housekeeping.Start().Maps().size() == left) {
      ASSERT_LT(std::chrono::steady_clock::now(), latest);
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
  }
}

TEST(Housekeeping, FindsAConfigurationThatComesLater) {
  const TestInstallation installation;
  // The file has to go before HKGInit runs, which must accept its absence and register the handler
  // all the same.
  ASSERT_TRUE(std::filesystem::remove(installation.folder.Path("kxwserve.ini")));
  COMOpenEndPoint open{.address = "KXLOCAL:", .in_callers_thread = true};
  ASSERT_EQ(COMDispatch(open), 0);
  ASSERT_EQ(HKGInit(*open.end_point), 0);
  COMConnect connect{.address = "KXLOCAL:"};
  ASSERT_EQ(COMDispatch(connect), 0);
  HKCCreateClient create{.connection = connect.connection.get()};
  ASSERT_EQ(HKCDispatch(create), 0);
  HKCGetDataDetails request{.client = create.client.get()};
  // The failed answer is not kept by the client, so the same request can succeed below once the
  // server has read the new file.
  EXPECT_EQ(HKCDispatch(request), housekeeping::kNoConfiguration);

  installation.Configure(TestInstallation::Configuration());
  EXPECT_EQ(HKCDispatch(HKCRefresh{.client = create.client.get()}), 0);
  EXPECT_EQ(HKCDispatch(request), 0);
}

TEST(Housekeeping, RefusesMessagesThatItCannotRead) {
  // Requests with an unknown code, and others that end too early or announce more than they bring.
  // The name 'G', 'B', 'R', 0 is complete, for instance, but the count of ids behind it is
  // missing. The bytes 0xFF, 0xFF, 1, 2, 3, 4 announce 65535 ids and bring one.
  const struct {
    uint32_t code;
    std::vector<uint8_t> bytes;
    KXStatus status;
  } cases[] = {
      {3001, {}, transport::kUnknownMessage},
      {3007, {}, transport::kUnknownMessage},
      {3002, {'G', 'B', 'R'}, transport::kMalformedMessage},
      {3002, {'G', 'B', 'R', 0}, transport::kMalformedMessage},
      {3003, {0, 0, 0xFF, 0xFF, 1, 2, 3, 4}, transport::kMalformedMessage},
      {3005, {}, transport::kMalformedMessage},
      {3006, {0xFF, 0xFF, 0xFF, 0xFF, 'A', 0}, transport::kMalformedMessage},
      {3008, {'/', 'x'}, transport::kMalformedMessage},
      {3009, {1, 0, 0, 0, 'A'}, transport::kMalformedMessage},
  };
  const TestHousekeeping housekeeping;
  const Program program = housekeeping.Start();
  for (const auto& [code, bytes, status] : cases) {
    bool replied = false;
    EXPECT_EQ(COMDispatch(COMTransact{.connection = program.connection.get(),
                                      .code = code,
                                      .parameter = 3,
                                      .bytes = bytes,
                                      .reply =
                                          [&](COMConnection&, const COMMessage&) {
                                            replied = true;
                                            return 0;
                                          }}),
              status)
        << code;
    // A refused request must be answered by its status alone, with no reply sent before the fault
    // was found.
    EXPECT_FALSE(replied) << code;
  }
  // The refused requests went over this same connection, which must still serve a proper one.
  EXPECT_EQ(program.Details()->maps.size(), 4U);
}

// A client in a process that has no housekeeping server of its own.
using HousekeepingClient = transport::TransportTest;

TEST_F(HousekeepingClient, TakesOnlyTheReplyThatItAskedForAndOnlyAWholeOne) {
  std::vector<std::pair<uint32_t, std::string>> replies;
  Open({.in_callers_thread = true});
  // Sends what the list holds at the time of each request, so the test changes the answers by
  // assigning to it between calls.
  Register(3001, 3100, [&](COMConnection& client, const COMMessage&) {
    for (const auto& [code, hex] : replies) {
      const std::vector<uint8_t> bytes = FromHex(hex);
      COMDispatch(COMReply{.connection = &client, .code = code, .parameter = 3, .bytes = bytes});
    }
    return 0;
  });
  const transport::OwnedConnection connection = Connect();
  HKCCreateClient create{.connection = connection.get()};
  ASSERT_EQ(HKCDispatch(create), 0);

  HKCInfoFromPath path{.client = create.client.get()};
  // The list is still empty, so no reply comes at all. For a path this means that no sets were
  // found, whereas the configuration below needs an entry and reports a malformed message.
  EXPECT_EQ(HKCDispatch(path), housekeeping::kNoDataSets);
  EXPECT_STREQ(KXErrorText(housekeeping::kNoDataSets), "No datasets found in location specified");

  HKCGetServerConfig server{.client = create.client.get()};
  EXPECT_EQ(HKCDispatch(server), transport::kMalformedMessage);
  replies = {{3017, "07000000"}};  // only the id, of something that nobody here holds
  EXPECT_EQ(HKCDispatch(server), transport::kMalformedMessage);
  // The message after the proper reply has a code that was not asked for, and must not spoil what
  // was read already.
  replies = {{3017, "07000000 01000000 4100 423d310a00"}, {3099, "ff"}};
  ASSERT_EQ(HKCDispatch(server), 0);
  EXPECT_EQ(kernel::IniValue(server.configuration, "A", "B"), "1");
}

TEST(HousekeepingThreads, ClientsShareWhatTheyGetWhileOthersRefresh) {
  const TestHousekeeping housekeeping;
  std::vector<std::thread> threads;
  for (int i = 0; i < 6; ++i) {
    // True for 0 and 3, so two of the six threads refresh while the other four only read.
    threads.emplace_back([&, refreshes = i % 3 == 0] {
      const KXThreadAttachment attached;
      for (int round = 0; round < 5; ++round) {
        // Each thread makes its own program in every round, since a client may be used by one
        // thread at a time. What they share is the server and the cache.
        const Program program = housekeeping.Start();
        EXPECT_EQ(refreshes ? Refresh(program) : 0, 0);
        EXPECT_EQ(program.Details()->maps.size(), 4U);
        KXIni configuration = Configuration(program);
        EXPECT_EQ(kernel::IniValue(configuration, "Letter", "AddressLineCount"), "6");
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
