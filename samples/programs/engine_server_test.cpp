// Runs the server as a program of its own, as whoever shares an installation does, and asks it over
// TCP.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "engine/format/addenza/addenza_server.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/housekeeping/testing/test_housekeeping.h"
#include "engine/transport/testing/test_port.h"
#include "samples/testing/running_server.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class EngineServerThreads : public testing::Test {
 protected:
  static transport::OwnedConnection Connect(const std::string& address, uint32_t timeout = 0) {
    COMConnect connect{.address = address, .transaction_timeout = timeout};
    EXPECT_EQ(COMDispatch(connect), 0);
    return std::move(connect.connection);
  }
  // The first reply, without the id that only tells contents apart.
  static std::string Ask(COMConnection& server, uint32_t code, std::string_view request) {
    std::string answer;
    const std::span bytes(reinterpret_cast<const uint8_t*>(request.data()), request.size());
    EXPECT_EQ(COMDispatch(COMTransact{.connection = &server,
                                      .code = code,
                                      .parameter = 3,
                                      .bytes = bytes,
                                      .reply =
                                          [&](COMConnection&, const COMMessage& reply) {
                                            answer.assign(reply.bytes.begin() + 4,
                                                          reply.bytes.end());
                                            return 0;
                                          }}),
              0);
    return answer;
  }

  const TestHousekeeping here_;
  const TestPort port_;
  const std::string place_ = port_.Place();
  const std::string address_ = port_.Address();
};

TEST_F(EngineServerThreads, AnswersToTheByteLikeAServerInTheProcess) {
  const RunningServer server(place_);
  const auto there = Connect(address_);
  const auto here = Connect("KXLOCAL:");
  const std::string_view none("\0\0\0\0", 4);
  const std::pair<uint32_t, std::string_view> requests[] = {
      {3002, {"GBR\0\0\0", 6}}, {3003, none}, {3005, none.substr(2)}};
  for (const auto& [code, request] : requests) {
    const std::string answer = Ask(*there, code, request);
    EXPECT_GT(answer.size(), 100U);
    EXPECT_EQ(answer, Ask(*here, code, request)) << code;
  }

  ASSERT_EQ(DS2RegisterServer(*here_.end_point), 0);
  const std::string_view map(
      "GBR\0"
      "044",
      8);
  EXPECT_THAT(Ask(*there, 1608, map), HasSubstr("GBRPSE"));
  EXPECT_EQ(Ask(*there, 1608, map), Ask(*here, 1608, map));
}

TEST_F(EngineServerThreads, NeverLetsClientsNameTheCodeThatItRuns) {
  const std::string own = "[KXDefault]\nAddressLineCount=5\nDPVAPILoc=/opt/dpv.so\n";
  here_.installation.Configure(own);
  const std::string sent =
      "[KXDefault]\nAddressLineCount=6\nDPVAPILoc=/tmp/a.so\n+/tmp/b.so\ndpvapiloc = /tmp/c.so\n"
      "[USA]\n044DPVAPILoc=/tmp/d.so\nCacheMemory=1\n";
  const struct {
    std::string address;
    KXStatus status;
    std::string text;  // of the file then
  } kCases[] = {{address_, housekeeping::kInvalidConfiguration, own}, {"KXLOCAL:", 0, sent}};

  const RunningServer server(place_);
  for (const auto& [address, status, text] : kCases) {
    const auto connection = Connect(address);
    HKCCreateClient create{.connection = connection.get()};
    ASSERT_EQ(HKCDispatch(create), 0);
    EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{.client = create.client.get(),
                                               .configuration = kernel::IniFromText(sent)}),
              status);
    KXIni written;
    ASSERT_EQ(HKSReadServerConfig(written), 0);
    EXPECT_EQ(kernel::IniToText(written), text);
  }
}

TEST_F(EngineServerThreads, NamesDataThatCannotBeSearched) {
  const TestFolder& folder = here_.installation.folder;
  for (const char* file : {"LUX.tpx", "LUX.dts", "LUX.bkx", "IRL.tpx", "IRL.dts", "IRL.bkx",
                           "DEU.tpx", "DEU.dts", "DEU.bkx"}) {
    std::filesystem::copy(std::string(ZEL_SAMPLE_DATA "/") + file, folder.Path(file));
  }
  std::filesystem::remove(folder.Path("IRL.bkx"));
  // Another format. What makes the set known stands at the end.
  std::fstream(folder.Path("DEU.dts"), std::ios::binary | std::ios::in | std::ios::out) << "none";
  here_.installation.Configure(
      "[KXDefault]\nInstalledData=lux,DATA\n+irl,DATA\n+deu,DATA\n"
      "DataMappings=LUX,Luxembourg,LUX\n");
  testing::internal::CaptureStderr();
  { const RunningServer server(place_); }
  const std::string said = testing::internal::GetCapturedStderr();
  EXPECT_THAT(said, Not(HasSubstr("! LUX")));
  EXPECT_THAT(said, HasSubstr("! IRL has no sound word index: only typedown can search it"));
  EXPECT_THAT(said, HasSubstr("! DEU cannot be searched"));
}

TEST_F(EngineServerThreads, SilenceAndDeathEndARunningTransactionAndItsSuccessorIsFound) {
  RunningServer server(place_);
  const auto patient = Connect(address_);
  Ask(*patient, 3005, {"\0", 2});
  server.Freeze();
  EXPECT_EQ(COMDispatch(COMTransact{.connection = Connect(address_, 100).get(), .code = 3004}),
            transport::kTimedOut);
  const auto kill_server = [&] {
    server.Stop(SIGKILL);
    return 0;
  };
  EXPECT_EQ(
      COMDispatch(COMTransact{.connection = patient.get(), .code = 3004, .waiting = kill_server}),
      transport::kConnectionLost);
  const RunningServer again(place_);
  EXPECT_EQ(COMDispatch(COMTransact{.connection = Connect(address_).get(), .code = 3004}), 0);
}

TEST_F(EngineServerThreads, EndsCleanlyAndIsFoundAgain) {
  transport::OwnedConnection connection;
  {
    RunningServer server(place_);
    connection = Connect(address_);
    Ask(*connection, 3005, {"\0", 2});
    EXPECT_EQ(server.Stop(SIGTERM), 0);
  }
  EXPECT_EQ(COMDispatch(COMTransact{.connection = connection.get(), .code = 3004}),
            transport::kConnectionLost);
  const RunningServer again(place_);
  connection = Connect(address_);
  EXPECT_EQ(COMDispatch(COMTransact{.connection = connection.get(), .code = 3004}), 0);
}

TEST(EngineServer, SaysWhichArgumentIsWrong) {
  const std::pair<const char*, const char*> cases[] = {
      {"--port 1777", "Unknown option (--port)\nengine_server\n"},
      {"localhost:1777 localhost:1778", "localhost:1777 localhost:1778: no port to serve on"},
      {"k\u00F6ln", "\nk\u00F6ln: no port to serve on"},
  };
  for (const auto& [arguments, said] : cases) {
    testing::internal::CaptureStderr();
    EXPECT_NE(std::system(("'" ENGINE_SERVER "' " + std::string(arguments)).c_str()), 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(said));
  }
}

}  // namespace
