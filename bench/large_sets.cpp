/*
 * Makes large sets of invented addresses with the generator and lldbuild, measures the building,
 * and opens the sets or draws addresses from them for benchmarks. LargeSetFolder builds a set only
 * if its folder has none yet, so later calls share it, while BuildLargeSet starts afresh each
 * time. The folders lie in one workspace, which is temporary unless ZEL_BENCH_SETS names a lasting
 * one. A program that fails or a set that does not open ends the process through Fail.
 */
#include "bench/large_sets.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <random>
#include <string>
#include <vector>

namespace bench {
namespace {

namespace fs = std::filesystem;

class Workspace {
 public:
  Workspace() {
    const char* kept = std::getenv("ZEL_BENCH_SETS");
    temporary_ = kept == nullptr;
    // The process number keeps runs at the same time apart. A kept path is made absolute because
    // InstallLargeSet writes it into a file that may be read from another working directory.
    path_ = temporary_ ? fs::temp_directory_path() / ("zel-bench-" + std::to_string(getpid()))
                       : fs::absolute(kept);
  }
  ~Workspace() {
    if (temporary_) fs::remove_all(path_);
  }
  const fs::path& Path() const { return path_; }

 private:
  bool temporary_;
  fs::path path_;
};

fs::path FolderOf(int64_t millions, std::string_view country) {
  // Made at the first call and destroyed at exit, also when Fail ends the program, since std::exit
  // still destroys static objects. That is what removes a temporary workspace.
  static const Workspace workspace;
  const std::string number = std::to_string(millions);
  return workspace.Path() / (country == "GBR" ? number : number + "-" + std::string(country));
}

}  // namespace

void Fail(std::string_view what) {
  std::cerr << "Failed: " << what << '\n';
  std::exit(1);
}

uint64_t RunProgram(std::vector<std::string> command, const fs::path& output) {
  std::vector<char*> arguments;
  for (std::string& argument : command) arguments.push_back(argument.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, output.c_str(),
                                   O_WRONLY | O_CREAT | O_TRUNC, 0644);
  pid_t child = 0;
  int status = posix_spawnp(&child, arguments[0], &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  rusage usage = {};
  // status first holds the result of the spawn, then that of the child. The order matters: there
  // is a child to wait for only if the spawn gave 0.
  if (status != 0 || wait4(child, &status, 0, &usage) != child || status != 0) Fail(command[0]);
  // wait4 gives the peak of this child alone, not the highest of all children so far. Linux counts
  // it in kilobytes.
  return static_cast<uint64_t>(usage.ru_maxrss) * 1024;
}

BuildFigures BuildLargeSet(int64_t millions, std::string_view country) {
  fs::path folder = FolderOf(millions, country), input = folder / "big.set";
  fs::remove_all(folder);
  fs::create_directories(folder);
  std::vector<std::string> generate = {GENERATE_ADDRESSES, std::to_string(millions * 1'000'000),
                                       SAMPLE_SETTINGS};
  // The generator makes a British set by default and takes no GBR argument.
  if (country != "GBR") generate.emplace_back(country);
  RunProgram(std::move(generate), input);
  auto begin = std::chrono::steady_clock::now();
  uint64_t memory = RunProgram({LLDBUILD, input, folder}, "/dev/null");
  std::chrono::duration<double> taken = std::chrono::steady_clock::now() - begin;
  // The input must go before the files are added up, or it would count as part of the built set.
  fs::remove(input);
  uint64_t bytes = 0;
  for (const fs::directory_entry& file : fs::directory_iterator(folder)) bytes += file.file_size();
  return {taken.count(), memory, bytes};
}

fs::path LargeSetFolder(int64_t millions, std::string_view country) {
  const fs::path folder = FolderOf(millions, country);
  if (!fs::exists(folder / (std::string(country) + ".dts"))) BuildLargeSet(millions, country);
  return folder;
}

fs::path InstallLargeSet(int64_t millions, std::string_view country) {
  const fs::path folder = LargeSetFolder(millions, country);
  std::ofstream(folder / "kxwserve.ini")
      << "[KXDefault]\nInstalledData=" << country << ',' << folder.string()
      << "\nDataMappings=BIG,Large," << country << '\n';
  return folder;
}

std::vector<Address> SomeAddresses(const fs::path& folder, size_t count) {
  using namespace datafiles;
  const std::unique_ptr<LL2Search> search = OpenLargeSet(folder);
  // A fixed seed, so the same set gives the same addresses in each run. An address may be drawn
  // twice.
  std::mt19937 random(2);
  std::vector<Address> addresses;
  for (LL2Data data; addresses.size() < count;) {
    const auto position = static_cast<uint32_t>(random() % search->PositionLimit());
    if (search->GetDataAt(position, &data) != 0) Fail("reading an address");
    auto text = [&](uint16_t object, uint16_t level) {
      std::string name(ElementName(data, {object, level, 0}));
      std::ranges::replace(name, kNextItem, ' ');
      return name;
    };
    // Positions without a premise are passed over and do not count, so a set must have some with
    // one for the loop to end.
    if (text(kPremise, 0).empty()) continue;
    addresses.push_back({text(kPlace, 0), text(kPlace, 1), text(kPostcode, 0), text(kStreet, 0),
                         text(kPremise, 0)});
  }
  return addresses;
}

std::unique_ptr<LL2Search> OpenLargeSet(const fs::path& folder) {
  std::unique_ptr<LL2Search> search;
  const char* name = fs::exists(folder / "AUS.dts") ? "AUS" : "GBR";
  if (LL2Search::Open(name, folder.c_str(), nullptr, &search) != 0) Fail("opening the set");
  return search;
}

}  // namespace bench
