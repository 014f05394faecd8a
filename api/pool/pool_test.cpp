// The rules of the pools by themselves, without connections.
#include <gmock/gmock.h>

#include <semaphore>

#include "api/pool/resource_manager.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/transport.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/characters.h"

namespace api {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The least that the store asks of a signature: an order and a text.
struct Letter {
  bool operator<(const Letter& other) const { return value < other.value; }
  std::string Text() const { return {value}; }
  char value;
};
struct Thing : CResource<Letter> {
  void LogCreation() const {}
};
using ThingStore = CResourceStore<Thing>;

// Plays a script: a capital grabs for that signature, and refiles what it took over; a small letter
// releases that loan; "+" lets a minute pass and expires; a digit minimises to that count. Grabs
// answer n (new), r (reused), t (taken over), - (nothing) or F (full); the others the count.
std::string Play(StoreSettings settings, std::string_view script,
                 AdaptiveLevel level = AdaptiveLevel::kUnused, bool persistent = false) {
  ThingStore store(settings);
  ThingStore::Lock lock(store);
  store.RaiseLevel(lock, level);
  // A multimap, because one letter can be out several times. A small letter gives back the
  // earliest of its loans, and the script must have made that loan before.
  std::multimap<char, Thing*> loans;
  std::string answers;
  for (const char step : script) {
    // Taken before the step, because a new resource shows only in a count that has grown.
    const uint32_t before = store.Count(lock);
    if (std::isupper(step)) {
      ThingStore::Loan loan;
      const KXStatus status = store.Grab(lock, {step}, GrabMode::kNormal, &loan);
      if (loan.resource == nullptr) {
        answers += status == kPoolFull ? 'F' : '-';
        continue;
      }
      // The match is tested first, since taking over leaves the count unchanged and would
      // otherwise pass for reuse.
      answers += !loan.matched ? 't' : store.Count(lock) > before ? 'n' : 'r';
      // Filed under the new letter, so that later grabs find it there. In "AaBbBA" B takes over
      // what was made for A; the next B therefore reuses it, and the last A has to create.
      store.Refile(lock, *loan.resource, {step});
      loan.resource->persistent = persistent;
      loans.emplace(step, loan.resource);
      continue;
    }
    // A minute is longer than the linger of 50000 in most cases, but one of 90000 needs two of
    // these steps.
    if (step == '+') {
      AdvanceClock(60000);
      store.Expire(lock, true);
    } else if (std::isdigit(step)) {
      // One digit is one step, so "32" minimises to three and then to two.
      store.MinimiseConnections(lock, static_cast<uint32_t>(step - '0'));
    } else {
      store.Release(lock, *loans.extract(kernel::ToUpper(step)).mapped());
    }
    answers += std::to_string(store.Count(lock));
  }
  return answers;
}

// Two rows show the order of events best. In "ABCaCcCA" with a maximum of 2, C is refused while
// both are out, takes over what A gives back, finds it again as its own, and the last A is refused
// because B and C are out. In "ABCb+a32AB0" B has been idle longest and goes when two may stay, so
// A is reused and B created; the closing 0 removes nothing, because all three are lent.
TEST(ResourceStore, LendsTakesOverAndFreesByItsStrategy) {
  using enum Strategy;
  const struct {
    Strategy strategy;
    uint32_t maximum, linger;
    const char *script, *answers;
  } cases[] = {
      {kCreate, 0, 50000, "AaBbAA", "n1n2rn"},
      {kCreate, 2, 50000, "ABCaCcCA", "nnF2t2rF"},
      {kTakeOverFirst, 0, 50000, "AaBbBA", "n1t1rn"},
      {kTakeOverFirst, 3, 50000, "ABC", "nnF"},
      {kTakeOverFirst, 1, 50000, "ABaB", "nF1t"},
      {kTakeOverOnly, 0, 50000, "ABaB", "nF1t"},
      {kAdaptive, 0, 50000, "AaBA", "n1tn"},
      {kCreate, 0, 0, "AaA", "n0n"},
      {kCreate, 0, 90000, "ABa+b++", "nn22210"},
      {kCreate, 0, kLingerForEver, "Aa++", "n111"},
      {kCreate, 0, 900000, "ABCb+a32AB0", "nnn33332rn3"},
  };
  for (const auto& [strategy, maximum, linger, script, answers] : cases) {
    EXPECT_EQ(Play({.strategy = strategy,
                    .maximum = maximum,
                    .linger = linger,
                    .expiry_interval = UINT32_MAX},
                   script),
              answers)
        << script;
  }
}

// A persistent resource survives both expiry and minimising, and so do those of a pool at batch
// level, which creates for B instead of taking over. With a configured linger the same persistence
// does not help: "ABa+" ends at 0. In the shared store both A loans are one resource, so the first
// return leaves the count at 2 and only the second lowers it to 1.
TEST(ResourceStore, PersistenceSharingAndHeavyWorkChangeWhatIsKept) {
  const StoreSettings adaptive{.strategy = Strategy::kAdaptive, .linger = 50000};
  EXPECT_EQ(Play(adaptive, "Aa+0", AdaptiveLevel::kUnused, true), "n111");
  EXPECT_EQ(Play(adaptive, "AaBb+0", AdaptiveLevel::kBatch), "n1n222");
  StoreSettings configured = adaptive;
  configured.linger_configured = true;
  configured.maximum = 1;
  EXPECT_EQ(Play(configured, "ABa+", AdaptiveLevel::kStateless, true), "nF10");
  EXPECT_EQ(Play({.shared = true}, "AABaa", AdaptiveLevel::kUnused), "nrn21");
}

// An interval that is exactly used up has not elapsed. 4294967040 is 256 below the wrap, so tick
// 16 is 272 later and beyond 256, while 4294967168 is only 128 later.
TEST(Ticks, ElapseOnlyBeyondTheIntervalAndAcrossTheWrap) {
  EXPECT_FALSE(Elapsed(1000, 1500, 500));
  EXPECT_TRUE(Elapsed(1000, 1501, 500));
  EXPECT_TRUE(Elapsed(4294967040, 16, 256));
  EXPECT_FALSE(Elapsed(4294967040, 4294967168, 256));
}

// Skipping 20000 draws lets a small slip in seeding or stepping spread before the comparison, so
// the sequence that belongs to a pair of seeds cannot change unnoticed.
TEST(Ticks, TheGeneratorGivesItsPublishedNumbers) {
  RandomGenerator generator(1802, 9373);
  for (int i = 0; i < 20000; ++i) generator.Next();
  for (const uint32_t number : {6533892, 14220222, 7275067}) EXPECT_EQ(generator.Next(), number);
}

TEST(Signatures, AcceptWhatTheRequestLeavesOpenAndKeepLongNamesApart) {
  const CUFSignatureFactory factory("default.ini", "Usual");
  const KXDate march{15, 3, 2026}, june{15, 6, 2026};
  const CUFSignature filed = factory.Build("", "", "gbr_0001", march, 2);
  // What is not given falls into two kinds: file, section and engine get a default, marked (D),
  // while data and version stay open, marked (U).
  EXPECT_EQ(factory.Build().Text(),
            "CONF:default.ini      (D) SECT:USUAL      (D) DATA:      (U) VER:0 (U) ENG:SL (D)");
  // Naming the defaults outright, in either case of letters, equals leaving them out. An open date
  // or data ID accepts what is filed, but a value that is given must agree.
  EXPECT_TRUE(factory.Build("default.ini", "usual", "GBR_0001", {}, 2).Accepts(filed));
  EXPECT_TRUE(factory.Build("", "", "", {}, 2).Accepts(filed));
  EXPECT_FALSE(factory.Build("", "", "GBR_0002", {}, 2).Accepts(filed));
  EXPECT_FALSE(factory.Build("", "", "GBR_0001", june, 2).Accepts(filed));
  EXPECT_FALSE(factory.Build("", "", "GBR_0001", march, 1).Accepts(filed));
  EXPECT_FALSE(factory.Build("", "Other", "GBR_0001", march, 2).Accepts(filed));
}

// The loads are 5, 0 and 4 for a, b and c. Without load sharing the given order stands; with it b,
// c, a follow by load, and preferring a does not change that while all are healthy.
TEST(ServerRanking, GoesByPreferenceHealthAndThenPlaceOrLoad) {
  CServer a("a"), b("b"), c("c");
  const auto rank = [&](const CServer* preferred, bool load_sharing) {
    return CServerRankList::RankByServers({&c, &b, &a}, preferred, load_sharing).Servers();
  };
  a.clients = 5;
  c.clients = 4;
  EXPECT_THAT(rank(nullptr, false), ElementsAre(&c, &b, &a));
  EXPECT_THAT(rank(nullptr, true), ElementsAre(&b, &c, &a));
  EXPECT_THAT(rank(&a, true), ElementsAre(&b, &c, &a));

  // Twelve time-outs in a row leave b with a probability of 10, and even as the preferred server
  // it then comes last.
  for (int i = 0; i < 12; ++i)
    EXPECT_EQ(b.BookResult(transport::kTimedOut), KX_ERR_CONNECTION_LOST);
  EXPECT_EQ(b.Read().Probability(), 10);
  EXPECT_THAT(rank(&b, false), ElementsAre(&c, &a, &b));
  EXPECT_THAT(rank(&a, true), ElementsAre(&a, &c, &b)) << "a lost server takes no clients";
  const auto times_first = [&] {
    int times = 0;
    for (int draw = 0; draw < 2000; ++draw) times += rank(nullptr, true).front() == &b;
    return times;
  };
  EXPECT_EQ(times_first(), 0);
  // Eleven seconds outlast the wait after a failure. From then on b is drawn first with a chance
  // of 10 in 210, about 95 times in 2000; the next time-out ends that at once.
  AdvanceClock(11000);
  EXPECT_NEAR(times_first(), 2000 * 10 / 210, 70);
  b.BookResult(transport::kTimedOut);
  EXPECT_EQ(times_first(), 0) << "one that has failed for long is left alone again";
}

TEST(DataStore, KeepsAnOldReleaseForAWhileAndTakesItBackWhenItReturns) {
  CServer server("a");
  CDataResourceStore store(600000);
  const auto report = [&](uint16_t month) {
    HKCDataDetails details;
    HKHDataSet& base = details.sets.emplace_back();
    base.date = {1, month, 2026};
    // The map points into details.sets, so both have to live until the refresh has returned.
    details.maps.push_back({.name = "GBR", .base = &base});
    store.RefreshDataInfo(server, details);
  };
  const auto versions = [&](bool newest_only) {
    std::vector<uint32_t> found;
    for (const auto& set : store.CollectDataList({&server}, "gbr", newest_only)) {
      found.push_back(set.rank.data_version);
    }
    return found;
  };
  report(3);
  // This loan lasts to the end of the test and is what keeps the March record alive below.
  auto march = store.AcquireDataSet({&server, "GBR", 20260301});
  report(6);
  EXPECT_TRUE(march->IsOutdated());
  EXPECT_THAT(versions(true), ElementsAre(20260601));
  report(3);
  EXPECT_FALSE(march->IsOutdated());
  EXPECT_THAT(versions(true), ElementsAre(20260301));

  // More than the timeout of 600000 passes. June is idle and outdated, so the next report frees
  // it; March is just as outdated but still lent.
  AdvanceClock(601000);
  report(9);
  EXPECT_THAT(versions(false), ElementsAre(20260301, 20260901));
  store.RefreshDataInfo(server, {});
  EXPECT_THAT(versions(true), testing::IsEmpty()) << "the server has no such map any more";
}

// The timeouts are given in seconds and exceed their limits of 21600 and 300, so the usual 600 and
// 20 apply, in milliseconds. The cycle is raised to a minute, and two connections become eight to
// match the instances.
TEST(ResourceManager, ReplacesSettingsThatAreOutOfRange) {
  const TestKernel kernel(
      "TimeoutOldDataset=30000\nTimeoutGrab=301\nDataRefreshCycleTime=1000\nMaxConnections=2\n"
      "ConnectionStrategy=7\n");
  CConfig config;
  ASSERT_EQ(config.OpenProgramSettings(), 0);
  const ManagerSettings settings = ManagerSettings::Read(config, 8);
  EXPECT_EQ(settings.old_dataset_timeout, 600000u);
  EXPECT_EQ(settings.grab_timeout, 20000u);
  EXPECT_EQ(settings.refresh_cycle_time, 60000u);
  EXPECT_EQ(settings.connections.maximum, 8u);
  EXPECT_THAT(kernel.Log(), HasSubstr("TimeoutGrab INI setting greater than maximum 20,"));
  EXPECT_THAT(kernel.Log(), HasSubstr("Bad grab strategy 7"));
}

TEST(ResourceManager, ReusesAConnectionUntilItsServerIsReset) {
  const TestKernel kernel("ProgDir=" ZEL_SAMPLE_DATA "\nBackgroundThreads=No\nAppTraceLevel=2\n");
  CConfig config;
  ASSERT_EQ(config.OpenProgramSettings(), 0);
  KXGenReadTraceLevel(config.ini);
  CResourceManager manager(ManagerSettings::Read(config, 0));
  manager.CountInstance(true);
  ServerChoice choice{manager.CreateServers(std::vector<std::string>{"KXLOCAL:"}), {}};
  // A caller that drops the result gives the connection back at the end of the statement, so two
  // calls in a row can share one. Holding two results at once forces a second connection.
  const auto connect = [&] {
    CUFResourceStore::Borrowed connection;
    EXPECT_EQ(manager.Connect({{}, {}, "GBR", {}, KX_ENGINE_TYPEDOWN}, choice, &connection), 0);
    return connection;
  };
  connect();
  connect();
  EXPECT_EQ(manager.ConnectionCount(), 1u);
  { const auto one = connect(), another = connect(); }
  EXPECT_EQ(manager.ConnectionCount(), 2u);

  // The refresh uses one of the two up; the other leaves the pool after its next use.
  EXPECT_EQ(manager.ResetAllServersIO(), 0);
  connect();
  EXPECT_EQ(manager.ConnectionCount(), 0u);
  EXPECT_THAT(kernel.Log(), HasSubstr("Refresh server data : Forced"));
  EXPECT_THAT(kernel.Log(), HasSubstr("Client IO Reset detected: KXLOCAL: - Data refresh already"));
}

TEST(SchedulerThreads, ATaskThatIsDueSoonerEndsTheLongSleep) {
  const TestKernel kernel;
  // Declared before the scheduler and so destroyed after it, because the tasks use both the
  // semaphore and the function.
  std::counting_semaphore<> runs(0);
  const auto run = [&](CResMgrTask&) {
    runs.release();
    return 0;
  };
  Scheduler scheduler;
  ASSERT_EQ(scheduler.Start(), 0);
  // The hour-long task puts the thread to sleep first. If a sooner task did not wake it, the test
  // would hang in acquire instead of reporting a failure.
  for (const uint32_t countdown : {3'600'000u, 0u, 20u, 20u}) {
    scheduler.ScheduleTask({.kind = CResMgrTask::Kind::kGarbageCollect,
                            .run = run,
                            .repeat = 1,
                            .countdown = countdown});
    if (countdown < 1000) runs.acquire();
  }
}

}  // namespace
}  // namespace api
