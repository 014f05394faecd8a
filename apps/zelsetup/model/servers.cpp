#include "apps/zelsetup/model/servers.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <system_error>
#include <thread>
#include <utility>

#include "apps/zelsetup/model/texts.h"
#include "engine/transport/housekeeping/edited_config.h"
#include "engine/transport/housekeeping/server_config.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/comms/comms_client.h"
#include "kernel/files/change_lock.h"
#include "kernel/ini/merging.h"
#include "kernel/ini/server_keys.h"
#include "kernel/text/text.h"
#include "kernel/thread.h"

namespace zelsetup {
namespace {

// clang-format off
constexpr const char* kKeysOfEachServer[] = {
    "InstalledCountries", "PreviousInstalledCountries", "NewInstalledCountries",
    "AllInstalledCountries", "ServerAddress", "ServerComment", "WorkerThreads", "CONNS",
    "LogError", "LogTrace", "AddressBookData", kernel::kInstalledDataKey,
    kernel::kNewInstalledDataKey, kernel::kPreviousInstalledDataKey, kernel::kAllInstalledDataKey};
// clang-format on

// A file that somebody has emptied gets everything back.
bool IsEmpty(const KXIni& current) { return kernel::IniSections(current).empty(); }

KXStatus CopyKey(const housekeeping::RefusedSetting& setting, const KXIni& from, const KXIni& to) {
  const Lines lines = SectionKeys(from, setting.section).All(setting.key);
  return SectionKeys(to, setting.section).Set(setting.key, lines);
}

uint32_t MirrorTimeOf(const KXIni& configuration) {
  const Lines lines = SectionKeys(configuration, kDefaultSection).All(kMirrorTimeKey);
  return lines.size() == 1 ? static_cast<uint32_t>(std::strtoul(lines[0].c_str(), nullptr, 10)) : 0;
}

// Without a private copy: what the file says now is the text that the remote has been served.
KXStatus ReadFileAt(const std::string& address, CHkcRemote& remote) {
  const transport::Watch watch = WatchServer();
  SharedConnection connection;
  RETURN_IF_ERROR(ConnectTo(address, connection));
  return remote.Reconnect(std::move(connection));
}

// Reads a file that is about to be changed. While `lock` lives, no other program of this computer
// writes it. A server takes only the changes to what it was read from.
KXStatus ReadToChange(const std::string& address, CHkcRemote& remote,
                      std::optional<kernel::ChangeLock>& lock) {
  if (kernel::EqualNoCase(address, kLocalAddress)) {
    RETURN_IF_ERROR(lock.emplace(HKSServerConfigName()).Status());
  }
  return ReadFileAt(address, remote);
}

struct ServerAnswer {
  SharedConnection connection;  // none after a failure
  KXIni text;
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
  answer.text = remote.PrivateCopy();
  answer.mirror_time = MirrorTimeOf(answer.text);
}

}  // namespace

transport::Watch WatchServer() {
  constexpr auto kPatience = std::chrono::seconds(20);
  return transport::Watch([end = std::chrono::steady_clock::now() + kPatience] {
    return std::chrono::steady_clock::now() > end;
  });
}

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
    query.files.push_back({.address = addresses[i], .keeps_own_keys = true});
    query.texts.push_back(answer.text);
    if (answer.connection == nullptr) continue;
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

bool IsOfEachServer(std::string_view key) {
  return housekeeping::IsLocalSetting(key) ||
         std::ranges::any_of(kKeysOfEachServer,
                             [key](const char* own) { return kernel::EqualNoCase(key, own); });
}

KXStatus KeepOwnKeys(const SharedFile& file, const KXIni& current, const KXIni& text) {
  SectionKeys theirs(current, kDefaultSection), sent(text, kDefaultSection);
  RETURN_IF_ERROR(sent.Set(kLockedKey, theirs.All(kLockedKey)));
  if (!file.keeps_own_keys) return 0;
  for (const KXIni& configuration : {current, text}) {
    for (const std::string& key : kernel::IniKeys(configuration, kDefaultSection)) {
      if (IsOfEachServer(key)) RETURN_IF_ERROR(sent.Set(key, theirs.All(key)));
    }
  }
  return 0;
}

KXStatus AddRenames(const std::vector<LayoutRename>& renames, SharedFile& file) {
  if (renames.empty()) return 0;
  file.missed_renames.insert(file.missed_renames.end(), renames.begin(), renames.end());
  file.reached = kernel::IniCopy(file.reached);
  return RenameLayouts(file.reached, renames);
}

KXStatus TakeInChanges(SharedFile& file, const KXIni& text, KXIni& shared, bool& found) {
  const bool was_known = file.seen && !IsEmpty(*file.seen);
  const bool was_away = !file.seen && file.reached.text;
  const KXIni before = std::exchange(file.seen, kernel::IniCopy(text)).value_or(KXIni());
  if (IsEmpty(text)) {
    file.reached = kernel::IniFromText("");
    return 0;
  }

  const KXIni current = kernel::IniCopy(text);
  RETURN_IF_ERROR(RenameLayouts(current, file.missed_renames));
  KXIni origin;
  if (was_known) {
    origin = kernel::IniCopy(before);
    RETURN_IF_ERROR(RenameLayouts(origin, file.missed_renames));
  } else {
    // What has been deleted since the server was away is not something that only its file has.
    const KXIni known = kernel::IniCopy(was_away ? file.reached : shared);
    const bool has_missed_saves = MirrorTimeOf(current) < MirrorTimeOf(known);
    RETURN_IF_ERROR(kernel::FindCommonOrigin(current, known, has_missed_saves, origin));
    file.reached = kernel::IniCopy(current);
    if (!has_missed_saves) {
      RETURN_IF_ERROR(kernel::FindCommonOrigin(known, current, false, file.reached));
    }
  }
  // What belongs to its machine is of no use to the others.
  RETURN_IF_ERROR(KeepOwnKeys(file, current, origin));
  if (kernel::IniToText(origin) == kernel::IniToText(current)) return 0;
  found = true;
  RETURN_IF_ERROR(kernel::ApplyIniEdits(origin, current, file.reached));
  return kernel::ApplyIniEdits(origin, current, shared);
}

KXStatus ReadSharedFile(SharedFile& file, KXIni& shared, bool& found) {
  CHkcRemote remote;
  RETURN_IF_ERROR(ReadFileAt(file.address, remote));
  return TakeInChanges(file, remote.ServedText(), shared, found);
}

KXStatus WriteSharedFile(SharedFile& file, const KXIni& shared, Lines& refused) {
  std::optional<kernel::ChangeLock> lock;
  CHkcRemote remote;
  RETURN_IF_ERROR(ReadToChange(file.address, remote, lock));
  const KXIni current = remote.ServedText();
  const KXIni reached = kernel::IniCopy(file.reached), wanted = kernel::IniCopy(shared);
  const KXIni arrives = kernel::IniCopy(shared);
  if (!IsEmpty(current)) {
    RETURN_IF_ERROR(KeepOwnKeys(file, current, reached));
    RETURN_IF_ERROR(KeepOwnKeys(file, current, wanted));
  }
  const KXIni renamed = kernel::IniCopy(current);
  RETURN_IF_ERROR(RenameLayouts(renamed, file.missed_renames));
  KXIni text = kernel::IniCopy(renamed);
  RETURN_IF_ERROR(kernel::ApplyIniEdits(reached, wanted, text));
  if (!remote.Connection()->InProcess()) {
    const auto settings = housekeeping::RefusedSettings(current, text);
    for (const housekeeping::RefusedSetting& setting : settings) {
      // A layout may say where another server has its logs. That stays there.
      if (!housekeeping::IsLocalSetting(setting.key)) refused.push_back(setting.reason);
      RETURN_IF_ERROR(CopyKey(setting, renamed, text));
      for (const KXIni& edits : {wanted, arrives})
        RETURN_IF_ERROR(CopyKey(setting, reached, edits));
    }
  }
  RETURN_IF_ERROR(remote.ReplaceServedText(text));

  // Another server may have kept the save waiting since this file was seen. The next save then
  // finds what others have written here meanwhile, and takes it to all servers.
  if (kernel::IniToText(*file.seen) != kernel::IniToText(current)) {
    text = kernel::IniCopy(*file.seen);
    RETURN_IF_ERROR(RenameLayouts(text, file.missed_renames));
    RETURN_IF_ERROR(kernel::ApplyIniEdits(reached, wanted, text));
  }
  file.seen = text;
  file.reached = arrives;
  file.missed_renames.clear();
  return 0;
}

bool IsLocked(const KXIni& configuration) {
  return SectionKeys(configuration, kDefaultSection).Text(kLockedKey) == "TRUE";
}

KXStatus WriteLockOn(const std::string& address, bool locked) {
  std::optional<kernel::ChangeLock> lock;
  CHkcRemote remote;
  RETURN_IF_ERROR(ReadToChange(address, remote, lock));
  const KXIni text = kernel::IniCopy(remote.ServedText());
  RETURN_IF_ERROR(SectionKeys(text, kDefaultSection).Set(kLockedKey, {locked ? "TRUE" : "FALSE"}));
  return remote.ReplaceServedText(text);
}

}  // namespace zelsetup
