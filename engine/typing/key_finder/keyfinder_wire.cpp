#include "engine/typing/key_finder/keyfinder_wire.h"

#include "engine/datafiles/records/transfer.h"
#include "kernel/error.h"

namespace keyfinder {
namespace {

constexpr size_t kMostInChunk = 256;
constexpr size_t kShortestRecord = 11;

}  // namespace

KXStatus RequireWhole(const ByteReader& message) {
  return message.Ok() ? 0 : KXReportError(transport::kMalformedMessage, "KeyFinder");
}

size_t WriteMatchChunk(std::span<const KFSReturnItem> items, size_t room, ByteWriter& out) {
  KXAllocating what("KFS: unable to create result buffer");
  out.Clear();
  out.U32(0);
  ByteWriter record;
  uint32_t count = 0;
  for (const KFSReturnItem& item : items) {
    if (count == kMostInChunk || item.sub_index != items.front().sub_index) break;
    record.Clear();
    datafiles::PackData(record, item.data);
    if (count > 0 && out.Size() + record.Size() > room) break;
    out.Bytes(record.View());
    ++count;
  }
  out.PatchU32(0, count);
  return count;
}

KXStatus KFCReadMatches(std::span<const uint8_t> chunk, std::vector<LL2Data>& matches) {
  KXAllocating what("KFC: Unable to store matches");
  ByteReader in(chunk);
  uint32_t count = in.U32();
  in.Fits(count, kShortestRecord);
  RETURN_IF_ERROR(RequireWhole(in));
  for (; count > 0; --count) {
    LL2Data match;
    RETURN_IF_ERROR(LLDUnpackData(in, match));
    matches.push_back(std::move(match));
  }
  return 0;
}

}  // namespace keyfinder
