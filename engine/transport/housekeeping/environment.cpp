#include "engine/transport/housekeeping/environment.h"

#include <malloc.h>

#include <algorithm>
#include <mutex>
#include <random>
#include <utility>

#include "engine/transport/housekeeping/data_maps.h"
#include "engine/transport/housekeeping/data_set_loader.h"
#include "engine/transport/housekeeping/server_config.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/ini/server_keys.h"
#include "kernel/lasting.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"

namespace {

using Environment = std::shared_ptr<const HKSDataEnvironment>;

struct State {
  // Held by the one who builds, so that what becomes current last was also read last.
  std::mutex building;
  int64_t last_tick = 0;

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
  static const std::string server = std::to_string(std::random_device()());
  *last_tick = std::max(kernel::SteadyMilliseconds(), *last_tick + 1);
  char now[32];
  KXTimeStampText(now);
  return now + std::to_string(*last_tick) + " " + server;
}

// What an environment took lies scattered over the heaps of all threads, which would keep it.
void Drop(HKSDataEnvironment* environment) {
  delete environment;
  malloc_trim(0);
}

// The data maps come from `mappings`, or else from the configuration itself.
KXStatus HKSBuildEnvironment(const KXIni* mappings) {
  const std::shared_ptr<HKSDataEnvironment> environment(
      std::make_unique<HKSDataEnvironment>().release(), Drop);
  environment->key = NewKey(&TheState().last_tick);
  KXIni& configuration = environment->configuration;
  KXStatus status = HKSReadServerConfig(configuration);
  if (status == 0) {
    status =
        HKSLoadInstalledData(configuration, kernel::kInstalledDataKey, false, environment->sets);
  }
  if (status != 0) return status;
  RETURN_IF_ERROR(HKSBuildDataMaps(
      environment->sets, mappings != nullptr ? *mappings : configuration, environment->maps));
  SetCurrent(environment);
  return 0;
}

KXStatus Rebuild(const KXIni* mappings) {
  return kernel::AtDoor([&] {
    std::lock_guard guard(TheState().building);
    return HKSBuildEnvironment(mappings);
  });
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
    return HKSAcquireDataEnvironment() != nullptr ? 0 : HKSBuildEnvironment(nullptr);
  });
}

void HKSStop() { SetCurrent(nullptr); }

std::shared_ptr<const HKSDataEnvironment> HKSAcquireDataEnvironment() {
  State& state = TheState();
  std::lock_guard guard(state.lock);
  return state.current;
}

KXStatus HKSRefreshDataEnvironment() { return Rebuild(nullptr); }

KXStatus HKSReplaceDataEnvironment(const KXIni& mappings) { return Rebuild(&mappings); }
