#include "engine/typing/key_finder/client.h"

#include "engine/typing/key_finder/keyfinder_wire.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"

namespace keyfinder {
namespace {

// Sends a request and gives read(bytes) each reply of one code, until it fails.
template <typename Read>
KXStatus Ask(COMConnection* server, uint32_t code, const ByteWriter& request, uint32_t reply_code,
             Read read) {
  KXStatus reading = 0;
  auto KFCReplyHandler = [&](COMConnection&, const COMMessage& reply) {
    if (reading != 0 || reply.code != reply_code) return 0;
    reading = kernel::AtDoor([&] { return read(reply.bytes); });
    return 0;
  };
  RETURN_IF_ERROR(COMDispatch(
      COMTransact{server, code, kMessageVersion, request.View(), std::ref(KFCReplyHandler)}));
  return reading;
}

}  // namespace
}  // namespace keyfinder

KXStatus KFCDispatch(KFCCreate& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    KXRegisterLibrary("KXKFCLD", "1.00", ":1 :1.52-");

    KXAllocating what("KFC: Allocate KeyFinder client instance");
    auto instance = std::make_unique<KFCInstance>(KFCInstance{request.connection, request.flags});
    if (KXIni settings = request.configuration; settings.text != nullptr) {
      KXIniSetKeyPrefix(settings, "");
      if (KXIniGetBool(settings, KXRunTimeSection(), "ExpandKeyfinderResults", false)) {
        instance->flags |= keyfinder::kExpandResults;
      }
    }
    ByteWriter flags;
    flags.U32(instance->flags);
    RETURN_IF_ERROR(COMDispatch(COMTransact{request.connection, keyfinder::KFSInitRequest,
                                            keyfinder::kMessageVersion, flags.View()}));
    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus KFCDispatch(KFCSearch& request) {
  return kernel::AtDoor([&] {
    ByteWriter out;
    out.U16(request.flags);
    out.Text(request.text);
    return keyfinder::Ask(request.instance->connection, keyfinder::KFSSearchRequest, out,
                          keyfinder::kMatchChunk, [&](std::span<const uint8_t> chunk) {
                            return keyfinder::KFCReadMatches(chunk, request.instance->matches);
                          });
  });
}

KXStatus KFCDispatch(KFCFreeMatches& request) {
  request.instance->matches.clear();
  return 0;
}

KXStatus KFCDispatch(KFCGetMatches& request) {
  return kernel::AtDoor([&] {
    KXAllocating what("KFC: Unable to allocate results");
    request.matches.clear();
    for (const LL2Data& match : request.instance->matches) request.matches.push_back(&match);
    return 0;
  });
}

KXStatus KFCDispatch(KFCAvailability& request) {
  request.count = 0;
  if (request.connection == nullptr) return 0;
  return kernel::AtDoor([&]() -> KXStatus {
    ByteWriter zeros;
    zeros.U32(0);
    uint32_t count = 0;
    auto KFCReadAvailability = [&](std::span<const uint8_t> reply) {
      ByteReader in(reply);
      count = in.U32();
      return keyfinder::RequireWhole(in);
    };
    RETURN_IF_ERROR(keyfinder::Ask(request.connection, keyfinder::KFSInfoRequest, zeros,
                                   keyfinder::kAvailabilityReply, KFCReadAvailability));
    request.count = count;
    return 0;
  });
}
