// The library among servers that die, hang, come back and change their data, and among threads that
// search, cancel, close and shut down all at once.
#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <optional>

#include "api/pool/ticks.h"
#include "api/testing/own_release.h"
#include "api/testing/test_caller.h"
#include "api/workers.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/testing/test_port.h"
#include "kernel/program/start.h"
#include "kernel/testing/eventually.h"
#include "samples/testing/running_server.h"

namespace api {
namespace {

using testing::AnyOf;
using testing::Contains;
using testing::HasSubstr;

// In milliseconds of the library's clock, which AdvanceClock moves on without any real waiting.
constexpr uint32_t kMinute = 60000;

// A server that can be killed and started again at the same address.
struct TestServer {
  explicit TestServer(std::string folder = ZEL_SAMPLE_DATA) : installation(std::move(folder)) {
    Start();
  }
  // Serves for the first start and for a restart. emplace destroys a running program before it
  // makes the next one, so the address is free again. The folder is put into the environment each
  // time, because another TestServer may have set its own since.
  void Start() {
    setenv("KXWSERVE", installation.c_str(), 1);
    program.emplace(port.Place());
  }

  const std::string installation;
  // Kept for the whole life of the object, so a restarted server has the address that the
  // configuration names. It is declared before program and so outlives it.
  const TestPort port;
  // Empty while the server is dead: reset() kills it and Start() brings it back.
  std::optional<RunningServer> program;
};

// Takes connections and never answers. Nobody waits for it in earnest: when the first client has
// come, the library's next minute is over.
class SilentServer {
 public:
  SilentServer() {
    const int yes = 1;
    const sockaddr_in address = {AF_INET, htons(port.Number()), {htonl(INADDR_LOOPBACK)}, {}};
    EXPECT_EQ(setsockopt(socket_, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes), 0);
    EXPECT_EQ(bind(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    // Nothing ever calls accept. The system completes connections up to the backlog by itself, so
    // a client connects and then waits for an answer in vain.
    EXPECT_EQ(listen(socket_, 100), 0);
    first_client_ = std::jthread([this] {
      // A listening socket becomes readable when a connection is waiting. The 60000 is real time
      // and only limits how long the thread lives if no client comes.
      pollfd client = {socket_, POLLIN, 0};
      EXPECT_EQ(poll(&client, 1, 60000), 1);
      AdvanceClock(kMinute);
    });
  }
  ~SilentServer() {
    // The thread polls the socket, so it must have ended before the socket is closed. Left to the
    // member's own destructor, the join would come after the close.
    first_client_.join();
    close(socket_);
  }

  const TestPort port;

 private:
  // Close-on-exec keeps programs started later from inheriting the socket and holding the port.
  // The default initialiser runs before the constructor's body, which already needs the socket.
  const int socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  std::jthread first_client_;
};

// Gives "ServerAddress=A", then "+B" on a line that continues the list. It ends with a line break,
// so callers can append further settings. Any two types with a port will do.
std::string Naming(const auto& first, const auto& second) {
  return "ServerAddress=" + first.port.Address() + "\n+" + second.port.Address() + "\n";
}

// On failure the status is returned as text. It equals no address, so a comparison with a server's
// address fails and the handles are not touched.
std::string ServerOf(const TestCaller& caller) {
  InternalHandles handles;
  const KXStatus status = UPIGetInternalHandles(caller, &handles);
  return status == 0 ? handles.connection->Address() : std::to_string(status);
}

// Returns only when all threads are done, because the destructor of each jthread joins it. That is
// why work may refer to locals of the caller. Each thread gets its own copy of work and a number
// from 0 on.
template <typename Work>
void InThreads(int count, Work work) {
  std::vector<std::jthread> threads;
  for (int number = 0; number < count; ++number) threads.emplace_back(work, number);
}

// The library's minutes pass quickly while the work runs.
template <typename Work>
void InFastTime(Work work) {
  // Every 5 ms of real time the clock moves by a second, so a minute takes at least 300 ms. When
  // work returns, the destructor stops the thread and joins it.
  const std::jthread clock([](const std::stop_token& stop) {
    for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(5))) {
      AdvanceClock(1000);
    }
  });
  work();
}

TEST(ServersThreads, ThreeCallersShareFourConnectionsToTwoServers) {
  const TestServer first, second;
  const TestConfiguration configuration(
      Naming(first, second) + "MaxConnections=4\nConnectionStrategy=0\nLoadSharing=Yes\n");
  // With three callers that keep changing between two data sets, connections are handed around all
  // the time. An answer that reached the wrong caller would show as a wrong address.
  InThreads(3, [&](int) {
    const TestCaller caller(configuration);
    for (int round = 0; round < 100; ++round) {
      ASSERT_EQ(KX_SetActiveData(caller, "GBR"), 0);
      ASSERT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
      ASSERT_EQ(KX_SetActiveData(caller, "USA"), 0);
      ASSERT_EQ(caller.Find("123 main st, anytown"), "123 Main St|Anytown NY 12395");
    }
  });
}

TEST(ServersThreads, AKilledServerFailsOneSearchAndIsUsedAgainWhenItIsBack) {
  TestServer first, second;
  const TestConfiguration configuration(Naming(first, second) + "LoadSharing=Yes\n");
  const TestCaller caller(configuration), another(configuration);
  // With the load shared, the second caller goes to the other server. The rest of the test needs
  // this, since one of the two must survive.
  EXPECT_NE(ServerOf(caller), ServerOf(another));
  caller.Type("high street");
  // Which server the caller got is not fixed, so the one to kill is looked up.
  TestServer& victim = ServerOf(caller) == first.port.Address() ? first : second;
  victim.program.reset();

  // The running search lived on the dead server and cannot be moved, so it fails and its status
  // stays lost. Only a new search goes to the other server.
  EXPECT_EQ(KX_StepIn(caller, 0), KX_ERR_CONNECTION_LOST);
  EXPECT_EQ(KX_GetSearchStatus(caller, nullptr, nullptr, nullptr), KX_ERR_CONNECTION_LOST);
  for (int round = 0; round < 5; ++round)
    EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
  EXPECT_EQ(ServerOf(caller), ServerOf(another));

  victim.Start();
  // The lost server is tried again only after some time, so the clock is moved on instead of
  // waiting.
  AdvanceClock(kMinute);
  // Each attempt opens a new caller, because a server is chosen at the opening. KX_Close stands
  // first in the condition, so it runs even when the caller is not on the restarted server.
  EXPECT_TRUE(Eventually([&] {
    const TestCaller newcomer(configuration);
    const bool on_victim = ServerOf(newcomer) == victim.port.Address();
    EXPECT_EQ(newcomer.Find(kHighStreetSearch), kHighStreetAddress);
    return KX_Close(newcomer) == 0 && on_victim;
  }));
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
  EXPECT_NE(ServerOf(caller), ServerOf(another)) << "the load is shared again";
}

TEST(ServersThreads, ARestartBetweenSearchesIsNotNoticed) {
  TestServer server;
  const TestConfiguration configuration("ServerAddress=" + server.port.Address() + "\n");
  const TestCaller caller(configuration);
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
  // This replaces the running server, so the caller's connection is dead without its knowledge.
  // The next search has to connect again by itself and succeed.
  server.Start();
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);

  server.program.reset();
  int32_t handle = 0;
  // With no server left, the search and a new open both report the loss.
  EXPECT_EQ(KX_Search(caller, kHighStreetSearch), KX_ERR_CONNECTION_LOST);
  EXPECT_EQ(KX_Open(configuration.file.c_str(), "Test", &handle), KX_ERR_CONNECTION_LOST);
  server.Start();
  AdvanceClock(kMinute);
  // While the library itself asks whether the server is back, callers are told that it is lost.
  EXPECT_TRUE(Eventually([&] { return caller.Find(kHighStreetSearch) == kHighStreetAddress; }));
}

TEST(ServersThreads, IdleConnectionsToALostServerAreClosed) {
  TestServer first, second;
  const TestConfiguration configuration(Naming(first, second) + "ConnectionLingerTime=-1\n");
  const TestCaller callers[] = {TestCaller(configuration), TestCaller(configuration),
                                TestCaller(configuration)};
  // Counts the sockets of this process: the links in /proc/self/fd that lead to one begin with
  // "socket:". Other sockets may be among them, so only the change in the number means anything.
  // The error code keeps a descriptor that vanishes while it is read from throwing.
  const auto sockets = [] {
    std::error_code closed_meanwhile;
    return std::ranges::count_if(
        std::filesystem::directory_iterator("/proc/self/fd"), [&](const auto& descriptor) {
          return std::filesystem::read_symlink(descriptor, closed_meanwhile)
              .string()
              .starts_with("socket:");
        });
  };
  // All three searches run before the first one ends. One after another, they could share a single
  // connection and leave too few idle ones.
  for (const TestCaller& caller : callers) caller.Type("high street");
  for (const TestCaller& caller : callers) EXPECT_EQ(KX_EndSearch(caller), 0);
  const auto idle = sockets();
  first.program.reset();
  // This search is what lets the library find out that the server is gone. It must then close the
  // idle connections to it as well, not just the one it tried.
  EXPECT_EQ(callers[0].Find(kHighStreetSearch), kHighStreetAddress);
  EXPECT_LT(sockets(), idle);
}

TEST(ServersThreads, AMapThatOnlyTheSecondServerHasIsFoundThere) {
  const TestFolder british;
  // This server offers just the sample data, so the USA has to come from the second one.
  british.Write("kxwserve.ini", ServerConfiguration(ZEL_SAMPLE_DATA));
  const TestServer first(british.Path()), second;
  // EqualServers=No tells the library that the servers may differ in their data. The caller must
  // end up at the second although the first is named before it.
  const TestConfiguration configuration(Naming(first, second) +
                                        "LoadSharing=Yes\nEqualServers=No\n");
  const TestCaller caller(configuration, "USA");
  EXPECT_EQ(ServerOf(caller), second.port.Address());
  EXPECT_THAT(caller.Find("123 main st, anytown"), HasSubstr("123 Main St"));
}

// As a web server does that opens the library and then forks its workers.
TEST(Servers, AForkedChildHasConnectionsOfItsOwnAndCanShutDown) {
  const TestServer server;
  const TestConfiguration configuration("ServerAddress=" + server.port.Address() + "\n");
  const TestCaller caller(configuration);
  // This makes sure that a connection is open before the fork, because the child then gets a copy
  // of its socket.
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
  // After the fork both processes hold the same socket. Parent and child search for different
  // addresses at the same time, so an answer taken by the wrong one would be noticed.
  const pid_t child = fork();
  if (child == 0) {
    alarm(60);  // a child that hangs does not outlive the test
    int wrong = 0;
    for (int round = 0; round < 100; ++round) {
      wrong += caller.Find("7 station road, anytown") != "7 Station Road|Anytown|AB1 3EF";
    }
    KX_Shutdown();
    // At most 100 wrong answers fit into an exit code, which keeps only 8 bits. _exit skips the
    // destructors and exit handlers, which belong to the parent.
    _exit(wrong);
  }
  for (int round = 0; round < 100; ++round) {
    EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
  }
  int status = -1;
  EXPECT_EQ(waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0);
}

TEST(Servers, AFullPoolRefusesUntilASearchEnds) {
  for (const char* strategy : {"0", "1", "2", "3"}) {
    SCOPED_TRACE(strategy);
    const TestConfiguration configuration(
        "MaxConnections=1\nConnectionStrategy=" + std::string(strategy) + "\n");
    // Both callers can be open with a limit of one connection, since only a running search keeps
    // it. KX_EndSearch gives it back for the next one.
    const TestCaller first(configuration, "USA"), second(configuration);
    EXPECT_EQ(KX_Search(first, "main st"), 0);
    EXPECT_EQ(KX_Search(second, "high street"), KX_ERR_TOO_MANY_CONNECTIONS);
    EXPECT_EQ(KX_EndSearch(first), 0);
    EXPECT_EQ(second.Find(kHighStreetSearch), kHighStreetAddress);
  }
}

TEST(ServersThreads, ConnectionsOnDemandAreClosedWhenTheyHaveLingered) {
  const TestConfiguration configuration("ConnectOnDemand=Yes\nComponentLog=KXUPIRESOURCES,2\n");
  const TestCaller caller(configuration);
  // The log names the data only once the connection has been closed, so the text serves as the
  // sign for it.
  const auto is_freed = [&] { return configuration.Log().find("DATA:GBR") != std::string::npos; };
  caller.Find(kHighStreetSearch);
  EXPECT_FALSE(is_freed());
  AdvanceClock(kMinute);
  EXPECT_TRUE(Eventually(is_freed));
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
}

// An asynchronous search that cannot end, because its server is stopped.
class HungServerThreads : public testing::Test {
 protected:
  HungServerThreads() {
    EXPECT_EQ(KX_SetEngineOption(caller_, KX_OPTION_ASYNC_SEARCH, 1), 0);
    EXPECT_EQ(caller_.State(), KX_STATE_NO_SEARCH);
    // The freeze comes last, because opening the caller above needs a server that answers.
    server_.program->Freeze();
  }
  bool SearchEnds() const {
    return Eventually([&] { return caller_.Status(KX_STATUS_SEARCHING) == 0; });
  }

  // The order matters: the configuration needs the server's address, and the caller needs the
  // configuration. They go in reverse, so the caller is closed while the server still exists.
  TestServer server_;
  // The engine's time limit starts at 0 here. Tests that want a search to run out of time set
  // KX_OPTION_TIMEOUT themselves.
  const TestConfiguration configuration_{"ServerAddress=" + server_.port.Address() +
                                         "\nEngineTimeout=0\nBackgroundThreads=No\n"};
  const TestCaller caller_{configuration_};
};

TEST_F(HungServerThreads, OnlyWatchingAndCancellingWorkWhileTheSearchRuns) {
  ASSERT_EQ(KX_Search(caller_, "high street"), 0);
  EXPECT_EQ(caller_.State(), KX_STATE_SEARCHING);
  EXPECT_EQ(KX_Search(caller_, "mill lane"), KX_ERR_OUT_OF_SEQUENCE);
  EXPECT_EQ(KX_SetActiveData(caller_, "USA"), KX_ERR_OUT_OF_SEQUENCE);
  // Called from another thread while the server is still frozen. InThreads waits for the call, so
  // the test would hang if this kind of cancelling waited for the search to end.
  InThreads(1, [&](int) { EXPECT_EQ(KX_CancelSearch(caller_, KX_CANCEL_AND_RETURN), 0); });
  server_.program->Thaw();
  ASSERT_TRUE(SearchEnds());
  EXPECT_TRUE(caller_.State() & KX_STATE_CANCELLED);

  // The cancelled search must be ended first. After that the same caller can search again as if
  // nothing had happened.
  ASSERT_EQ(KX_EndSearch(caller_), 0);
  ASSERT_EQ(KX_Search(caller_, "high street"), 0);
  ASSERT_TRUE(SearchEnds());
  EXPECT_EQ(caller_.State(), KX_STATE_REFINING);
}

TEST_F(HungServerThreads, ASecondCallerIsRefusedAndTheFirstKeepsItsClaim) {
  // Without the asynchronous option the search stays inside its call, so the searching thread
  // holds the handle until the server is thawed.
  ASSERT_EQ(KX_SetEngineOption(caller_, KX_OPTION_ASYNC_SEARCH, 0), 0);
  std::jthread searcher([&] { EXPECT_EQ(caller_.Find(kHighStreetSearch), kHighStreetAddress); });
  EXPECT_TRUE(Eventually([&] { return caller_.State() == KX_STATE_SEARCHING; }));
  EXPECT_EQ(KX_GetEngine(caller_, nullptr), KX_ERR_HANDLE_IN_USE);
  // Asked twice on purpose: if the first refusal gave up the searcher's claim, the second call
  // would get through.
  EXPECT_EQ(KX_GetEngine(caller_, nullptr), KX_ERR_HANDLE_IN_USE);
  server_.program->Thaw();
}

TEST_F(HungServerThreads, TheSearchsOwnLimitEndsIt) {
  ASSERT_EQ(KX_SetEngineOption(caller_, KX_OPTION_TIMEOUT, 10000), 0);
  ASSERT_EQ(KX_Search(caller_, "high street"), 0);
  // The limit of 10000 ms is ten steps of the fast clock, so it is reached after about 50 ms.
  InFastTime([&] { EXPECT_TRUE(SearchEnds()); });
  EXPECT_EQ(KX_GetSearchStatus(caller_, nullptr, nullptr, nullptr), KX_ERR_CONNECTION_LOST);
  EXPECT_EQ(caller_.State(), KX_STATE_NO_SEARCH | KX_STATE_TIMED_OUT);

  server_.program->Thaw();
  ASSERT_EQ(KX_SetEngineOption(caller_, KX_OPTION_ASYNC_SEARCH, 0), 0);
  // Running out of time costs only that one search. The caller connects again once the server
  // answers.
  EXPECT_EQ(caller_.Find(kHighStreetSearch), kHighStreetAddress);
}

TEST_F(HungServerThreads, NobodyWaitsLongForTypedownOnAnIdleConnection) {
  const auto status = [&] { return KX_GetSearchStatus(caller_, nullptr, nullptr, nullptr); };
  // The fixture has already frozen the server, and each round leaves it frozen and counted as
  // lost. So it is thawed, and a minute passes until the library tries it again.
  const auto recover = [&] {
    server_.program->Thaw();
    AdvanceClock(kMinute);
  };
  ASSERT_EQ(KX_SetEngineOption(caller_, KX_OPTION_TIMEOUT, 10000), 0);
  // The server is first asked for the engine, or else for the list that typedown begins with.
  for (const int32_t idle_engine : {KX_ENGINE_SINGLE_LINE, KX_ENGINE_TYPEDOWN}) {
    SCOPED_TRACE(idle_engine);
    recover();
    ASSERT_EQ(KX_SetEngine(caller_, idle_engine), 0);
    ASSERT_EQ(status(), 0);
    // Ending the search leaves the connection idle with the engine just used. This decides what
    // the server is asked for first when typedown takes the connection over.
    ASSERT_EQ(KX_EndSearch(caller_), 0);
    ASSERT_EQ(KX_SetEngine(caller_, KX_ENGINE_TYPEDOWN), 0);
    server_.program->Freeze();
    // The server is frozen only after the engine is set, so this is the call that hangs. It has to
    // come back when the 10 seconds of the limit have passed on the fast clock.
    InFastTime([&] { EXPECT_EQ(status(), KX_ERR_CONNECTION_LOST); });
  }
  recover();
  EXPECT_EQ(status(), 0);
}

TEST_F(HungServerThreads, AShutdownDoesNotWaitForIt) {
  ASSERT_EQ(KX_Search(caller_, "high street"), 0);
  // The search is still running on the frozen server. The shutdown must give up on it, and the log
  // says so.
  InFastTime(KX_Shutdown);
  EXPECT_THAT(configuration_.Log(), HasSubstr("unable to continue search"));
}

// The port takes the connection, but nobody ever answers.
TEST(ServersThreads, AShutdownDoesNotWaitForAnOpenThatHangs) {
  TestServer server;
  server.program->Freeze();
  // The limit is an hour and the clock is not moved here, so only the shutdown can end the open.
  const TestConfiguration configuration("ServerAddress=" + server.port.Address() +
                                        "\nTransactionTimeout=3600000\n");
  int32_t handle = 0;
  std::atomic<bool> over = false;
  const std::jthread opener([&] {
    EXPECT_EQ(KX_Open(configuration.file.c_str(), "Test", &handle), KX_ERR_CONNECTION_LOST);
    over = true;
  });
  // Waits until the open is under way. A shutdown that came first would have nothing to interrupt.
  EXPECT_TRUE(Eventually([] { return KXStartCount() > 0; }));
  // In a thread of its own, so that a shutdown that hangs does not keep the test from reaching the
  // line that kills the server.
  const std::jthread stopper(KX_Shutdown);
  EXPECT_TRUE(Eventually([&] { return over.load(); }));
  // Frees both threads in case the expectation above has failed. They are joined at the end of the
  // block, which would otherwise never come.
  server.program.reset();
}

TEST(ServersThreads, ANewCallerPassesOverAServerThatHangs) {
  // It moves the clock on by a minute when its first client arrives, so the caller's wait for it
  // ends soon in real time.
  const SilentServer first;
  const TestServer second;
  const TestConfiguration configuration(Naming(first, second));
  const TestCaller caller(configuration);
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
}

// With data of their own on each server, a search asks all of them who has the data that it needs.
TEST(ServersThreads, OnlyOneSearchWaitsForAServerThatHangs) {
  const TestServer first;
  const SilentServer second;
  const TestConfiguration configuration(Naming(first, second) + "EqualServers=No\n");
  const TestCaller caller(configuration);
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);

  AdvanceClock(kMinute);  // long enough to try the server again
  // Measured in real time. The silent server moves the clock only for its first client, so a
  // second wait would not be cut short and would show here.
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(15));
}

TEST(ReleasesThreads, RunningSearchesKeepTheirReleaseAndNewOnesGetTheNewOne) {
  const TestFolder installation;
  ASSERT_TRUE(
      BuildRelease(installation.Path("new"), "15/06/2026", LongStreet("New", "LT1 1AA", 1)));
  // The server starts with the sample data. The new release is already built, but no configuration
  // names it until later.
  installation.Write("kxwserve.ini", ServerConfiguration(ZEL_SAMPLE_DATA));
  setenv("KXWSERVE", installation.Path().c_str(), 1);
  const TestConfiguration configuration("EngineTimeout=0\n", "");
  const TestCaller running(configuration), newcomer(configuration);
  ASSERT_EQ(KX_SetEngineOption(running, KX_OPTION_STATELESS, 1), 0);
  // This search stays open through the change of releases and so keeps a connection to the old
  // one.
  running.Type("high street");
  const std::string old_street = running.Detail(0, KX_DETAIL_MONIKER);

  // Searches without a pause while the data changes. Its address must be found at every moment,
  // before, during and after the change.
  std::jthread busy([&](const std::stop_token& stop) {
    const TestCaller caller(configuration);
    while (!stop.stop_requested()) {
      ASSERT_THAT(caller.Find(kHighStreetSearch), HasSubstr("12 High Street, Anytown"));
    }
  });
  installation.Write("kxwserve.ini", ServerConfiguration(installation.Path("new")));
  InternalHandles handles;
  ASSERT_EQ(UPIGetInternalHandles(running, &handles), 0);
  ASSERT_EQ(HKCDispatch(HKCRefresh{handles.housekeeping}), 0);
  // The clock jumps 31 minutes, so that the library looks for changed data now instead of in half
  // an hour.
  AdvanceClock(31 * kMinute);
  // Largeton is the sign of the new release: once a search finds it, new searches no longer go to
  // the old one.
  EXPECT_TRUE(Eventually(
      [&] { return newcomer.Find("new avenue").find("Largeton") != std::string::npos; }));
  // Assigning an empty jthread asks the old thread to stop and joins it, so its connection is no
  // longer in use from here on.
  busy = {};

  // The search begun before the change goes on in the old release. Its houses are the measure for
  // the restored monikers below.
  const Texts houses = running.StepIn();
  running.Type("12");
  EXPECT_THAT(running.Lines(), Contains(HasSubstr("12 High Street, Anytown")));

  // An old moniker works as long as a connection to its release is left, and waits for one that is
  // lent. The pause only makes it likely that it has to.
  std::jthread waiting([&] {
    EXPECT_EQ(newcomer.Restore(old_street), houses);
    EXPECT_EQ(KX_EndSearch(newcomer), 0);
  });
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  // This gives back the connection to the old release, for which the other thread may be waiting.
  ASSERT_EQ(KX_EndSearch(running), 0);
  waiting.join();
  EXPECT_EQ(running.Restore(old_street), houses);
  // The shutdown closes the last connection to the old release. From now on the old moniker has
  // nothing to return to and counts as expired, unless the settings ignore that.
  KX_Shutdown();
  EXPECT_EQ(KX_SetStateFromSPM(TestCaller(configuration), old_street.c_str(), ""),
            KX_ERR_MONIKER_EXPIRED);
  const TestConfiguration lenient("EngineTimeout=0\nIgnoreSPMExpiry=Yes\n", "");
  EXPECT_EQ(KX_SetStateFromSPM(TestCaller(lenient), old_street.c_str(), ""), 0);
}

TEST(LibraryThreads, WatchersNeverDisturbTheOperator) {
  const TestConfiguration configuration;
  const TestCaller caller(configuration, "GBR", KX_ENGINE_TYPEDOWN);
  // The watcher uses the same handle as the operator, all the time. It must never be told that the
  // handle is in use, and neither must the operator.
  const std::jthread watcher([&](const std::stop_token& stop) {
    while (!stop.stop_requested())
      ASSERT_EQ(KX_GetSearchStatus(caller, nullptr, nullptr, nullptr), 0);
  });
  for (int round = 0; round < 50; ++round) {
    // One round goes down from the town to the street, and the search for "12" then gives the
    // house.
    for (const char* text : {"anyt", "high"}) {
      ASSERT_EQ(KX_Search(caller, text), 0);
      ASSERT_EQ(KX_StepIn(caller, 0), 0);
    }
    ASSERT_EQ(caller.Find("12"), kHighStreetAddress);
  }
}

TEST(LibraryThreads, SearchCancelCloseAndShutdownRace) {
  const TestConfiguration configuration;
  std::atomic<int> searches = 0;
  // These are the codes that a call may get when another thread has closed, cancelled or claimed
  // its handle. Any other one, such as a lost connection, is a failure.
  const auto expect_orderly = [](int32_t status) {
    EXPECT_THAT(status, AnyOf(0, KX_ERR_BAD_HANDLE, KX_ERR_HANDLE_IN_USE, KX_ERR_OUT_OF_SEQUENCE,
                              KX_ERR_BAD_INDEX, KX_ERR_BAD_STEP));
  };
  // Threads 0 to 2 open, search and close, thread 3 cancels and watches, and thread 4 closes and
  // shuts down under the others.
  InThreads(5, [&](int role) {
    for (int round = 0; searches < 200; ++round) {
      // Threads 3 and 4 go through the handles 1, 2 and 3 without knowing whose they are: round 4
      // gives 1 + 4 % 3 = 2. For the searching threads KX_Open replaces the number.
      int32_t handle = 1 + round % 3;
      if (role < 3) {
        // The open alone must always succeed, even when a shutdown is going on.
        ASSERT_EQ(KX_Open(configuration.file.c_str(), "Test", &handle), 0) << Errors();
        expect_orderly(KX_SetActiveData(handle, "GBR"));
        expect_orderly(KX_SetEngine(handle, 1 + round % 2));
        for (const int32_t option :
             {KX_OPTION_ASYNC_SEARCH, KX_OPTION_ASYNC_STEP_IN, KX_OPTION_ASYNC_REFINE}) {
          // Thread 0 works synchronously and threads 1 and 2 asynchronously, so both ways meet in
          // the race.
          expect_orderly(KX_SetEngineOption(handle, option, role > 0));
        }
        expect_orderly(KX_Search(handle, "anytown"));
        // Counted whatever the search returned. This number ends all five loops, and up to two
        // threads may still go beyond 200.
        ++searches;
        expect_orderly(KX_StepIn(handle, 0));
        expect_orderly(KX_FormatResult(handle, 0, "", nullptr, nullptr));
        expect_orderly(KX_Close(handle));
      } else if (role == 3) {
        expect_orderly(KX_CancelSearch(handle, round % 2));
        expect_orderly(KX_GetSearchStatus(handle, nullptr, nullptr, nullptr));
        if (round % 7 == 0) expect_orderly(KX_EndSearch(handle));
        std::this_thread::yield();
      } else {
        const int seen = searches;
        // Lets five more searches happen between two strikes, or the others would hardly get
        // anywhere. The bound of 200 is needed at the end: after 198, a wait for 203 might never
        // be over.
        EXPECT_TRUE(Eventually([&] { return searches >= std::min(seen + 5, 200); }));
        round % 3 == 0 ? KX_Shutdown() : expect_orderly(KX_Close(handle));
      }
    }
  });
}

}  // namespace
}  // namespace api
