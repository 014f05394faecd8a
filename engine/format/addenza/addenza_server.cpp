#include "engine/format/addenza/addenza_server.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "engine/format/addenza/addenza_wire.h"
#include "engine/format/addenza/served_sets.h"
#include "engine/format/addenza/set_files/set_lookup.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "kernel/error.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

using namespace addenza;

namespace {

constexpr uint32_t kFirstCode = 1601;
constexpr uint32_t kLastCode = 1700;
constexpr KXStatus kInvalidHandle = -2905;
constexpr KXStatus kServerError = -2906;

struct OpenedSet {
  WD2Set* set;
  const AddenzaSetDef* definition;
};

struct DS2Handle {
  std::shared_ptr<const HKDataMap_t> map;  // keeps its environment
  std::string language;
  OwnedInstance files;
  std::vector<OpenedSet> opened;
};

// What is kept for each client. A handle's number is its place here; free places are used again.
struct DS2Instance {
  std::vector<std::unique_ptr<DS2Handle>> handles;
};

KXStatus Malformed() { return KXReportError(transport::kMalformedMessage, "Addenza request"); }

KXStatus Reply(COMConnection& client, const COMMessage& request, const ByteWriter& reply) {
  return COMDispatch(COMReply{.connection = &client,
                              .code = request.code + DC2Transaction::kReply,
                              .parameter = request.parameter,
                              .bytes = reply.View()});
}

// By a message that names a data map.
KXStatus DS2CreateHandle(COMConnection& client, const COMMessage& message,
                         std::unique_ptr<DS2Handle>* created) {
  ByteReader in(message.bytes);
  MapRequest request;
  if (!ReadMapRequest(in, &request)) return Malformed();
  const auto environment = HKGConnectionEnvironment(client);
  if (environment == nullptr || environment->maps.empty()) {
    return KXReportError(kServerError, "DS2: No data mappings defined");
  }
  const HKDataMap_t* map = HKHFindDataMap(request.map, environment->maps);
  if (map == nullptr) {
    return KXReportError(kServerError, "Unable to locate mapping '" + request.map + "'");
  }
  auto handle = std::make_unique<DS2Handle>();
  handle->map = {environment, map};
  handle->language = request.language;
  WD2CreateInstance create{.map = handle->map,
                           .configuration = environment->configuration,
                           .language = request.language};
  RETURN_IF_ERROR(WD2Dispatch(create));
  handle->files = std::move(create.instance);
  *created = std::move(handle);
  return 0;
}

KXStatus ReplyWithSets(COMConnection& client, const COMMessage& request, const DS2Handle& handle) {
  std::vector<AddenzaSetDef> sets;
  RETURN_IF_ERROR(DS2BuildSetList(*handle.map, handle.language, *handle.files, &sets));
  ByteWriter reply;
  WriteSetList(sets, reply);
  return Reply(client, request, reply);
}

// A client has a handle for each data map that it works with. Each takes memory, and one that was
// made before a refresh keeps the installation of that time.
KXStatus CheckRoom(const DS2Instance& instance, const DS2Handle& added) {
  constexpr size_t kMostHandles = 100, kMostOfOldInstallations = 4;
  size_t all = 0, old = 0;
  for (const auto& handle : instance.handles) {
    if (handle == nullptr) continue;
    ++all;
    old += handle->map.owner_before(added.map) || added.map.owner_before(handle->map) ? 1 : 0;
  }
  const bool has_room = all < kMostHandles && old <= kMostOfOldInstallations;
  return has_room ? 0 : KXReportError(kServerError, "DS2: Too many handles for one client");
}

KXStatus DS2Create(COMConnection& client, const COMMessage& request, DS2Instance& instance) {
  std::unique_ptr<DS2Handle> handle;
  RETURN_IF_ERROR(DS2CreateHandle(client, request, &handle));
  RETURN_IF_ERROR(CheckRoom(instance, *handle));
  auto place = std::find(instance.handles.begin(), instance.handles.end(), nullptr);
  if (place == instance.handles.end()) place = instance.handles.emplace(place);
  *place = std::move(handle);
  ByteWriter reply;
  reply.U32(static_cast<uint32_t>(place - instance.handles.begin()));
  return Reply(client, request, reply);
}

KXStatus DS2InternalList(COMConnection& client, const COMMessage& request) {
  std::unique_ptr<DS2Handle> handle;
  RETURN_IF_ERROR(DS2CreateHandle(client, request, &handle));
  return ReplyWithSets(client, request, *handle);
}

KXStatus DS2Open(DS2Handle& handle, ByteReader& in) {
  constexpr size_t kLongestCode = 31;
  const std::string code(in.Text().substr(0, kLongestCode));
  if (!in.Ok()) return Malformed();
  const HKHDataSet* data_set = HKHFindDataSet(code, HKHDataSet::kAddenza, *handle.map);
  if (data_set == nullptr) {
    return KXReportError(kServerError, "DS2: Attempting to open invalid set '" + code + "'");
  }
  if ((data_set->contents & HKHDataSet::kPseudo) != 0) return 0;  // it has no file
  WD2OpenSet open{.instance = handle.files.get(), .data_set = data_set};
  RETURN_IF_ERROR(WD2Dispatch(open));
  handle.opened.push_back({open.set, open.definition});
  return 0;
}

// Codes are compared without case, as when a set is opened: a file left open could not be opened
// again.
KXStatus DS2Close(DS2Handle& handle, ByteReader& in) {
  constexpr size_t kLongestCode = 9;
  const std::string_view code = in.Text().substr(0, kLongestCode);
  if (!in.Ok()) return Malformed();
  auto opened = std::ranges::find_if(handle.opened, [&](const OpenedSet& entry) {
    return kernel::EqualNoCase(entry.definition->code, code);
  });
  if (opened == handle.opened.end()) return 0;
  const KXStatus status = WD2Dispatch(WD2CloseSet{.set = opened->set});
  handle.opened.erase(opened);
  return status;
}

DS2Handle* FindHandle(const DS2Instance& instance, uint32_t number) {
  const bool is_there = number < instance.handles.size() && instance.handles[number] != nullptr;
  return is_there ? instance.handles[number].get() : nullptr;
}

KXStatus DS2Lookup(COMConnection& client, const COMMessage& request, const DS2Instance& instance) {
  KXAllocating what("Unable to allocate memory for addenza lookup");
  ByteReader in(request.bytes);
  LookupMessage message;
  if (!ReadLookup(in, request.parameter, &message)) return Malformed();
  DS2Handle* handle = FindHandle(instance, message.handle);
  if (handle == nullptr) return KXReportError(kInvalidHandle);
  ByteWriter reply;
  const auto look_up = [&](auto lookup) {
    const KXStatus status = WD2Dispatch(lookup);
    if (status == 0) WriteResults(lookup.results, reply);
    return status;
  };
  WD2Instance* files = handle->files.get();
  const KXStatus status =
      message.suppression
          ? look_up(WD2SuppressionLookup{.instance = files, .address = &message.address})
          : look_up(WD2Lookup{.instance = files, .address = &message.address});
  return status == 0 ? Reply(client, request, reply) : status;
}

// Requests that begin with a handle.
KXStatus ServeHandle(COMConnection& client, const COMMessage& request, DS2Instance& instance) {
  ByteReader in(request.bytes);
  const uint32_t number = in.U32();
  if (!in.Ok()) return Malformed();
  DS2Handle* handle = FindHandle(instance, number);
  if (handle == nullptr) return KXReportError(kInvalidHandle);
  switch (request.code) {
    case DC2Transaction::kDestroy:
      instance.handles[number].reset();
      return 0;
    case DC2Transaction::kList:
      return ReplyWithSets(client, request, *handle);
    case DC2Transaction::kOpen:
      return DS2Open(*handle, in);
    default:
      return DS2Close(*handle, in);
  }
}

KXStatus DS2HandleMessage(COMConnection& client, const COMMessage& request) {
  if (request.code < DC2Transaction::kInitialise || request.code > DC2Transaction::kInternalList) {
    return KXReportError(transport::kUnknownMessage);
  }
  auto instance = client.UserData<DS2Instance>();
  const bool begins =
      request.code == DC2Transaction::kInitialise || request.code == DC2Transaction::kInternalList;
  if (instance == nullptr && !begins) {
    return KXReportError(kOutOfMemory, "DS2: Unable to obtain instance");
  }
  if (instance == nullptr) {
    instance = std::make_shared<DS2Instance>();
    client.SetUserData(instance);
  }
  switch (request.code) {
    case DC2Transaction::kInitialise:
      return 0;
    case DC2Transaction::kCreate:
      return DS2Create(client, request, *instance);
    case DC2Transaction::kLookup:
      return DS2Lookup(client, request, *instance);
    case DC2Transaction::kInternalList:
      return DS2InternalList(client, request);
    default:
      return ServeHandle(client, request, *instance);
  }
}

class AddenzaServer final : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    return kernel::AtDoor([&] { return DS2HandleMessage(client, request); });
  }
};

}  // namespace

KXStatus DS2RegisterServer(transport::EndPoint& end_point) {
  return kernel::AtDoor([&] {
    KXRegisterLibrary("KXDS2LD", "2.00", ":25 :1.95-");
    KXGenRegister();
    return COMDispatch(COMRegister{.end_point = &end_point,
                                   .first_code = kFirstCode,
                                   .last_code = kLastCode,
                                   .handler = std::make_shared<AddenzaServer>()});
  });
}
