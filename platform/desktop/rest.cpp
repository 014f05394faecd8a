#include "platform/desktop/rest.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <optional>
#include <string>
#include <thread>
#include <vector>

namespace desktop {
namespace {

namespace fs = std::filesystem;

constexpr std::chrono::milliseconds kPoll(1);
constexpr int kMostPolls = 100;

// Java's main thread does nothing of the kind. Before Java 9 all threads have its name.
constexpr struct {
  std::string_view name;
  Work work;
} kJavaThreads[] = {{"java", Work::kTakingKeys},      {"AWT-XAWT", Work::kTakingKeys},
                    {"VM Thread", Work::kTakingKeys}, {"GC Thread", Work::kTakingKeys},
                    {"AWT-EventQueue", Work::kAll},   {"Java2D", Work::kAll}};

struct Threads {
  std::string sleeps;  // how often those that do the work have slept
  std::vector<std::pair<fs::path, uint64_t>> at_work;  // the others, and how long they have run
};

// 0 for a thread that has ended.
uint64_t RunTimeIn(const fs::path& file) {
  uint64_t nanoseconds = 0;
  std::ifstream(file) >> nanoseconds;
  return nanoseconds;
}

// None while a thread is at it.
std::optional<Threads> LookAt(uint32_t process, Work work) {
  Threads threads;
  std::error_code error;
  const std::string main_thread = std::to_string(process);
  for (fs::directory_iterator thread("/proc/" + main_thread + "/task", error), end;
       !error && thread != end; thread.increment(error)) {
    const fs::path folder = thread->path();
    std::ifstream status(folder / "status");
    std::string line;
    std::getline(status, line);
    const std::string name = line.substr(line.find('\t') + 1);
    const auto does_it = [&](const auto& known) {
      return known.work <= work && name.starts_with(known.name);
    };
    const bool counts =
        folder.filename() == main_thread || std::ranges::any_of(kJavaThreads, does_it);

    bool sleeps = false;
    while (std::getline(status, line)) {
      sleeps |= line.find("S (sleeping)") != line.npos;
      if (counts && line.starts_with("voluntary_ctxt_switches")) threads.sleeps += line;
    }
    if (sleeps) continue;
    if (counts) return std::nullopt;
    const fs::path run_time = folder / "schedstat";
    if (const uint64_t run = RunTimeIn(run_time)) threads.at_work.emplace_back(run_time, run);
  }
  return threads;
}

}  // namespace

bool HasDone(Work work, uint32_t process, const std::function<void()>& sync) {
  const std::optional<Threads> before = LookAt(process, work);
  if (!before) return false;
  sync();
  int polls = 0;
  for (const auto& [run_time, run_before] : before->at_work) {
    while (RunTimeIn(run_time) == run_before) {
      if (++polls > kMostPolls) return false;
      std::this_thread::sleep_for(kPoll);
    }
  }
  const std::optional<Threads> after = LookAt(process, work);
  return after && after->sleeps == before->sleeps;
}

}  // namespace desktop
