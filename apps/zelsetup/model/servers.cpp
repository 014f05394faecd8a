#include "apps/zelsetup/model/servers.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <system_error>
#include <thread>

#include "apps/zelsetup/model/texts.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/comms/comms_client.h"
#include "kernel/thread.h"

namespace zelsetup {
namespace {

// clang-format off
constexpr const char* kKeysOfEachServer[] = {
    "InstalledCountries", "PreviousInstalledCountries", "NewInstalledCountries",
    "AllInstalledCountries", "ServerAddress", "ServerComment", "WorkerThreads", "CONNS", kLockedKey,
    "ProgDir", "LogError", "LogTrace", "LogFile", "InstalledData", "AllInstalledData"};
// clang-format on

uint32_t MirrorTimeOf(const KXIni& configuration) {
  const Lines lines = SectionKeys(configuration, kDefaultSection).All(kMirrorTimeKey);
  return lines.size() == 1 ? static_cast<uint32_t>(std::strtoul(lines[0].c_str(), nullptr, 10)) : 0;
}

// A server that has hung still accepts connections, and the time-out of a transaction leaves it two
// minutes. Handing over a configuration is no long work.
transport::Watch WatchServer() {
  constexpr auto kPatience = std::chrono::seconds(20);
  return transport::Watch([end = std::chrono::steady_clock::now() + kPatience] {
    return std::chrono::steady_clock::now() > end;
  });
}

KXStatus OpenRemoteAt(const std::string& address, CHkcRemote& remote) {
  const transport::Watch watch = WatchServer();
  SharedConnection connection;
  RETURN_IF_ERROR(ConnectTo(address, connection));
  return remote.Open(std::move(connection));
}

struct ServerAnswer {
  SharedConnection connection;  // none after a failure
  uint32_t mirror_time = 0;
  Lines errors;
};

// Runs in a thread of its own, the only one that touches the answer.
void AskServer(const std::string& address, ServerAnswer& answer) {
  const KXThreadAttachment attached;
  const transport::Watch watch = WatchServer();
  SharedConnection connection;
  CHkcRemote remote;
  KXStatus status = ConnectTo(address, connection);
  if (status == 0 && (status = remote.Open(connection)) != 0) {
    CErrorLog::Instance().Report(status, gui::Text(text::kServerStartupFailure) + ": " + address);
  }
  if (status != 0) return CErrorLog::Instance().GetErrorHistory(false, answer.errors);
  answer.connection = std::move(connection);
  answer.mirror_time = MirrorTimeOf(remote.ServedText());
}

}  // namespace

KXStatus ConnectTo(const std::string& address, SharedConnection& connection) {
  try {
    connection = CommsConnect(address.c_str());
    return 0;
  } catch (const COrvoException& failure) {
    return failure.Code();
  }
}

CfgServerQuery QueryServers(const Lines& addresses) {
  CfgServerQuery query;
  std::vector<ServerAnswer> answers(addresses.size());
  std::vector<std::thread> threads;
  threads.reserve(addresses.size());
  for (size_t i = 0; i < addresses.size(); ++i) {
    try {
      threads.emplace_back(AskServer, std::cref(addresses[i]), std::ref(answers[i]));
    } catch (const std::system_error&) {
      ++query.threads_not_started;
    }
  }
  for (std::thread& thread : threads) thread.join();

  uint32_t best_time = 0;
  for (size_t i = 0; i < answers.size(); ++i) {
    const ServerAnswer& answer = answers[i];
    query.errors.insert(query.errors.end(), answer.errors.begin(), answer.errors.end());
    if (answer.connection == nullptr) continue;
    query.reached.push_back(addresses[i]);
    if (query.best_connection != nullptr && answer.mirror_time <= best_time) continue;
    best_time = answer.mirror_time;
    query.best_address = addresses[i];
    query.best_connection = answer.connection;
  }
  return query;
}

KXStatus StampMirrorTime(const KXIni& configuration) {
  // A server that misses this save must lose even if the clock has not moved on, or is behind.
  const uint32_t time =
      std::max(static_cast<uint32_t>(std::time(nullptr)), MirrorTimeOf(configuration) + 1);
  return SectionKeys(configuration, kDefaultSection).Set(kMirrorTimeKey, {std::to_string(time)});
}

KXStatus MirrorTo(const std::string& address, const KXIni& configuration) {
  CHkcRemote remote;
  RETURN_IF_ERROR(OpenRemoteAt(address, remote));
  KXIni copy = configuration;
  RETURN_IF_ERROR(KXIniCopyText(copy));
  SectionKeys theirs(remote.ServedText(), kDefaultSection), sent(copy, kDefaultSection);
  for (const char* key : kKeysOfEachServer) RETURN_IF_ERROR(sent.Set(key, theirs.All(key)));
  return remote.SaveToServer(copy);
}

KXStatus SetLockIn(const KXIni& configuration, bool locked) {
  return SectionKeys(configuration, kDefaultSection).Set(kLockedKey, {locked ? "TRUE" : "FALSE"});
}

bool IsLocked(const KXIni& configuration) {
  return SectionKeys(configuration, kDefaultSection).Text(kLockedKey) == "TRUE";
}

KXStatus WriteLockOn(const std::string& address, bool locked) {
  CHkcRemote remote;
  RETURN_IF_ERROR(OpenRemoteAt(address, remote));
  RETURN_IF_ERROR(SetLockIn(remote.PrivateCopy(), locked));
  return remote.SaveToServer(remote.PrivateCopy());
}

}  // namespace zelsetup
