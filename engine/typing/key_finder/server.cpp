#include "engine/typing/key_finder/server.h"

#include "engine/framework/server/mapping_data.h"
#include "engine/transport/management.h"
#include "engine/typing/key_finder/keyfinder_wire.h"
#include "kernel/error.h"
#include "kernel/program/system_info.h"

namespace keyfinder {
namespace {

constexpr KXStatus kNoInstance = -8800;
constexpr uint32_t kApiNumber = 19;

// What the server keeps for a connection.
struct ServedKeys {
  OwnedInstance instance;
};

KXStatus Reply(COMConnection& client, uint32_t code, const ByteWriter& payload) {
  return COMDispatch(COMReply{.connection = &client, .code = code, .bytes = payload.View()});
}

// After a failure the connection has no keys, rather than those of the data map before.
KXStatus OpenForMessages(COMConnection& client, ByteReader in) {
  KFSCreate create{.connection = &client, .flags = in.U32()};
  RETURN_IF_ERROR(RequireWhole(in));
  const KXStatus status = KFSDispatch(create);
  client.SetUserData(std::make_shared<ServedKeys>(ServedKeys{std::move(create.instance)}));
  return status;
}

KXStatus KFSSendMatches(COMConnection& client, KFSInstance& instance) {
  KFSGetMatches get{.instance = &instance};
  RETURN_IF_ERROR(KFSDispatch(get));
  ByteWriter chunk;
  for (std::span<const KFSReturnItem> rest = get.items; !rest.empty();) {
    rest = rest.subspan(WriteMatchChunk(rest, client.maxPayload(), chunk));
    RETURN_IF_ERROR(Reply(client, kMatchChunk, chunk));
  }
  return 0;
}

KXStatus ServeSearch(COMConnection& client, ByteReader in) {
  const std::shared_ptr<ServedKeys> served = client.UserData<ServedKeys>();
  if (served == nullptr || served->instance == nullptr) {
    return KXReportError(kNoInstance, "KFSSearch get instance");
  }
  KFSSearch search{.instance = served->instance.get()};
  search.flags = in.U16();
  search.text = in.Text();
  RETURN_IF_ERROR(RequireWhole(in));

  // A sub-index that this search leaves out must not answer with its matches of the one before.
  KFSReset reset{search.instance};
  RETURN_IF_ERROR(KFSDispatch(reset));
  RETURN_IF_ERROR(KFSDispatch(search));
  return KFSSendMatches(client, *search.instance);
}

KXStatus KFSAvailability(COMConnection& client) {
  std::shared_ptr<UFMappingData> mapping;
  RETURN_IF_ERROR(USGAcquireMappingData(client, &mapping));
  ByteWriter count;
  count.U32(static_cast<uint32_t>(USGGetMappingData(*mapping).base->key_finders.size()));
  return Reply(client, kAvailabilityReply, count);
}

class KFSHandler final : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    if (request.parameter > kMessageVersion) {
      return KXReportError(transport::kVersionNotSupported, "KFS Server");
    }
    switch (request.code) {
      case KFSInitRequest:
        return OpenForMessages(client, ByteReader(request.bytes));
      case KFSSearchRequest:
        return ServeSearch(client, ByteReader(request.bytes));
      case KFSInfoRequest:
        return KFSAvailability(client);
      default:
        return KXReportError(transport::kUnknownMessage);
    }
  }

  KXStatus DescribeApi(COMApiInfo& info) override {
    info = {.id = kApiNumber, .name = "KeyFinder Server API"};
    return 0;
  }
};

}  // namespace
}  // namespace keyfinder

KXStatus KFSDispatch(KFSCreate& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    KXRegisterLibrary("KXKFSLD", "1.00", ":1 :1.52-");

    KXAllocating what("Failed to allocate key finder server instance");
    std::shared_ptr<UFMappingData> mapping;
    RETURN_IF_ERROR(USGAcquireMappingData(*request.connection, &mapping));
    LL2Search* data = nullptr;
    RETURN_IF_ERROR(USGOpenMappingData(*mapping, &data));
    std::vector<keyfinder::KeySet> sets;
    for (const HKHDataSet* set : USGGetMappingData(*mapping).base->key_finders) {
      sets.push_back(
          {set->directory, set->file, (set->contents & HKHDataSet::kSuppressionData) != 0});
    }

    KFSOpenIndexes open{std::shared_ptr<LL2Search>(mapping, data), sets, request.flags,
                        request.tag_values, request.cache_requests};
    RETURN_IF_ERROR(KFSDispatch(open));
    request.instance = std::move(open.instance);
    request.cache_results = std::move(open.cache_results);
    return 0;
  });
}

KXStatus KFSRegister(transport::EndPoint& end_point) {
  return kernel::AtDoor([&] {
    return COMDispatch(COMRegister{&end_point, keyfinder::kFirstCode, keyfinder::kLastCode,
                                   std::make_shared<keyfinder::KFSHandler>()});
  });
}
