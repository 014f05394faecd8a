// 200 clients of all engines on two engine_server processes, while one server after the other is
// killed and started again, and half way both get a new release of the British data.
//
//   ZEL_SOAK_MINUTES=20 soak
//
// Every answer must be the one that the engine gives in this process, or an error that zelcore.h
// names for a server that is gone. It prints memory and descriptors of all three processes, and
// fails when they end far from where they stood once all clients were at work.
#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <random>

#include "api/testing/own_release.h"
#include "api/testing/test_caller.h"
#include "api/workers.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/testing/test_port.h"
#include "samples/testing/running_server.h"

namespace api {
namespace {

using namespace std::chrono_literals;

constexpr int kClients = 200;
constexpr auto kThinkingTime = 400ms;  // at most, between two searches of a client
constexpr int kRounds = 10;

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
  explicit Usage(pid_t process) {
    const std::string folder = "/proc/" + std::to_string(process);
    descriptors = std::distance(std::filesystem::directory_iterator(folder + "/fd"), {});
    std::ifstream status(folder + "/status");
    for (std::string word; status >> word && word != "RssAnon:";) {
    }
    status >> kilobytes;
  }

  int64_t kilobytes = 0, descriptors = 0;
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
  void Note(const std::string& answer, const std::string& expected) {
    const std::lock_guard guard(lock_);
    ++counts_[answer == expected ? "right" : answer];
  }

  void Judge() {
    for (const auto& [answer, count] : counts_) {
      std::printf("%10d  %s\n", count, answer.c_str());
      EXPECT_THAT(answer, testing::AnyOf("right", std::to_string(KX_ERR_CONNECTION_LOST)));
    }
  }

 private:
  std::mutex lock_;
  std::map<std::string, int> counts_;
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
                                        "\nLoadSharing=Yes\nDataRefreshCycleTime=60000\n");

  Tally tally;
  std::vector<std::jthread> clients;
  for (unsigned number = 0; number < kClients; ++number) {
    const TestCaller caller(configuration);
    clients.emplace_back([&, caller, number](const std::stop_token& stop) {
      std::minstd_rand random(number + 1);
      while (!stop.stop_requested()) {
        std::this_thread::sleep_for(kThinkingTime * (random() % 100) / 100);
        const size_t query = random() % std::size(kQueries);
        tally.Note(AnswerTo(caller, kQueries[query]), expected[query]);
      }
    });
  }

  // The first and the last rounds are left in peace, so that they can be compared.
  std::vector<Usage> at_first, now;
  for (int number = 1; number <= kRounds; ++number) {
    if (number >= 3 && number <= 6) servers[number % 2].Restart();
    for (Server& server : servers) {
      if (number == kRounds / 2) server.SwitchTo(release.Path());
    }
    std::this_thread::sleep_for(round);

    now = {Usage(getpid()), Usage(servers[0].Process()), Usage(servers[1].Process())};
    if (number == 2) at_first = now;
    std::printf("round %2d", number);
    for (const Usage& usage : now) {
      std::printf("  %7ld kB %4ld descriptors", usage.kilobytes, usage.descriptors);
    }
    std::printf("\n");
    std::fflush(stdout);
  }
  clients.clear();

  tally.Judge();
  EXPECT_THAT(TestCaller(configuration).Find("new avenue"), testing::HasSubstr("Largeton"));
  // The pool holds as many connections as were ever busy at once, wherever they lead.
  EXPECT_LT(now[0].kilobytes, 2 * at_first[0].kilobytes);
  EXPECT_LT(now[0].descriptors, 2 * at_first[0].descriptors);
  EXPECT_LT(now[1].kilobytes + now[2].kilobytes,
            2 * (at_first[1].kilobytes + at_first[2].kilobytes));
  EXPECT_LT(now[1].descriptors + now[2].descriptors,
            2 * (at_first[1].descriptors + at_first[2].descriptors));
}

}  // namespace
}  // namespace api
