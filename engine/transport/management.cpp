/*
 * Lets the program that hosts an end point inspect and adjust it while it serves. Each request
 * enters through AtEndPoint; those for API 0 are answered from the state of the EndPoint itself,
 * the others go to the handler of the module that declared the API. Module handlers are called
 * under an EndPoint::Turn, with one exception: COMReset takes none and only checks that there is
 * one, because it is sent from inside a module's Change. Scans are also marked in the end point,
 * so that a second one is refused while one runs.
 */
#include "engine/transport/management.h"

#include <algorithm>
#include <utility>

#include "engine/transport/end_point.h"
#include "engine/transport/served_connection.h"
#include "kernel/error.h"

namespace {

using transport::AtEndPoint;
using transport::EndPoint;
using transport::Handler;
using transport::Registration;

constexpr uint32_t kOwnApi = 0;
constexpr char kOwnName[] = "Comms API";
constexpr uint16_t kListed = 4;      // attribute of values that stand for a connection
constexpr uint16_t kChangeable = 2;  // attribute of limits

// The three numbers in a row are largest, smallest and standard value. They only describe the
// limits to whoever shows them: ChangeLimit does not consult them and keeps to its own range of 1
// to 65535.
std::vector<COMReportField> OwnFields(EndPoint& end_point) {
  constexpr uint16_t kNamedText = ACCValue::kText | ACCValue::kFlag;
  constexpr uint16_t kBytes = ACCValue::kPair | ACCValue::kFlag;
  COMLimits limits;
  end_point.Limits(limits);
  return {
      {kConnectedClients, "Connected clients", kListed, kNamedText, 0, 0, 0, ""},
      {kRegisteredApis, "Registered APIs", 0, ACCValue::kText, 0, 0, 0, ""},
      {kBytesReceived, "Total bytes received by server", 0, kBytes, 0, 0, 0, "Bytes"},
      {kBytesSent, "Total bytes transmitted by server", 0, kBytes, 0, 0, 0, "Bytes"},
      {kBytesReceivedFromClient, "Bytes received from client", 0, kBytes, 0, 0, 0, "Bytes"},
      {kBytesSentToClient, "Bytes transmitted to client", 0, kBytes, 0, 0, 0, "Bytes"},
      {kMaxWorkerThreads, "Max no of worker threads", kChangeable, ACCValue::kNumber, 50, 10, 30,
       ""},
      {kMaxClients, "Max no of clients", kChangeable, ACCValue::kNumber, limits.connections_limit,
       5, limits.connections, ""},
      {kApiResetFlags, "API Reset Flags", kListed, ACCValue::kNumber, 0, 0, 0, ""},
  };
}

// Gives the first module with this id, or null. Modules without an API share id 0 with the
// transport itself, so callers must deal with kOwnApi before they look here.
std::shared_ptr<const Registration> FindApi(const EndPoint& end_point, uint32_t api) {
  for (const auto& module : end_point.Modules()) {
    if (module->api.id == api) return module;
  }
  return nullptr;
}

// A module that does not serve a call takes no part in it; that is no error.
KXStatus Answer(KXStatus status) { return status == transport::kUnknownMessage ? 0 : status; }

// Hands a query or a change to the module of its API.
template <typename Request>
KXStatus Forward(Request& request, KXStatus (Handler::*call)(Request&)) {
  // A module that declared no fields is refused like an unknown API, without a call of its
  // handler.
  const auto module = FindApi(*request.end_point, request.api);
  if (module == nullptr || module->api.fields.empty()) {
    return KXReportError(transport::kUnknownMessage);
  }
  // Held during the handler's call; a Change that sends COMReset depends on it.
  const EndPoint::Turn turn(*request.end_point);
  return Answer(((*module->handler).*call)(request));
}

// While it lives, no other scan starts.
struct ScanMark {
  // The exchange returns the earlier value, so only the one that turned false into true has taken
  // the mark.
  explicit ScanMark(EndPoint& scanned)
      : end_point(scanned), taken(!scanned.scanning.exchange(true)) {}
  // One that was refused must leave the flag alone, or it would end the mark of the scan still
  // running.
  ~ScanMark() {
    if (taken) end_point.scanning = false;
  }
  ScanMark(const ScanMark&) = delete;
  ScanMark& operator=(const ScanMark&) = delete;

  EndPoint& end_point;
  const bool taken;
};

// Lists the other connections that a module lays claim to.
KXStatus Scan(COMQuery& query) {
  EndPoint& end_point = *query.end_point;
  // Marked before the turn is requested, so a second scan is refused without asking for a turn.
  const ScanMark mark(end_point);
  if (!mark.taken) return KXReportError(transport::kScanRunning);
  const EndPoint::Turn turn(end_point);
  const transport::Registrations modules = end_point.Modules();
  for (const auto& connection : end_point.Connections()) {
    if (connection.get() == query.requester || !connection->Connected()) continue;
    // Any status but 0 is a claim, errors included; only kUnknownMessage counts as none, through
    // Answer.
    const auto claims = [&](const auto& module) {
      return module->api.id != 0 && Answer(module->handler->Scan(*connection)) != 0;
    };
    // A connection is listed once, however many modules claim it.
    if (std::ranges::none_of(modules, claims)) continue;
    // Entries are numbered from 1 without gaps; the connection's own number is the second part of
    // the value.
    const auto index = static_cast<uint32_t>(query.values.size() + 1);
    query.values.push_back(ACCValue::Number(index, connection->Number()));
  }
  return 0;
}

// Appends to the values that COMDispatch has emptied. An unknown row is no error and yields no
// values.
KXStatus QueryOwn(COMQuery& query) {
  EndPoint& end_point = *query.end_point;
  std::vector<ACCValue>& values = query.values;
  uint64_t received = 0;
  uint64_t sent = 0;
  COMLimits limits;
  switch (query.row) {
    case kConnectedClients:
      for (const auto& connection : end_point.Connections()) {
        // The connection's number goes along because a change names the connection by it, as its
        // item.
        values.push_back(ACCValue::Text(connection->PlainAddress(), connection->Number(),
                                        ACCValue::kFlag, kListed));
      }
      return 0;
    case kRegisteredApis:
      values.push_back(ACCValue::Text(kOwnName, kOwnApi));
      for (const auto& module : end_point.Modules()) {
        if (module->api.id != 0) {
          values.push_back(ACCValue::Text(module->api.name, module->api.id));
        }
      }
      return 0;
    case kBytesReceived:
    case kBytesSent:
      end_point.CountBytes(&received, &sent);
      values.push_back(
          ACCValue::Count(query.row == kBytesSent ? sent : received, 0, ACCValue::kFlag));
      return 0;
    case kBytesReceivedFromClient:
    case kBytesSentToClient:
      for (const auto& connection : end_point.Connections()) {
        values.push_back(ACCValue::Count(
            query.row == kBytesSentToClient ? connection->BytesSent() : connection->BytesReceived(),
            connection->Number(), ACCValue::kFlag));
      }
      return 0;
    case kMaxWorkerThreads:
    case kMaxClients:
      end_point.Limits(limits);
      values.push_back(
          ACCValue::Number(query.row == kMaxClients ? limits.connections : limits.worker_threads, 0,
                           0, kChangeable));
      return 0;
    case kApiResetFlags:
      return Scan(query);
    default:
      return 0;
  }
}

// A number that no connection has is no error. A null requester matches no connection, so the
// program itself can close each of them.
KXStatus Disconnect(const COMChange& change) {
  for (const auto& connection : change.end_point->Connections()) {
    if (connection->Number() != change.item) continue;
    if (connection.get() == change.requester) return KXReportError(transport::kOwnConnection);
    connection->Close();
  }
  return 0;
}

// Takes a number, or a pair whose second part is 0; other values change nothing and still give 0.
// Clamping comes before the narrowing to 16 bits: 70000 becomes 65535, where narrowing alone would
// leave 4464.
KXStatus ChangeLimit(const COMChange& change) {
  const ACCValue& value = change.value;
  if (!value.IsNumber() && !(value.IsPair() && value.second == 0)) return 0;
  // With 0 nobody could reach the server to change it back.
  const auto limit = static_cast<uint16_t>(std::clamp<uint32_t>(value.first, 1, 65535));
  // Only the chosen field is set. The other stays 0, which leaves that limit as it is.
  const bool clients = change.row == kMaxClients;
  COMLimits limits;
  (clients ? limits.connections : limits.worker_threads) = limit;
  change.end_point->Limits(limits);
  // Reports the clamped limit, not the number that was asked for.
  change.end_point->TellSetting(clients ? "CONNS" : "WorkerThreads", limit);
  return 0;
}

// Two rows list connections, and in both the item is a connection's number. Rows that only report
// accept a change and ignore it.
KXStatus ChangeOwn(const COMChange& change) {
  switch (change.row) {
    case kConnectedClients:
    case kApiResetFlags:
      return change.remove ? Disconnect(change) : 0;
    case kMaxWorkerThreads:
    case kMaxClients:
      return ChangeLimit(change);
    default:
      return 0;
  }
}

}  // namespace

KXStatus COMDispatch(COMReportFields& request) {
  return AtEndPoint(request.end_point, [&](EndPoint& end_point) {
    if (request.api == kOwnApi) {
      request.fields = OwnFields(end_point);
      return 0;
    }
    const auto module = FindApi(end_point, request.api);
    if (module == nullptr) return KXReportError(transport::kUnknownMessage);
    // Asked again, since texts follow the language.
    COMApiInfo api;
    const EndPoint::Turn turn(end_point);
    // Passed on without Answer, so here kUnknownMessage from the module reaches the caller. On an
    // error the request's fields stay as they were.
    KXStatus status = module->handler->DescribeApi(api);
    if (status == 0) request.fields = std::move(api.fields);
    return status;
  });
}

KXStatus COMDispatch(COMQuery& request) {
  return AtEndPoint(request.end_point, [&](EndPoint&) {
    // Emptied first, so that a request can be used again without keeping old values.
    request.values.clear();
    request.mark = 0;
    return request.api == kOwnApi ? QueryOwn(request) : Forward(request, &Handler::Query);
  });
}

KXStatus COMDispatch(COMChange& request) {
  return AtEndPoint(request.end_point, [&](EndPoint&) {
    return request.api == kOwnApi ? ChangeOwn(request) : Forward(request, &Handler::Change);
  });
}

KXStatus COMDispatch(const COMReset& request) {
  return AtEndPoint(request.end_point, [&](EndPoint& end_point) {
    if (!end_point.HasTurn()) return KXReportError(transport::kScanRunning);
    KXStatus first_error = 0;
    for (const auto& module : end_point.Modules()) {
      // With kAllApis even modules without an API of their own are told.
      if (request.api != COMReset::kAllApis && request.api != module->api.id) continue;
      for (const auto& connection : end_point.Connections()) {
        const KXStatus status = Answer(module->handler->Reset(*connection));
        // Only negative statuses are errors here. The first is kept while the loops go on to the
        // remaining connections and modules.
        if (first_error == 0 && status < 0) first_error = status;
      }
    }
    return first_error;
  });
}

// Unlike ChangeLimit, this does not clamp or call TellSetting itself.
KXStatus COMDispatch(COMLimits& request) {
  return AtEndPoint(request.end_point, [&](EndPoint& end_point) {
    end_point.Limits(request);
    return 0;
  });
}

KXStatus COMDispatch(const COMSetFilter& request) {
  return AtEndPoint(request.end_point, [&](EndPoint& end_point) {
    end_point.SetFilter(request.filter);
    return 0;
  });
}

KXStatus COMDispatch(const COMSetSettingsCallback& request) {
  return AtEndPoint(request.end_point, [&](EndPoint& end_point) {
    end_point.SetSettingsCallback(request.callback);
    return 0;
  });
}
