#include "engine/transport/housekeeping/environment.h"

#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <random>
#include <utility>

#include "engine/transport/housekeeping/data_maps.h"
#include "engine/transport/housekeeping/data_set_loader.h"
#include "engine/transport/housekeeping/overrides.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/housekeeping/transfer_form.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/files/folder_memory.h"
#include "kernel/ini/ini_lines.h"
#include "kernel/ini/server_keys.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/logs/only_news.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"

namespace {

using Environment = std::shared_ptr<const HKSDataEnvironment>;

struct State {
  // Held by the one who builds, so that what becomes current last was also read last.
  std::mutex building;
  int64_t last_tick = 0;
  // The last refresh, which also answers those who asked before it began.
  int64_t refresh_begun = 0;
  KXStatus refresh_result = 0;
  std::atomic<int64_t> refresh_took = 0;  // milliseconds
  kernel::LogOnlyNews::Messages complaints;

  const std::string server = std::to_string(std::random_device()());

  std::mutex lock;
  Environment current;
};
State& TheState() { return kernel::OfProcess<State>(); }

void SetCurrent(Environment environment) {
  State& state = TheState();
  std::lock_guard guard(state.lock);
  state.current.swap(environment);  // the old one goes when the lock is free again
}

// Clients tell environments apart by the key alone, also those of several servers, which may build
// theirs at the same moment. Two builds of one server within a millisecond must differ too.
std::string NewKey(int64_t* last_tick) {
  *last_tick = std::max(kernel::SteadyMilliseconds(), *last_tick + 1);
  char now[32];
  KXTimeStampText(now);
  return now + std::to_string(*last_tick) + " " + TheState().server;
}

// What an environment took lies scattered over the heaps of all threads, which would keep it.
void Drop(HKSDataEnvironment* environment) {
  delete environment;
  malloc_trim(0);
}

// Everything that an environment says, to compare two of them. What a data set's file says is
// shared with the environment before it, unless it has changed.
std::string ContentOf(const HKSDataEnvironment& environment) {
  ByteWriter content;
  HKHWriteDataSets(environment.sets, housekeeping::kTransferVersion, content);
  HKHWriteDataMaps(environment.maps, content);
  for (const HKHDataSet& set : environment.sets) {
    content.U64(reinterpret_cast<uintptr_t>(set.settings.text.get()));
    content.U8(set.dual_search_files);
    content.Text(set.compatible_set);
    if (set.kind == HKHDataSet::kSuppression) content.Text(set.directory + set.file);
  }
  for (const kernel::ReportedError& fault : environment.faults) content.Text(fault.detail);
  content.Text(kernel::IniToText(environment.configuration));
  const auto bytes = content.View();
  return {bytes.begin(), bytes.end()};
}

// Otherwise whoever has forgotten a "+" would only learn that a data set further down is missing.
void NameStrayLines(const KXIni& configuration) {
  constexpr int kMostNamed = 5;
  constexpr size_t kLongestQuote = 200;
  int count = 0;
  const std::string text = kernel::IniToText(configuration);
  for (const kernel::IniLine& line : kernel::IniTextLines(text)) {
    if (!kernel::IsStrayIniLine(line)) continue;
    if (++count > kMostNamed) return;
    KXLogMessage(("! A line of kxwserve.ini belongs to no key, and is passed over: " +
                  kernel::Printable(line.text.substr(0, kLongestQuote)))
                     .c_str());
  }
}

// Reads what the configuration names. The data maps come from `mappings`, or else from there too.
KXStatus Load(const KXIni* mappings, HKSDataEnvironment& environment) {
  const kernel::FolderMemory each_folder_is_read_once;
  const KXIni& configuration = environment.configuration;
  RETURN_IF_ERROR(
      HKSLoadInstalledData(configuration, kernel::kInstalledDataKey, false, environment.sets));
  return HKSBuildDataMaps(environment.sets, mappings != nullptr ? *mappings : configuration,
                          environment.maps);
}

// Nobody could search any more after such a message. Who wants that changes the file, or stops the
// server.
KXStatus CheckMaps(const HKSDataEnvironment& environment) {
  const Environment current = HKSAcquireDataEnvironment();
  const bool takes_all = environment.maps.empty() && current != nullptr && !current->maps.empty();
  return takes_all ? KXReportError(housekeeping::kNoDataMap, "DataMappings") : 0;
}

KXStatus Try(const KXIni& configuration, HKSDataEnvironment& trial) {
  trial.configuration = configuration;
  RETURN_IF_ERROR(Load(nullptr, trial));
  return CheckMaps(trial);
}

// The result may be the current environment.
KXStatus HKSBuildEnvironment(const KXIni* mappings, Environment& built) {
  const kernel::LogOnlyNews each_fault_is_named_once(TheState().complaints);
  kernel::ErrorNotes faults;
  auto environment = std::make_unique<HKSDataEnvironment>();
  environment->key = NewKey(&TheState().last_tick);
  RETURN_IF_ERROR(HKSReadServerConfig(environment->configuration));
  NameStrayLines(environment->configuration);
  RETURN_IF_ERROR(Load(mappings, *environment));
  if (mappings != nullptr) {
    RETURN_IF_ERROR(CheckMaps(*environment));
  } else {
    const auto lines = kernel::DataMappingLines(environment->configuration);
    const auto wanted = lines.size() - std::ranges::count(lines, "");
    environment->lacks_maps = environment->maps.size() < wanted;
  }
  environment->faults = faults.Take();
  // Where nothing has changed, all go on sharing one environment, and clients need not fetch it.
  built = HKSAcquireDataEnvironment();
  if (built == nullptr || ContentOf(*built) != ContentOf(*environment)) {
    built = {environment.release(), Drop};
  }
  return 0;
}

KXStatus BuildCurrent() {
  Environment built;
  RETURN_IF_ERROR(HKSBuildEnvironment(nullptr, built));
  SetCurrent(std::move(built));
  return 0;
}

KXStatus HKSShutdownHook(int notice) {
  if (notice == 1) HKSStop();
  return 0;
}

}  // namespace

KXStatus HKSInit() {
  static KXHookNode<KXStopHandler> stop;
  static std::once_flag once;
  std::call_once(once, [] {
    HKHRegisterModule();
    KXRegisterLibrary("KXHKSLD", "1.00", ":1 :1.201-");
    KXHookRegister(KXChainStop(), stop, HKSShutdownHook);
  });
  return kernel::AtDoor([] {
    std::lock_guard guard(TheState().building);
    if (HKSAcquireDataEnvironment() != nullptr) return 0;
    TheState().complaints.clear();  // the log may be another one by now
    kernel::RemoveLeftovers(HKSServerConfigName());
    return BuildCurrent();
  });
}

void HKSStop() { SetCurrent(nullptr); }

std::shared_ptr<const HKSDataEnvironment> HKSAcquireDataEnvironment() {
  State& state = TheState();
  std::lock_guard guard(state.lock);
  return state.current;
}

KXStatus HKSRefreshDataEnvironment(std::optional<int64_t> asked_at) {
  const int64_t asked = asked_at.value_or(kernel::SteadyMilliseconds());
  State& state = TheState();
  std::lock_guard guard(state.building);
  if (state.refresh_begun > asked) return state.refresh_result;
  state.refresh_begun = kernel::SteadyMilliseconds();
  state.refresh_result = kernel::AtDoor(BuildCurrent);
  state.refresh_took = kernel::SteadyMilliseconds() - state.refresh_begun;
  return state.refresh_result;
}

void HKSLookForMissingMaps() {
  constexpr int64_t kShortestRest = 100, kRestForWork = 20;  // milliseconds; times what it took
  const Environment current = HKSAcquireDataEnvironment();
  if (current == nullptr || !current->lacks_maps) return;
  const int64_t rest = std::max(kShortestRest, kRestForWork * TheState().refresh_took);
  (void)HKSRefreshDataEnvironment(kernel::SteadyMilliseconds() - rest);
}

KXStatus HKSTryRefresh(const KXIni& configuration) {
  return kernel::AtDoor([&] {
    HKSDataEnvironment trial;
    return Try(configuration, trial);
  });
}

KXStatus HKSTryConfiguration(const KXIni& configuration) {
  return kernel::AtDoor([&] {
    HKSDataEnvironment trial;
    RETURN_IF_ERROR(Try(configuration, trial));
    const Environment environment = HKSAcquireDataEnvironment();
    const KXIni current = environment != nullptr ? environment->configuration : KXIni();
    if (housekeeping::CheckBooks(configuration, current) != 0) {
      return KXReportError(housekeeping::kInvalidConfiguration, "AddressBook");
    }
    return housekeeping::CheckOverrides(trial.maps, configuration, current);
  });
}

KXStatus HKSReplaceDataEnvironment(const KXIni& mappings, bool for_all, Environment& own) {
  std::lock_guard guard(TheState().building);
  return kernel::AtDoor([&] {
    RETURN_IF_ERROR(HKSBuildEnvironment(&mappings, own));
    const Environment current = HKSAcquireDataEnvironment();
    if (for_all || current == nullptr || current->maps.empty()) SetCurrent(own);
    return 0;
  });
}
