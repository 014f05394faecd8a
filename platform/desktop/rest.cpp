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
constexpr int kMostPolls = 1000;

// Java's main thread serves no window. The thread AWT-XAWT takes its keys and puts them in line
// with what else the program has to do, which may never end; the others make it wait. Before Java 9
// all threads have the name of the first.
constexpr std::string_view kJavaThreads[] = {"java", "AWT-XAWT", "VM Thread", "GC Thread"};

struct Threads {
  std::string sleeps;                                  // how often those that take keys have slept
  std::vector<std::pair<fs::path, uint64_t>> at_work;  // the others, and how long they have run
};

// 0 for a thread that has ended.
uint64_t RunTimeIn(const fs::path& file) {
  uint64_t nanoseconds = 0;
  std::ifstream(file) >> nanoseconds;
  return nanoseconds;
}

// None while a thread that takes keys is at work.
std::optional<Threads> LookAt(uint32_t process) {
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
    const bool takes_keys =
        folder.filename() == main_thread ||
        std::ranges::any_of(kJavaThreads, [&](auto start) { return name.starts_with(start); });

    bool sleeps = false;
    while (std::getline(status, line)) {
      sleeps |= line.find("S (sleeping)") != line.npos;
      if (takes_keys && line.starts_with("voluntary_ctxt_switches")) threads.sleeps += line;
    }
    if (sleeps) continue;
    if (takes_keys) return std::nullopt;
    const fs::path run_time = folder / "schedstat";
    if (const uint64_t run = RunTimeIn(run_time)) threads.at_work.emplace_back(run_time, run);
  }
  return threads;
}

}  // namespace

bool IsAtRest(uint32_t process, const std::function<void()>& sync) {
  const std::optional<Threads> before = LookAt(process);
  if (!before) return false;
  sync();
  int polls = 0;
  for (const auto& [run_time, run_before] : before->at_work) {
    while (RunTimeIn(run_time) == run_before) {
      if (++polls > kMostPolls) return false;
      std::this_thread::sleep_for(kPoll);
    }
  }
  const std::optional<Threads> after = LookAt(process);
  return after && after->sleeps == before->sleeps;
}

}  // namespace desktop
