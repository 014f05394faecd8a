#include "api/pool/server_refresh.h"

#include "engine/transport/housekeeping/housekeeping_client.h"

namespace api {
namespace {

// The server itself could not be read; missing data are not its fault.
bool IsBad(const CServer::State& state) {
  return state.last_refresh_result != 0 && !IsDataFileError(state.last_refresh_result);
}

}  // namespace

// One call of RefreshServerData.
struct ServerRefresh::Walk {
  bool Has(uint32_t bits) const { return (flags & bits) != 0; }
  bool IsOver() const { return any_refreshed && Has(refresh::kStopAtFirst); }

  const uint32_t flags, generation;
  bool any_refreshed = false;
  KXStatus error = 0;
  CServerRefList put_off = {}, busy = {};
};

struct ServerRefresh::Verdict {
  enum class Action { kLeave, kBusy, kRefresh, kRepeatLastResult };

  Action action = Action::kLeave;
  const char* reason = nullptr;  // for the log
  uint32_t still_good_for = 0;   // why a visited server is left, in milliseconds
};

ServerRefresh::ServerRefresh(CUFSignature signature, uint32_t cycle_time, ServerList& servers,
                             CUFResourceStore& connections, CDataResourceStore& data)
    : signature_(std::move(signature)),
      cycle_time_(cycle_time),
      servers_(servers),
      connections_(connections),
      data_(data) {}

KXStatus ServerRefresh::RefreshServerData(const CServerRefList& servers, uint32_t flags) {
  Walk walk{flags, BeginGeneration(servers)};
  for (CServer* server : servers) {
    if (!walk.IsOver()) Visit(*server, walk, false);
  }
  for (CServer* server : walk.put_off) {
    if (!walk.IsOver()) Visit(*server, walk, true);
  }
  for (CServer* server : walk.busy) {
    server->Update(
        [&](const CServer::State& state) { walk.any_refreshed |= state.last_refresh_result == 0; },
        /*after_refresh=*/true);
  }
  return walk.any_refreshed ? 0 : walk.error;
}

uint32_t ServerRefresh::BeginGeneration(const CServerRefList& servers) {
  const bool all = servers.size() == servers_.Count();
  const uint32_t now = Now();
  std::lock_guard guard(lock_);
  if (all && (!generation_tick_ || Elapsed(*generation_tick_, now, refresh::kRevisitInterval))) {
    ++generation_;
    generation_tick_ = now;
  }
  return generation_;
}

void ServerRefresh::Visit(CServer& server, Walk& walk, bool second_pass) {
  using Action = Verdict::Action;
  Verdict verdict;
  CServer::State seen;
  server.Update(
      [&](CServer::State& state) {
        seen = state;
        verdict = Decide(server, state, walk, second_pass);
        if (verdict.action == Action::kRefresh) state.refreshing = true;
      },
      walk.Has(refresh::kForced | refresh::kRevisitBad | refresh::kTwoPasses));
  if (verdict.reason != nullptr && AppTraceLevel() > 1) KXLogWrite(verdict.reason);

  if (verdict.action == Action::kBusy) return walk.busy.push_back(&server);
  if (verdict.action == Action::kLeave) {
    if (verdict.still_good_for != 0 && KXComponentLogLevel(KXUPIDATA, kLogDumps)) {
      const std::string text = kernel::Format("Data refresh missed, check tick-tock : %u server : ",
                                              verdict.still_good_for);
      KXComponentLog(kServerTag, text.c_str(), server.address.c_str());
    }
    walk.any_refreshed |= !IsBad(seen);
    if (IsBad(seen) && !second_pass && walk.Has(refresh::kTwoPasses)) {
      walk.put_off.push_back(&server);
    }
    return;
  }

  KXStatus result = seen.last_refresh_result;
  if (verdict.action == Action::kRefresh) {
    // The claim is given back whatever happens.
    result = kernel::AtDoor([&] { return ReadDataMaps(server, walk.flags); });
    server.Update([&](CServer::State& state) {
      state.refreshing = false;
      if (result == kPoolFull) return;
      state.refresh_generation = walk.generation;
      state.last_refresh_tick = Now();
      state.last_refresh_result = result;
    });
  }
  walk.any_refreshed |= result == 0;
  if (result == 0 || result == kPoolFull) return;
  KXReportError(result, "Refresh data info on server " + server.address);
  if (!IsDataFileError(result)) walk.error = result;
}

ServerRefresh::Verdict ServerRefresh::Decide(const CServer& server, const CServer::State& state,
                                             const Walk& walk, bool second_pass) const {
  using Action = Verdict::Action;
  if (state.refreshing) {
    return {state.last_refresh_result == 0 ? Action::kBusy : Action::kRepeatLastResult};
  }

  const bool visited = state.refresh_generation != 0;
  const char* reason = nullptr;
  if (walk.Has(refresh::kForced)) {
    reason = "Refresh server data : Forced\n";
  } else if (!visited && !walk.Has(refresh::kLeaveUnvisited)) {
    reason = "Refresh server data : Never visited\n";
  } else if (IsBad(state) && walk.Has(refresh::kRevisitBad)) {
    reason = "Refresh server data : Revisit bad server\n";
  } else if (second_pass) {
    reason = "Refresh server data : No alternative servers to check\n";
  }
  if (reason != nullptr) {
    const bool too_soon =
        walk.Has(refresh::kRevisitBad) && state.last_refresh_result != 0 && state.InRetryWait();
    return {too_soon ? Action::kRepeatLastResult : Action::kRefresh, reason};
  }

  if (!visited || state.InRetryWait()) return {};
  const uint32_t good_for = GoodFor(server, state);
  const bool due = state.refresh_generation != walk.generation &&
                   Elapsed(state.last_refresh_tick, Now(), good_for);
  return due ? Verdict{Action::kRefresh} : Verdict{.still_good_for = good_for};
}

uint32_t ServerRefresh::GoodFor(const CServer& server, const CServer::State& state) const {
  constexpr uint32_t kMinute = 60000;
  if (IsBad(state)) return refresh::kRevisitInterval;
  if (!state.data_in_error && state.last_refresh_result == 0) return cycle_time_;
  return kernel::EqualNoCase(server.address, transport::kLocalPrefix) ? refresh::kRevisitInterval
                                                                      : kMinute;
}

KXStatus ServerRefresh::ReadDataMaps(CServer& server, uint32_t flags) {
  CUFResourceStore::Borrowed connection;
  RETURN_IF_ERROR(connections_.AcquireDedicated(
      signature_, server, (flags & refresh::kSpareIdleConnections) != 0, &connection));
  if ((flags & refresh::kTwoPasses) != 0) connection->linger = 0;

  std::shared_ptr<const HKCDataDetails> details;
  RETURN_IF_ERROR(connection->GetCountries(&details));
  if (details->maps.empty()) RETURN_IF_ERROR(connection->OfferDataMaps(&details));
  server.SetFaults(connection->Faults(0));
  if (details->maps.empty()) {
    server.ReportFaults();
    return KX_ERR_DATA_UNAVAILABLE;
  }
  data_.RefreshDataInfo(server, *details);
  return 0;
}

}  // namespace api
