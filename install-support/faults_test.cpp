// Every export that writes a file, with each of its allocations and file operations failing once.
#include <sys/resource.h>

#include <csignal>
#include <functional>
#include <optional>

#include "install-support/testing/test_installer.h"
#include "kernel/memory.h"
#include "kernel/testing/failing_allocation.h"

namespace {

// The kernel's fault injection, set so that exactly one question, of whatever kind, says "fail".
class FailingOperation {
 public:
  explicit FailingOperation(size_t successes) {
    // The seed runs backwards from 0, the only value on its way that kNever divides.
    uint32_t inverse = 1, seed = 0;
    for (int i = 0; i < 5; ++i) inverse *= 2 - kFactor * inverse;
    for (size_t i = 0; i <= successes; ++i) {
      seed = (seed - 1) * inverse;
      before_failure_.push_back(seed);
    }
    gdwStressSeed = seed;
    SetChance(kNever);
  }
  ~FailingOperation() { SetChance(0); }

  bool HasFailed() const { return std::ranges::count(before_failure_, gdwStressSeed.load()) == 0; }

 private:
  static constexpr uint32_t kFactor = 31415821, kNever = UINT32_MAX;

  static void SetChance(uint32_t chance) {
    for (auto* kind :
         {&gtStressMemAlloc, &gtStressFileOpen, &gtStressFileRead, &gtStressFileWrite}) {
      kind->dwChance = chance;
    }
  }

  std::vector<uint32_t> before_failure_;
};

class InstallerFaults : public TestInstaller {
 protected:
  // A call either fails and leaves the file alone, or does all its work: a log line may be lost.
  template <typename Failure>
  void FailEachStep(const char* name, const std::function<int32_t()>& call) {
    SCOPED_TRACE(name);
    const std::string before = "InstalledCountries=GBR,Old,/old/GBR\nDataMappings=GBR,Old,GBR\n";
    Configure(before);
    ASSERT_EQ(call(), 0);
    const std::string after = Configured();
    ASSERT_NE(after, before);

    int refusals = 0;
    for (size_t step = 0;; ++step) {
      Configure(before);
      std::optional<Failure> failure(std::in_place, step);
      const int32_t status = call();
      const bool has_failed = failure->HasFailed();
      failure.reset();
      ASSERT_EQ(Configured(), status == 0 ? after : before) << "step " << step << ": " << status;
      if (!has_failed) break;
      refusals += status != 0;
    }
    EXPECT_GE(refusals, 3);
  }

  template <typename Failure>
  void FailEveryWriter() {
    const std::string data = CopyData("data", {"GBR.dts", "GBRNAM.ads"});
    const char* path = configuration.c_str();
    FailEachStep<Failure>("data", [&] { return KXIsi_UpdateKxwserveV5(path, "GBR,/d", 1, 1, 0); });
    FailEachStep<Failure>(
        "country", [&] { return KXIsi_UpdateKxwserve(folder.Path().c_str(), "GBR,New,/d/GBR"); });
    FailEachStep<Failure>("to data", [&] { return KXIsi_InstalledCountriesToData(path); });
    FailEachStep<Failure>("mapping", [&] {
      return KXIsi_UpdateDataMappings(path, "GBR", data.c_str(), "GBR", "New");
    });
    FailEachStep<Failure>("by handle", [&] {
      intptr_t file, settings;
      int32_t status = KXIsi_IniOpen(&file, &settings, path);
      if (status == 0) status = KXIsi_IniAddString(settings, "KXDefault", "Added", "one\ntwo");
      if (status == 0) status = KXIsi_IniSave(file, settings);
      KXIsi_IniClose(file, settings);
      return status;
    });
  }
};

TEST_F(InstallerFaults, AFileOperationThatFailsLeavesTheFileWhole) {
  FailEveryWriter<FailingOperation>();
}

TEST_F(InstallerFaults, AnAllocationThatFailsLeavesTheFileWhole) {
  FailEveryWriter<FailingAllocation>();
}

TEST_F(InstallerFaults, SavingOnAFullDiskKeepsTheOldText) {
  Configure("Kept=Yes\n");
  intptr_t file, settings;
  ASSERT_EQ(KXIsi_IniOpen(&file, &settings, configuration.c_str()), 0);
  ASSERT_EQ(KXIsi_IniSetString(settings, "KXDefault", "Kept", std::string(200000, 'x').c_str()), 0);

  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit small{100000, limit.rlim_max};
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const int32_t status = KXIsi_IniSave(file, settings);
  setrlimit(RLIMIT_FSIZE, &limit);

  EXPECT_EQ(status, KXISI_ERR_WRITE_FAILED);
  EXPECT_EQ(Configured(), "Kept=Yes\n");
  KXIsi_IniClose(file, settings);
}

}  // namespace
