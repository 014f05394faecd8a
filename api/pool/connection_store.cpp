/*
 * Lends server connections from a pool and takes them back. A search goes through
 * AcquireConnection: it grabs an idle or new connection, opens it on one of the ranked servers,
 * selects the data, starts the engine and files the connection under what it turned out to have.
 * AcquireDedicated only opens one on a given server. Either way the connection counts as invalid
 * until it is ready, so an early return sends it back to be freed. Groups and counters are shared
 * between threads and need the Lock, which is not held while a server is opened or set up.
 */
#include "api/pool/connection_store.h"

#include <chrono>
#include <cinttypes>

#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/transport.h"
#include "kernel/memory.h"

using api::GrabMode;
using api::kConnectionTag;
using api::Strength;

namespace {

// For a connection that somebody else has.
constexpr auto kLongestPoolWait = std::chrono::seconds(10);
// For one that is lent for a refresh, when the pool could as well grow. Its server may hang.
constexpr auto kLongestRefreshWait = std::chrono::milliseconds(250);
// Milliseconds for opening a connection, and for starting an engine on it. A transaction has two
// minutes, which is too long when another server would answer at once.
constexpr uint32_t kLongestOpening = 30000;

// The time runs from this call, since start is captured when the lambda is made. Keep the result
// in a variable for as long as the server call lasts.
transport::Watch WatchOpening() {
  return transport::Watch(
      [start = api::Now()] { return api::Elapsed(start, api::Now(), kLongestOpening); });
}

void DumpMemoryStatistics() {
  const KXMemoryStats stats = KXMemStats();
  for (const std::string& line :
       {kernel::Format("     Memory:\t%" PRIu64 " (allocs=%" PRIu64 ")", stats.in_use,
                       stats.allocations),
        kernel::Format("     Data:\t%" PRIu64 " (free=%" PRIu64 ")", stats.in_use, stats.free),
        std::string("     Blocks:\t0 (free=0)"), std::string("     MemBlocks:\t0")}) {
    KXComponentLog(api::kMemoryTag, line.c_str());
  }
}

bool IsOnOneOf(const CUfInstance& connection, const CServerRefList& servers) {
  return std::ranges::count(servers, connection.Server()) != 0;
}

}  // namespace

// One attempt to get a connection. Its signature is completed as the data become known.
struct CUFResourceStore::Request {
  // any_release is false only for a hard version other than 0: {7, kHard} asks for release 7,
  // while {0, kHard} and a 7 that is not hard take any that is current.
  Request(const CUFSignature& wanted, const CServerRefList& ranked, const CConnectionOptions& how)
      : signature(wanted),
        servers(ranked),
        options(how),
        any_release(!wanted.version.IsHard() || wanted.version.value == 0) {}

  // The code for data that are not there, or not in the wanted release.
  KXStatus DataError() const {
    return !any_release && options.state_restore ? KX_ERR_MONIKER_EXPIRED : KX_ERR_DATA_UNAVAILABLE;
  }

  // Whether the connection was opened as the request would, and has data that it can take.
  bool IsServedBy(const CUfInstance& connection) const {
    const CUFSignature& has = connection.GetSignature();
    if (connection.record == nullptr || connection.OpenValue() != options.open_value) return false;
    // A wanted release is matched by number even if its record is outdated; without one, an
    // outdated record rules the connection out.
    const bool release_fits = any_release ? !connection.record->IsOutdated()
                                          : has.version.value == signature.version.value;
    return release_fits && has.data.value == signature.data.value &&
           has.file.value == signature.file.value && has.section.value == signature.section.value;
  }

  // Changes on the way: GrabRanked fills in what was left open, SecureData sets the data name and
  // release found, and PrepareEngine files the connection under the outcome.
  CUFSignature signature;
  CServerRefList servers;
  const CConnectionOptions options;
  // Fixed at the start, because SecureData makes the signature's version hard, and the next server
  // would otherwise be held to that release.
  const bool any_release;
};

CUFResourceStore::CUFResourceStore(const api::StoreSettings& settings, uint32_t grab_timeout,
                                   CDataResourceStore& data, api::Scheduler& scheduler)
    : CResourceStore(settings), grab_timeout_(grab_timeout), data_(data), scheduler_(scheduler) {}

// When no server has the wanted release any more, a connection that is lent may still have it. That
// is what the second attempt waits for.
KXStatus CUFResourceStore::AcquireConnection(const CUFSignature& wanted,
                                             const CServerRefList& servers,
                                             const CConnectionOptions& options,
                                             Borrowed* connection) {
  KXStatus status = 0;
  for (const bool second_attempt : {false, true}) {
    // Made anew for each attempt, because the first one has filled the signature in.
    Request request(wanted, servers, options);
    Loan loan;
    RETURN_IF_ERROR(GrabFor(request, second_attempt, &loan));
    // An empty loan without an error in the second attempt means that nothing came back in time,
    // so the data error of the first is the answer.
    if (loan.resource == nullptr) return second_attempt ? status : api::kPoolFull;

    // It stays invalid, and is freed when it comes back, unless it gets ready.
    Borrowed borrowed(loan.resource, {this});
    borrowed->valid = false;
    status = ConnectToServer(*borrowed, request);
    if (status == 0) status = PrepareEngine(*borrowed, request);
    borrowed->valid = status == 0;

    if (KXComponentLogLevel(KXUPICONNECTION, api::kLogDumps)) {
      // Ends with this block, before borrowed can go back: ReleaseConnection takes the lock
      // itself.
      Lock lock(*this);
      DumpConnections(lock, "---- Existing connections after grab ----",
                      "---- End dump ----\nAcquired connection: ", borrowed->GetSignature());
    } else if (KXComponentLogLevel(KXUPICONNECTION, api::kLogEvents)) {
      KXComponentLog(kConnectionTag,
                     "Acquired connection: ", borrowed->GetSignature().Text().c_str());
    }
    // Only now, since the log above still reads the signature through borrowed. A failed one is
    // given back at the end of the round, before the second attempt grabs.
    if (status == 0) *connection = std::move(borrowed);
    // Waiting helps only when the data are missing or expired; with a timeout of 0 there is no
    // second attempt at all.
    if (status != request.DataError() || grab_timeout_ == 0) break;
  }
  return status;
}

KXStatus CUFResourceStore::GrabFor(Request& request, bool second_attempt, Loan* loan) {
  Lock lock(*this);
  if (KXComponentLogLevel(KXUPICONNECTION, api::kLogDumps)) {
    DumpConnections(lock, "---- Available Connections before grab ----",
                    "---- End dump ----\nRequested connection: ", request.signature);
  }
  // Taken once for all rounds: a thread woken after 4 seconds of 10 without finding anything has 6
  // left, not 10.
  const auto start = std::chrono::steady_clock::now();
  const auto wait = [&](std::chrono::milliseconds longest) {
    return came_back_.wait_until(lock.Guard(), start + longest) == std::cv_status::no_timeout;
  };
  for (;;) {
    const GrabMode mode = second_attempt ? GrabMode::kReuseOnly : GrabMode::kNormal;
    // GrabRanked does without the mode, so a request for any release may get a new connection in
    // the second attempt too.
    const KXStatus status = request.any_release ? GrabRanked(lock, request, loan)
                                                : Grab(lock, request.signature, mode, loan);
    if (loan->resource != nullptr) return 0;
    // A full pool is worth waiting for only while a refresh holds a connection; with dedicated_ at
    // 0 the error is returned at once.
    if (status == api::kPoolFull && dedicated_ > 0 && wait(kLongestPoolWait)) continue;
    const bool may_come_back = second_attempt && status == 0 && IsLent(lock, request.signature);
    const auto longest = std::min<std::chrono::milliseconds>(
        kLongestPoolWait, std::chrono::milliseconds(grab_timeout_));
    if (!may_come_back || !wait(longest)) return status;
  }
}

// A refresh is soon over, and its connection can then be taken over instead of making one more.
void CUFResourceStore::WaitForDedicated(Lock& lock) {
  if (dedicated_ == 0 || waiters_ > dedicated_) return;
  ++waiters_;
  // The lock is let go during the wait, so what the caller knew about the groups may be out of
  // date. Timeout or not, it goes on to grab.
  came_back_.wait_for(lock.Guard(), kLongestRefreshWait, [&] { return dedicated_ == 0; });
  --waiters_;
}

bool CUFResourceStore::IsLent(Lock& lock, const CUFSignature& signature) {
  const auto group = AllGroups(lock).find(signature);
  return group != AllGroups(lock).end() && !group->second.engaged.empty();
}

// Takes an idle connection with current data from the group that comes nearest to the request. One
// that is on a wanted server goes first, because any other has to be opened again.
KXStatus CUFResourceStore::GrabRanked(Lock& lock, Request& request, Loan* loan) {
  for (const bool any_server : {false, true}) {
    // Used twice, to choose the group and then inside Grab, so that the connection lent is one
    // that was judged fit.
    const Filter usable = [&](const CUfInstance& connection) {
      const bool outdated = connection.record != nullptr && connection.record->IsOutdated();
      return !outdated && (any_server || IsOnOneOf(connection, request.servers));
    };
    const CUFSignature* best = nullptr;
    uint32_t best_rank = 0;
    for (const auto& [signature, group] : AllGroups(lock)) {
      if (!request.signature.Accepts(signature)) continue;
      const uint32_t rank = request.signature.Rank(signature);
      // Rank 0 is never taken, and of equal ranks the first group met stays. The costlier look at
      // the idle connections comes last.
      if (rank > best_rank &&
          std::ranges::any_of(group.free, [&](const auto& idle) { return usable(*idle); })) {
        best = &signature;
        best_rank = rank;
      }
    }
    if (best == nullptr) continue;
    // IsServedBy compares data, file and section exactly, so the open parts must take the group's
    // values, or the connection would be opened again for nothing.
    request.signature.FillUnset(*best);
    return Grab(lock, *best, GrabMode::kReuseOnly, loan, usable);
  }
  WaitForDedicated(lock);
  return Grab(lock, request.signature, GrabMode::kNormal, loan);
}

KXStatus CUFResourceStore::ConnectToServer(CUfInstance& connection, Request& request) {
  if (connection.IsAlive() && IsOnOneOf(connection, request.servers) &&
      request.IsServedBy(connection)) {
    request.signature.version = connection.GetSignature().version;
    return 0;
  }
  // This one's server has gone, so idle connections that are dead as well are cleared out before
  // another server is tried.
  if (connection.IsOpen() && !connection.IsAlive()) {
    Lock lock(*this);
    FreeUseless(lock);
  }

  // The answer when the server list is empty.
  KXStatus status = KX_ERR_DATA_UNAVAILABLE;
  bool data_missing = false, server_full = false;
  for (CServer* server : request.servers) {
    status = OpenOn(connection, *server, request.signature, request.options.open_value);
    const bool opened = status == 0;
    if (opened) status = SecureData(connection, request);
    if (status == 0) return 0;

    server_full |= status == KX_ERR_TOO_MANY_CONNECTIONS;
    if (opened && IsDataFileError(status)) {
      data_missing = true;
      server->Update([](CServer::State& state) { state.data_in_error = true; });
    } else if (opened && !IsServerError(status)) {
      // Neither the server nor its data are to blame, so the remaining servers are not tried.
      return status;
    }
  }
  // Missing data come first, then a full server, then the last status. If one server is full and
  // the next fails with a server error, the caller hears KX_ERR_TOO_MANY_CONNECTIONS.
  if (data_missing) return KXReportError(request.DataError(), request.signature.data.value);
  return server_full && IsServerError(status) ? KX_ERR_TOO_MANY_CONNECTIONS : status;
}

KXStatus CUFResourceStore::OpenOn(CUfInstance& connection, CServer& server,
                                  const CUFSignature& signature, uint32_t open_value) {
  connection.Close();
  const transport::Watch watch = WatchOpening();
  const KXStatus status = server.BookResult(
      connection.Open(server, open_value, signature.file.value, signature.section.value));
  return status == 0 ? 0 : KXReportError(status, "Server connection failure");
}

KXStatus CUFResourceStore::SecureData(CUfInstance& connection, Request& request) {
  CServer& server = *connection.Server();
  CUFSignature& signature = request.signature;
  uint32_t version = 0;
  if (signature.data.value.empty()) {
    // An empty name means any data; the choice is written into the signature, and AttachRecord
    // below reads it there.
    RETURN_IF_ERROR(SelectAnyData(connection, request, &version));
  } else if (const KXStatus status = connection.SetCountry(signature.data.value, &version)) {
    data_.CountFailure(server, signature.data.value);
    return status;
  }
  if (!request.any_release && version != signature.version.value) return KX_ERR_DATA_UNAVAILABLE;
  signature.version = {version, Strength::kHard};
  return AttachRecord(connection, {&server, signature.data.value, version});
}

// The first map that can be selected and on which the engine starts.
KXStatus CUFResourceStore::SelectAnyData(CUfInstance& connection, Request& request,
                                         uint32_t* version) {
  const uint32_t engine = request.signature.engine.value;
  // Remembers that some data could be selected but the engine did not start on them, which is
  // reported in preference to missing data.
  KXStatus engine_error = 0;
  for (const CSimpleDataSet& set : data_.CollectDataList({connection.Server()}, {}, true)) {
    if (const KXStatus status = connection.SetCountry(set.id, version)) {
      KXReportError(status, "Get data store list");
      if (IsServerError(status)) return status;
      continue;
    }
    engine_error =
        connection.HasEngine(engine) ? connection.SetEngine(engine) : KX_ERR_ENGINE_UNAVAILABLE;
    if (IsServerError(engine_error)) return engine_error;
    if (engine_error != 0) continue;
    // Set only after the engine has started, so a search through the sets that fails leaves the
    // request open for the next server.
    request.signature.data = {kernel::Upper(set.id), Strength::kHard};
    return 0;
  }
  if (engine_error != 0) return KXReportError(engine_error, "UPI: Engine not supported");
  return KXReportError(KX_ERR_DATA_UNAVAILABLE, "Required data is not available on any server");
}

KXStatus CUFResourceStore::AttachRecord(CUfInstance& connection, const CDataSignature& signature) {
  connection.record = data_.AcquireDataSet(signature);
  if (connection.record != nullptr && !connection.record->IsOutdated()) return 0;

  // The server has changed its data since the last refresh, and this connection is the first to
  // see it. Searches must not fail until the next one.
  std::shared_ptr<const HKCDataDetails> details;
  // Asked of the same connection, so the details are those of the server that showed the new data.
  RETURN_IF_ERROR(connection.GetCountries(&details));
  data_.RefreshDataInfo(*signature.server, *details);
  connection.record = data_.AcquireDataSet(signature);
  // An outdated record is accepted this time; refusing it would shut out requests for an older
  // release.
  if (connection.record != nullptr) return 0;
  if (KXComponentLogLevel(KXUPIDATA, api::kLogDumps) ||
      KXComponentLogLevel(KXUPIRESOURCES, api::kLogDumps)) {
    KXComponentLog(api::kDataTag, "Cannot acquire required data set");
  }
  return KXReportError(KX_ERR_DATA_UNAVAILABLE, signature.data);
}

KXStatus CUFResourceStore::PrepareEngine(CUfInstance& connection, const Request& request) {
  if (AppTraceLevel() > 0) {
    KXLogWrite(kernel::Format("Connected to server: %.63s\n", connection.Server()->address.c_str())
                   .c_str());
  }
  const uint32_t engine = request.signature.engine.value;
  if (!connection.HasEngine(engine)) {
    return KXReportError(KX_ERR_ENGINE_UNAVAILABLE, "UPI: Engine not supported");
  }
  {
    const transport::Watch watch = WatchOpening();  // an idle connection's server may hang by now
    if (const KXStatus status = connection.SetEngine(engine)) {
      return KXReportError(status, "UPI: Engine cannot be set.");
    }
  }
  connection.persistent = !connection.GetServerConnectOnDemand();

  Lock lock(*this);
  // It was grabbed under an earlier state of the signature; under the final one, later searches
  // can find it and IsLent can see it lent.
  Refile(lock, connection, request.signature);
  if (request.options.state_restore) {
    RaiseLevel(lock, api::AdaptiveLevel::kStateless);
  } else if (engine == KX_ENGINE_BATCH) {
    RaiseLevel(lock, api::AdaptiveLevel::kBatch);
  }
  return 0;
}

KXStatus CUFResourceStore::AcquireDedicated(const CUFSignature& request, CServer& server,
                                            bool spare_idle_ones, Borrowed* connection) {
  Loan loan;
  {
    Lock lock(*this);
    WaitForDedicated(lock);
    const GrabMode mode =
        spare_idle_ones && IsEscalated(lock) ? GrabMode::kPreferCreate : GrabMode::kNormal;
    const Filter on_server = [&](const CUfInstance& idle) { return idle.Server() == &server; };
    // A pool that is full of connections to others must not keep this server out for ever.
    if (Grab(lock, request, mode, &loan, on_server) == api::kPoolFull) {
      // Without the filter an idle connection to another server will do; OpenOn below closes it
      // and opens it on this one.
      RETURN_IF_ERROR(Grab(lock, request, mode, &loan));
    }
    if (loan.resource == nullptr) return api::kPoolFull;
    // Marked and counted under the same lock as the grab, or another thread could see a full pool
    // without a refresh to wait for. ReleaseConnection undoes both.
    loan.resource->dedicated = true;
    ++dedicated_;
  }
  Borrowed borrowed(loan.resource, {this});
  borrowed->valid = false;
  borrowed->persistent = false;
  RETURN_IF_ERROR(OpenOn(*borrowed, server, request, CUfInstance::kUsualOpenValue));
  {
    Lock lock(*this);
    Refile(lock, *borrowed, request);
  }
  borrowed->valid = true;
  *connection = std::move(borrowed);
  return 0;
}

void CUFResourceStore::GiveBack::operator()(CUfInstance* connection) const {
  // A deleter must not throw, so whatever goes wrong in the release becomes a status and is only
  // reported.
  const KXStatus status = kernel::AtDoor([&] {
    store->ReleaseConnection(*connection);
    return 0;
  });
  if (status != 0) KXReportError(status, "Unable to release connection instance");
}

void CUFResourceStore::ReleaseConnection(CUfInstance& connection) {
  if (!connection.IsOpen() || connection.PendingError() != 0) connection.valid = false;
  // Has to come before expires is worked out, because it changes both valid and linger.
  if (connection.valid && connection.IoResetReported()) NoticeIOReset(connection);

  Lock lock(*this);
  if (IsServerError(connection.PendingError()) || IsExpiryDue(lock)) FreeUseless(lock);
  if (std::exchange(connection.dedicated, false)) --dedicated_;
  // A persistent connection gets a task only once the pool is escalated; with a linger of 0 or
  // kLingerForEver none is made.
  const bool expires = connection.valid && connection.linger != 0 &&
                       connection.linger != api::kLingerForEver &&
                       (!connection.persistent || IsEscalated(lock));
  // The task of an earlier release goes first, so that a connection has at most one.
  if (std::exchange(connection.collection_scheduled, false)) scheduler_.RemoveTask(&connection);
  if (expires && scheduler_.IsRunning()) {
    // Without its task the connection is still found by the regular collection.
    connection.collection_scheduled = kernel::AtDoor([&] {
                                        ScheduleCollection(connection);
                                        return 0;
                                      }) == 0;
  }
  // The woken threads cannot go on before this lock is released, by which time the connection has
  // been dealt with. Release may free it, so nothing may touch it afterwards.
  came_back_.notify_all();
  Release(lock, connection);
  MinimiseConnections(lock, instances_);
}

// A connection from which monikers may have been taken stays for a while, to restore them.
void CUFResourceStore::NoticeIOReset(CUfInstance& connection) {
  const bool first = connection.Server()->NoteIOReset(connection.IoResetGeneration());
  if (AppTraceLevel() > 0) {
    KXLogWrite(kernel::Format("Client IO Reset detected: %s - %s\n",
                              connection.Server()->address.c_str(),
                              first ? "Data refresh scheduled" : "Data refresh already issued")
                   .c_str());
  }
  // One that keeps no state can restore no moniker and is not worth keeping.
  connection.valid = connection.KeepsState();
  connection.linger = data_.OldDatasetTimeout();
}

void CUFResourceStore::ScheduleCollection(const CUfInstance& connection) {
  constexpr uint32_t kMargin = 100;  // milliseconds
  KXAllocating what("Request connection garbage collection task");
  // The margin lets the task run after the linger time is over: 5000 gives 5100. The limit keeps
  // the sum from wrapping: UINT32_MAX - 50 is cut to UINT32_MAX - 100 and gives UINT32_MAX.
  const uint32_t due = std::min(connection.linger, UINT32_MAX - kMargin) + kMargin;
  scheduler_.ScheduleTask({.kind = CResMgrTask::Kind::kGarbageCollect,
                           .run =
                               [this](CResMgrTask& task) {
                                 if (CollectGarbage(true, task.subject) > 0) task.repeat = 1;
                                 return 0;
                               },
                           .repeat = 2,
                           .interval = due,
                           .countdown = due,
                           .subject = &connection});
}

// Idle connections that no search takes any more, however long they are to linger: their server has
// gone, and its callers are with another one; or their release is old, and the time is over in
// which a moniker could bring it back.
void CUFResourceStore::FreeUseless(Lock& lock) {
  const uint32_t now = api::Now();
  FreeIdle(lock, [&](const CUfInstance& idle) {
    const bool is_old = idle.record != nullptr && idle.record->IsOutdated() &&
                        api::Elapsed(idle.idle_since, now, data_.OldDatasetTimeout());
    return is_old || !idle.IsAlive();
  });
}

void CUFResourceStore::CountInstance(bool opened) {
  Lock lock(*this);
  MinimiseConnections(lock, opened ? ++instances_ : --instances_);
}

uint32_t CUFResourceStore::CollectGarbage(bool force, const void* stop_at) {
  Lock lock(*this);
  FreeUseless(lock);
  // The result is what Expire reports; connections that FreeUseless removed are not counted in it.
  return Expire(lock, force, stop_at);
}

uint32_t CUFResourceStore::ConnectionCount() {
  Lock lock(*this);
  return Count(lock);
}

CServerRefList CUFResourceStore::ConnectedServers() {
  Lock lock(*this);
  CServerRefList servers;
  for (const auto& [signature, group] : AllGroups(lock)) {
    for (const auto* list : {&group.free, &group.engaged}) {
      for (const auto& connection : *list) {
        CServer* server = connection->Server();
        // Idle and lent connections both count; one that has no server is passed over, and each
        // server is listed once, in the order met.
        if (server != nullptr && std::ranges::count(servers, server) == 0)
          servers.push_back(server);
      }
    }
  }
  return servers;
}

void CUFResourceStore::ResetServerIO(const CServerRefList& servers) {
  if (KXComponentLogLevel(KXUPICONNECTION, api::kLogEvents)) {
    char time[32];
    KXTimeStampText(time);
    KXComponentLog(kConnectionTag, "Server IO Reset Event @ ", time);
  }
  Lock lock(*this);
  for (const auto& [signature, group] : AllGroups(lock)) {
    // Idle ones only: a lent connection is in use by its borrower, who does not hold this lock.
    for (const auto& connection : group.free) {
      if (IsOnOneOf(*connection, servers)) connection->IoReset();
    }
  }
}

void CUFResourceStore::DumpConnections(Lock& lock, const char* heading, const char* closing,
                                       const CUFSignature& signature) {
  KXComponentLog(kConnectionTag, heading, kernel::Format(" (T:%u)", Count(lock)).c_str());
  if (KXComponentLogLevel(KXUPIMEMORY, api::kLogMemory)) DumpMemoryStatistics();
  Dump(lock);
  KXComponentLog(kConnectionTag, closing, signature.Text().c_str());
}
