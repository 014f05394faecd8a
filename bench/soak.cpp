// 200 clients of all engines on two engine_server processes, while one server after the other is
// killed and started again, and both get a new release of the British data.
//
//   ZEL_SOAK_MINUTES=20 soak
//
// Every answer must be the one that the engine gives in this process, or what zelcore.h says of a
// server that is gone or too slow, and nobody may wait long for either. It prints memory,
// descriptors and work of all three processes. They must end about where they stood when both
// servers had been started again for the first time, with the work shared; and when the clients
// have gone, neither a descriptor nor a megabyte of the heap may be left. Clients take up to half a
// minute to return to a server, so runs of less than five minutes can fail by chance. So can any
// run on a busy machine: the slower the searches, the more connections are busy at once, and stay.
#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <random>

#include "api/testing/own_release.h"
#include "api/testing/test_caller.h"
#include "api/workers.h"
#include "bench/memory_in_use.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/testing/test_port.h"
#include "kernel/testing/eventually.h"
#include "samples/testing/running_server.h"

namespace api {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr int kClients = 200;
constexpr auto kThinkingTime = 400ms;  // at most, between two searches of a client
constexpr int kRounds = 10;
constexpr auto kLongestWait = 60s;  // half a minute for reaching each server
constexpr const char* kTimedOut = "timed out";

struct Query {
  int32_t engine;
  const char* data;
  std::vector<const char*> texts;  // the first entry is stepped into between them
};
const Query kQueries[] = {
    {KX_ENGINE_SINGLE_LINE, "GBR", {"sampel bakery, hihg street, anytwon"}},
    {KX_ENGINE_SINGLE_LINE, "GBN", {"alex sample, ab1 2cd"}},
    {KX_ENGINE_TYPEDOWN, "GBR", {"anytown", "high st", "12"}},
    {KX_ENGINE_KEY_FINDER, "GBR", {"01632 960012"}},
    {KX_ENGINE_SAGORA, "USA", {"123 main st anytown"}},
    {KX_ENGINE_VERIFICATION, "USA", {"200 main st apt 5, anytown, ny 12395"}},
    {KX_ENGINE_BATCH, "GBR", {"12 hihg st, anytown"}},
    {KX_ENGINE_BATCH, "AUS", {"2/14 high st, sampleton nsw 2998"}},
};

int32_t Ask(int32_t handle, const Query& query, std::string* answer) {
  RETURN_IF_ERROR(KX_SetEngine(handle, query.engine));
  RETURN_IF_ERROR(KX_SetActiveData(handle, query.data));
  for (const char* const& text : query.texts) {
    if (&text != query.texts.data()) RETURN_IF_ERROR(KX_StepIn(handle, 0));
    RETURN_IF_ERROR(KX_Search(handle, text));
    int32_t state = 0;
    RETURN_IF_ERROR(KX_GetSearchStatus(handle, nullptr, nullptr, &state));
    if ((state & KX_STATE_TIMED_OUT) != 0) {
      *answer = kTimedOut;
      return 0;
    }
  }
  int32_t lines = 0;
  RETURN_IF_ERROR(KX_FormatResult(handle, 0, "", &lines, nullptr));
  for (int32_t i = 0; i < lines; ++i) {
    char line[256];
    RETURN_IF_ERROR(KX_GetFormattedLine(handle, i, line, sizeof line, nullptr, 0, nullptr));
    answer->append(line).append("|");
  }
  return 0;
}

// The address, or the error as a number.
std::string AnswerTo(int32_t handle, const Query& query) {
  std::string answer;
  const int32_t status = Ask(handle, query, &answer);
  KX_EndSearch(handle);
  return status == 0 ? answer : std::to_string(status);
}

Texts AnswersInProcess() {
  const TestConfiguration configuration;
  const TestCaller caller(configuration);
  Texts answers;
  for (const Query& query : kQueries) {
    answers.push_back(AnswerTo(caller, query));
    EXPECT_THAT(answers.back(), testing::ContainsRegex("(High|Main) St"));
  }
  return answers;
}

struct Usage {
  Usage() = default;
  explicit Usage(pid_t process) {
    const std::string folder = "/proc/" + std::to_string(process);
    descriptors = std::distance(std::filesystem::directory_iterator(folder + "/fd"), {});
    std::ifstream status(folder + "/status");
    for (std::string word; status >> word && word != "RssAnon:";) {
    }
    status >> kilobytes;
    constexpr int kFieldsBeforeTheTimes = 13;
    std::ifstream fields(folder + "/stat");
    int64_t user = 0, system = 0;
    std::string field;
    for (int i = 0; i < kFieldsBeforeTheTimes; ++i) fields >> field;
    fields >> user >> system;
    work = user + system;
  }

  // The pool keeps as many connections as were ever busy at once, which varies by chance.
  void ExpectNoMoreThan(const Usage& before) const {
    EXPECT_LT(kilobytes, before.kilobytes * 1.25);
    EXPECT_LT(descriptors, before.descriptors * 1.25);
  }

  int64_t kilobytes = 0, descriptors = 0, work = 0;  // in ticks of processor time
};

struct AllUsage {
  AllUsage(const std::string& when, pid_t client, pid_t first, pid_t second)
      : of_client(client), of_servers{Usage(first), Usage(second)} {
    std::printf("%-12s", when.c_str());
    for (const Usage& usage : {of_client, of_servers[0], of_servers[1]}) {
      std::printf("  %7ld kB %4ld descriptors %7ld ticks", usage.kilobytes, usage.descriptors,
                  usage.work);
    }
    std::printf("\n");
    std::fflush(stdout);
  }
  Usage Servers() const {
    Usage sum;
    for (const Usage& server : of_servers) {
      sum.kilobytes += server.kilobytes;
      sum.descriptors += server.descriptors;
    }
    return sum;
  }

  Usage of_client, of_servers[2];
};

class Server {
 public:
  Server() {
    Install(ZEL_SAMPLE_DATA);
    Restart();
  }

  void Restart() {
    program_.reset();
    setenv("KXWSERVE", folder_.Path().c_str(), 1);
    program_.emplace(port_.Place());
  }

  // As the editor does it: the file changes, and the running server is told to read it.
  void SwitchTo(const std::string& release) {
    Install(release);
    const std::string file = folder_.Write("one.ini", "[Test]\nServerAddress=" + Address() + "\n");
    int32_t handle = 0;
    InternalHandles handles;
    ASSERT_EQ(KX_Open(file.c_str(), "Test", &handle), 0);
    ASSERT_EQ(KX_Search(handle, "anytown"), 0);
    ASSERT_EQ(UPIGetInternalHandles(handle, &handles), 0);
    EXPECT_EQ(HKCDispatch(HKCRefresh{handles.housekeeping}), 0);
    KX_Close(handle);
  }

  std::string Address() const { return port_.Address(); }
  pid_t Process() const { return program_->Process(); }

 private:
  void Install(const std::string& release) const {
    std::ostringstream sample;
    sample << std::ifstream(ZEL_SAMPLE_DATA "/kxwserve.ini").rdbuf();
    constexpr std::string_view kBritishData = "gbr," ZEL_SAMPLE_DATA;
    std::string text = sample.str();
    folder_.Write("kxwserve.ini",
                  text.replace(text.find(kBritishData), kBritishData.size(), "gbr," + release));
  }

  const TestFolder folder_;
  const TestPort port_;
  std::optional<RunningServer> program_;
};

class Tally {
 public:
  void Note(const std::string& answer, const std::string& expected, Clock::duration time) {
    const std::lock_guard guard(lock_);
    ++counts_[answer == expected ? "right" : answer];
    longest_ = std::max(longest_, time);
  }

  void Judge() {
    for (const auto& [answer, count] : counts_) {
      std::printf("%10d  %s\n", count, answer.c_str());
      EXPECT_THAT(answer,
                  testing::AnyOf("right", kTimedOut, std::to_string(KX_ERR_CONNECTION_LOST)));
    }
    std::printf("%10.1f  seconds for the slowest\n",
                std::chrono::duration<double>(longest_).count());
    EXPECT_LT(longest_, kLongestWait);
  }

 private:
  std::mutex lock_;
  std::map<std::string, int> counts_;
  Clock::duration longest_ = {};
};

TEST(Soak, AnswersStayRightAndNothingGrows) {
  const char* minutes = std::getenv("ZEL_SOAK_MINUTES");
  const auto round = std::chrono::seconds(60 * std::atoi(minutes ? minutes : "20")) / kRounds;
  const Texts expected = AnswersInProcess();
  const TestFolder release;
  ASSERT_TRUE(BuildRelease(release.Path(), "15/06/2026", LongStreet("New", "LT1 1AA", 1)));
  Server servers[2];
  const TestConfiguration configuration("ServerAddress=" + servers[0].Address() + "\n+" +
                                        servers[1].Address() +
                                        "\nLoadSharing=Yes\nDataRefreshCycleTime=60000\n"
                                        "TimeoutOldDataset=60\nConnectionCleanupFreq=60000\n");
  const double heap_at_rest = bench::MegabytesInUse();
  const AllUsage at_rest("at rest", getpid(), servers[0].Process(), servers[1].Process());

  Tally tally;
  std::vector<std::jthread> clients;
  for (unsigned number = 0; number < kClients; ++number) {
    const TestCaller caller(configuration);
    clients.emplace_back([&, caller, number](const std::stop_token& stop) {
      std::minstd_rand random(number + 1);
      while (!stop.stop_requested()) {
        std::this_thread::sleep_for(kThinkingTime * (random() % 100) / 100);
        const size_t query = random() % std::size(kQueries);
        const auto start = Clock::now();
        const std::string answer = AnswerTo(caller, kQueries[query]);
        tally.Note(answer, expected[query], Clock::now() - start);
      }
    });
  }

  const auto usage = [&](const std::string& when) {
    return AllUsage(when, getpid(), servers[0].Process(), servers[1].Process());
  };
  // Each server is started again once before the first measure and once after it, and reads its
  // configuration again once after either start: connections to data that have not changed keep
  // the settings that they began with.
  constexpr int kRead = 3, kMeasured = 4, kSwitched = 7;
  std::vector<AllUsage> rounds;
  for (int number = 1; number <= kRounds; ++number) {
    if (number == 1 || number == 5) servers[0].Restart();
    if (number == 2 || number == 6) servers[1].Restart();
    for (Server& server : servers) {
      if (number == kRead) server.SwitchTo(ZEL_SAMPLE_DATA);
      if (number == kSwitched) server.SwitchTo(release.Path());
    }
    std::this_thread::sleep_for(round);
    rounds.push_back(usage("round " + std::to_string(number)));
  }
  for (std::jthread& client : clients) client.request_stop();
  clients.clear();

  tally.Judge();
  EXPECT_THAT(TestCaller(configuration).Find("new avenue"), testing::HasSubstr("Largeton"));
  const AllUsage &before = rounds[kMeasured - 1], &last = rounds.back();
  last.of_client.ExpectNoMoreThan(before.of_client);
  last.Servers().ExpectNoMoreThan(before.Servers());
  const AllUsage& last_but_one = rounds[kRounds - 2];
  int64_t work[2];
  for (int i : {0, 1}) work[i] = last.of_servers[i].work - last_but_one.of_servers[i].work;
  EXPECT_LT(std::max(work[0], work[1]), 3 * std::min(work[0], work[1])) << "the load is not shared";

  KX_Shutdown();
  EXPECT_TRUE(Eventually([&] {
    return Usage(servers[0].Process()).descriptors == at_rest.of_servers[0].descriptors &&
           Usage(servers[1].Process()).descriptors == at_rest.of_servers[1].descriptors;
  }));
  EXPECT_LE(usage("at rest").of_client.descriptors, at_rest.of_client.descriptors);
  EXPECT_LT(bench::MegabytesInUse(), heap_at_rest + 1);
}

}  // namespace
}  // namespace api
