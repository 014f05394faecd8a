/*
 * Turns the settings into pools and answers callers by combining servers, data records and
 * connections. A request for a connection becomes a signature and a list of attempts; each attempt
 * refreshes what is known of its servers, ranks them by the data and borrows from the connection
 * pool. The server that worked is remembered in the caller's choice, and a failed attempt clears
 * it. When background threads are allowed, scheduled tasks collect garbage, look after lost
 * servers and refresh the data regularly.
 */
#include "api/pool/resource_manager.h"

#include "engine/transport/transport.h"

namespace refresh = api::refresh;

namespace api {
namespace {

// A setting in seconds, as milliseconds.
uint32_t ReadTimeout(CConfig& config, const char* key, int32_t usual, uint32_t most) {
  // As an unsigned number a negative setting becomes huge and fails the limit too. The limits also
  // keep the product below within 32 bits: 21600 seconds are 21600000 ms.
  auto seconds = static_cast<uint32_t>(config.Number(key, usual));
  if (seconds > most) {
    KXLogWrite(
        kernel::Format("ERROR: %s INI setting greater than maximum %d, resetting to default\n", key,
                       usual)
            .c_str());
    seconds = static_cast<uint32_t>(usual);
  }
  return seconds * 1000;
}

Strategy ReadStrategy(CConfig& config) {
  const std::string text = config.Text("ConnectionStrategy");
  // A missing setting means the adaptive strategy, while a number outside the known range,
  // negative ones included, falls back to kCreate.
  if (text.empty()) return Strategy::kAdaptive;
  const auto number = static_cast<uint32_t>(kernel::ToLong(text));
  if (number <= static_cast<uint32_t>(Strategy::kAdaptive)) return static_cast<Strategy>(number);
  KXLogWrite(kernel::Format("Bad grab strategy %u\n", number).c_str());
  return Strategy::kCreate;
}

StoreSettings ReadConnectionSettings(CConfig& config, uint32_t maximum_instances) {
  StoreSettings settings;
  settings.expiry_interval = static_cast<uint32_t>(config.Number("ConnectionCleanupFreq", 180000));
  settings.maximum = static_cast<uint32_t>(config.Number("MaxConnections", 0));
  // A maximum of 0 means no limit and stays. Any other is raised to the number of instances, so
  // that each can have a connection: 2 with 8 instances becomes 8.
  if (settings.maximum != 0 && settings.maximum < maximum_instances) {
    KXLogWrite("Increasing max connections to meet demanding instance handles\n");
    settings.maximum = maximum_instances;
  }
  settings.strategy = ReadStrategy(config);
  const std::string linger = config.Text("ConnectionLingerTime");
  // Kept apart from the value, because a configured linger of 30000 is treated differently from
  // the same value by default: it also ends persistent connections.
  settings.linger_configured = !linger.empty();
  settings.linger = linger.empty() ? 30000 : static_cast<uint32_t>(kernel::ToLong(linger));
  return settings;
}

// What a server that cannot be reached says is the least telling of errors.
bool SaysNothingOfTheRequest(KXStatus status) {
  return status == KX_ERR_CONNECTION_LOST || status == KX_ERR_TOO_MANY_CONNECTIONS ||
         status == transport::kVersionNotSupported;
}

}  // namespace

ManagerSettings ManagerSettings::Read(CConfig& config, uint32_t maximum_instances) {
  constexpr uint32_t kShortestCycle = 60000;
  ManagerSettings settings;
  // File and section of the program's own settings become the defaults for requests that name
  // none.
  settings.file = config.file;
  settings.section = config.section;
  settings.connections = ReadConnectionSettings(config, maximum_instances);
  settings.old_dataset_timeout = ReadTimeout(config, "TimeoutOldDataset", 600, 21600);
  settings.grab_timeout = ReadTimeout(config, "TimeoutGrab", 20, 300);
  settings.refresh_cycle_time =
      static_cast<uint32_t>(config.Number("DataRefreshCycleTime", 1800000));
  if (settings.refresh_cycle_time < kShortestCycle) {
    KXLogWrite("Configured Data check frequency too low, resetting to low frequency\n");
    settings.refresh_cycle_time = kShortestCycle;
  }
  settings.load_sharing = config.Switch("LoadSharing", false);
  settings.equal_servers = config.Switch("EqualServers", true);
  settings.background_threads = config.Switch("BackgroundThreads", true);
  settings.shutdown_if_inactive = config.Switch("ShutdownIfInactive", false);
  return settings;
}

}  // namespace api

// The parameter is moved into settings_, so the initialisers after that read the member. The
// connection pool and the refresh keep references to the other members and must not outlive them.
CResourceManager::CResourceManager(api::ManagerSettings settings)
    : shutdown_if_inactive(settings.shutdown_if_inactive),
      settings_(std::move(settings)),
      signatures_(settings_.file, settings_.section),
      data_(settings_.old_dataset_timeout),
      connections_(settings_.connections, settings_.grab_timeout, data_, scheduler_),
      refresh_(signatures_.Build(), settings_.refresh_cycle_time, servers_, connections_, data_) {}

// The tasks hold this object and use its stores, so the scheduler is stopped before any member is
// destroyed.
CResourceManager::~CResourceManager() { scheduler_.Stop(); }

KXStatus CResourceManager::StartBackgroundThread() {
  // Switched off, this is still a success. The scheduler then does not run, and Connect takes that
  // into account.
  if (!settings_.background_threads) return 0;
  RETURN_IF_ERROR(scheduler_.Start());
  scheduler_.ScheduleTask({.kind = CResMgrTask::Kind::kGarbageCollect,
                           .run =
                               [this](CResMgrTask&) {
                                 connections_.CollectGarbage(false);
                                 return 0;
                               },
                           .interval = 600000,
                           .countdown = 10000});

  // A lost server is asked here whether it is back, so that no caller has to wait to find out.
  scheduler_.ScheduleTask(
      {.kind = CResMgrTask::Kind::kRefreshServerData,
       .run =
           [this](CResMgrTask&) {
             // These servers are expected to fail, so their errors are kept from being reported on
             // each visit.
             const KXErrorSuppression known;
             CServerRefList lost = servers_.AllServers();
             std::erase_if(lost, [](const CServer* server) { return !server->Read().IsLost(); });
             return refresh_.RefreshServerData(lost, refresh::kRevisitBad);
           },
       .interval = refresh::kRevisitInterval,
       .countdown = refresh::kRevisitInterval});

  // When load is shared among servers that differ in their data, the ranking needs to know all of
  // them. Otherwise those that nobody has visited yet can wait until they are needed.
  const bool all_are_needed = settings_.load_sharing && !settings_.equal_servers;
  const uint32_t flags = all_are_needed ? 0 : refresh::kLeaveUnvisited;
  scheduler_.ScheduleTask({.kind = CResMgrTask::Kind::kRefreshAllServerData,
                           .run =
                               [this, flags](CResMgrTask&) {
                                 return refresh_.RefreshServerData(servers_.AllServers(), flags);
                               },
                           .interval = settings_.refresh_cycle_time});
  return 0;
}

void CResourceManager::CountInstance(bool opened) {
  const KXStatus status = kernel::AtDoor([&] {
    connections_.CountInstance(opened);
    return 0;
  });
  if (status != 0) KXReportError(status, "Failed to inform ResourceManager the handle count");
}

// Gives either one attempt with all servers or one for each server, best first: a, b and c ranked
// as b, c, a become {b}, {c}, {a}. A single server needs no ranking. With no servers, one_by_one
// gives no attempts at all.
std::vector<CServerRefList> CResourceManager::Attempts(const api::ServerChoice& choice,
                                                       bool one_by_one) const {
  if (!one_by_one || choice.servers.size() == 1) return {choice.servers};
  std::vector<CServerRefList> attempts;
  const auto ranked = CServerRankList::RankByServers(choice.servers, choice.preferred.Get(),
                                                     settings_.load_sharing);
  for (CServer* server : ranked.Servers()) attempts.push_back({server});
  return attempts;
}

KXStatus CResourceManager::Connect(const api::ConnectionRequest& request, api::ServerChoice& choice,
                                   CUFResourceStore::Borrowed* connection) {
  const CUFSignature signature =
      signatures_.Build(request.file, request.section, request.data, request.date, request.engine);
  // Equal servers are tried singly, so the next one is asked only if the one before fails. Unequal
  // ones go in together, and the data decide between them.
  std::vector<CServerRefList> attempts = Attempts(choice, settings_.equal_servers);
  // Passing over lost servers makes sense only while the scheduler runs, since its task finds out
  // when they are back.
  if (!settings_.equal_servers && scheduler_.IsRunning()) {
    // Nobody waits for a lost server while another one has the data.
    CServerRefList reachable = choice.servers;
    std::erase_if(reachable, [](const CServer* server) { return server->Read().IsLost(); });
    const bool some_are_lost = reachable.size() < choice.servers.size();
    // The complete list stays as the second attempt. With b lost, {a, c} is tried and then {a, b,
    // c}, in case only b has the data.
    if (some_are_lost && !reachable.empty()) attempts.insert(attempts.begin(), reachable);
  }

  KXStatus error = 0;
  for (const CServerRefList& servers : attempts) {
    KXStatus status = ConnectToOneOf(servers, signature, request.options, connection);
    if (status == 0) {
      choice.preferred.Set((*connection)->Server());
      return 0;
    }
    // The pool's own code is not reported by the pool, so it is translated and reported here.
    if (status == api::kPoolFull) status = KXReportError(KX_ERR_TOO_MANY_CONNECTIONS);
    choice.preferred.Set(nullptr);
    // The first error stands until a more telling one comes. If one server lacks the data and the
    // next is unreachable, the caller hears of the missing data, whichever came first.
    if (error == 0 || !api::SaysNothingOfTheRequest(status)) error = status;
  }
  // The error is still 0 only if there was nothing to try.
  return error != 0 ? error : KXReportError(KX_ERR_DATA_UNAVAILABLE);
}

KXStatus CResourceManager::ConnectToOneOf(const CServerRefList& servers,
                                          const CUFSignature& signature,
                                          const CConnectionOptions& options,
                                          CUFResourceStore::Borrowed* connection) {
  // Must come before the ranks are collected, because these are read from the records that a
  // refresh fills.
  RETURN_IF_ERROR(RefreshServerData(servers, refresh::kRevisitBad));
  std::vector<CServerRankItem> items = data_.CollectRanks(servers, signature.data.value);
  // No record of the map on these servers, not even an outdated one, so no connection is opened
  // for it.
  if (items.empty()) return KXReportError(KX_ERR_DATA_UNAVAILABLE, signature.data.value);

  const auto ranked = CServerRankList::RankByData(std::move(items), settings_.load_sharing);
  if (AppTraceLevel() > 1) ranked.Dump();
  return connections_.AcquireConnection(signature, ranked.Servers(), options, connection);
}

KXStatus CResourceManager::RefreshServerData(const CServerRefList& servers, uint32_t flags) {
  // The size is tested before front(), which an empty list does not have. The order is changed
  // only if the first server is waiting for its next try; otherwise the caller's own order counts.
  const bool first_is_down =
      settings_.load_sharing && servers.size() > 1 && servers.front()->Read().InRetryWait();
  return refresh_.RefreshServerData(
      first_is_down ? CServerRankList::RankByServers(servers, nullptr, true).Servers() : servers,
      flags);
}

KXStatus CResourceManager::GetDataList(const CServerRefList& servers, uint32_t flags,
                                       std::vector<CSimpleDataSet>* sets) {
  RETURN_IF_ERROR(RefreshServerData(servers, flags));
  *sets = data_.CollectDataList(servers, {}, true);
  return 0;
}

KXStatus CResourceManager::GetDataSets(api::ServerChoice& choice,
                                       std::vector<CSimpleDataSet>* sets) {
  const uint32_t flags =
      refresh::kTwoPasses | (settings_.equal_servers ? refresh::kStopAtFirst : 0);
  KXStatus status = 0;
  sets->clear();
  // Only unequal servers that share the load are asked together, because their lists have to be
  // merged.
  for (const auto& servers : Attempts(choice, settings_.equal_servers || !settings_.load_sharing)) {
    status = GetDataList(servers, flags, sets);
    // An empty list counts as a miss, like an error. If no attempt brings data, the status of the
    // last one is returned, which can be 0 with an empty list.
    if (status != 0 || sets->empty()) continue;

    CServer* first = sets->front().rank.server;
    // A preferred server is set only if it supplied the whole list. After a mixed list, preferring
    // one server could lead to one that lacks the chosen map.
    const bool from_one = std::ranges::all_of(
        *sets, [&](const CSimpleDataSet& set) { return set.rank.server == first; });
    choice.preferred.Set(from_one ? first : nullptr);
    break;
  }
  return status;
}

std::string CResourceManager::ChooseData(api::ServerChoice& choice,
                                         std::span<const CSimpleDataSet> wanted) {
  const uint32_t flags = refresh::kTwoPasses | refresh::kRevisitBad |
                         (settings_.equal_servers ? refresh::kStopAtFirst : 0);
  // Lower is better.
  const auto drawbacks = [&](const CSimpleDataSet& set) {
    const bool is_wanted = std::ranges::count(wanted, set.id, &CSimpleDataSet::id) != 0;
    // Pairs compare by the error level first. At the same level false sorts before true, so a map
    // that is wanted and without error beats the rest; among equals the first in the list wins.
    // The IDs are compared exactly, including case.
    return std::pair(DataErrorLevel(set.status), set.status != 0 || !is_wanted);
  };
  for (const CServerRefList& server : Attempts(choice, true)) {
    std::vector<CSimpleDataSet> sets;
    if (GetDataList(server, flags, &sets) != 0 || sets.empty()) continue;
    choice.preferred.Set(server.front());
    return std::ranges::min_element(sets, {}, drawbacks)->id;
  }
  // Empty when no server gave a list; the choice is then left as it was.
  return {};
}

KXStatus CResourceManager::ResetAllServersIO() {
  // Collected once at the start, since the refreshes below open and close connections themselves.
  const CServerRefList servers = connections_.ConnectedServers();
  for (CServer* server : servers) server->NoteIOReset(server->Read().io_reset_generation);
  // Idle connections are marked before the refresh, so that one lent in the meantime already
  // counts as reset.
  connections_.ResetServerIO(servers);

  KXStatus error = 0;
  for (CServer* server : servers) {
    // Each server is refreshed by itself, so one failure does not keep the others from their turn.
    // The last error is what the caller gets.
    const KXStatus status =
        refresh_.RefreshServerData({server}, refresh::kForced | refresh::kSpareIdleConnections);
    if (status != 0) error = KXReportError(status, "Unable to perform full IO reset task");
  }
  return error;
}
