/*
 * Turns the requests and replies of a search into bytes and back. The bytes carry no field names,
 * so each reader must take the fields in the very order and widths in which its writer puts them;
 * a change to one side needs the same change to the other. Readers fill a local object, let the
 * ByteReader remember a failure, and end in Deliver, which alone touches the caller's result. A
 * reply holds either one address or a list of entries, and its total tells which.
 */
#include "engine/framework/base/search_wire.h"

#include <algorithm>

#include "engine/datafiles/records/transfer.h"
#include "engine/transport/transport.h"
#include "kernel/byte_lists.h"
#include "kernel/error.h"

namespace framework::wire {
namespace {

using kernel::ReadElements, kernel::ReadList, kernel::WriteElements, kernel::WriteList;

constexpr size_t kLongestMappingName = 255;
constexpr size_t kLongestPoBoxType = 31;
constexpr size_t kMostLevelPositions = 16;
constexpr size_t kMostPositions = 10'000;  // of a request: more than any list has entries
constexpr size_t kMostSkippedPositions = 21;
// Flags and score take 4 and 2 of these bytes, which leaves 11 for the record.
constexpr size_t kSmallestEntry = 17;  // flags, score and an absent record

void WritePositions(std::span<const uint32_t> positions, ByteWriter& out) {
  out.U32(static_cast<uint32_t>(positions.size()));
  for (uint32_t position : positions) out.U32(position);
}

std::vector<uint32_t> ReadPositions(ByteReader& in) {
  const uint32_t count = in.U32();
  if (count > kMostPositions) in.Fail();
  // The count comes from the message, so it sizes the vector only if Fits agrees to four bytes for
  // each position. Otherwise the vector is empty and the loop reads nothing.
  std::vector<uint32_t> positions(in.Fits(count, sizeof(uint32_t)) ? count : 0);
  for (uint32_t& position : positions) position = in.U32();
  return positions;
}

// Hands over what was read, unless the bytes were no such message.
template <typename Content>
KXStatus Deliver(const ByteReader& in, Content& read, Content* result) {
  if (!in.Ok()) return KXReportError(transport::kMalformedMessage);
  *result = std::move(read);
  return 0;
}

void CheckRecord(KXStatus unpacked, ByteReader& in) {
  // Lack of memory says nothing about the bytes, so it leaves as an exception. Other failures mark
  // the message as malformed, which Deliver reports.
  if (unpacked == kOutOfMemory) throw std::bad_alloc();
  if (unpacked != 0) in.Fail();
}

void ReadAddress(ByteReader& in, LL2Data& address) {
  // The positions are passed over, not kept; the first 0 ends them. WriteAddress puts at most 17
  // numbers here with the closing 0, so the bound of 21 leaves room and still stops a list without
  // an end.
  for (size_t i = 0; i < kMostSkippedPositions; ++i) {
    if (in.U32() == 0) break;
  }
  CheckRecord(LLDUnpackData(in, address), in);
}

void ReadEntries(ByteReader& in, uint32_t count, std::vector<ReplyEntry>& entries) {
  if (!in.Fits(count, kSmallestEntry)) return;
  // Later entries refer to the levels of earlier ones, which must not move meanwhile.
  entries.reserve(count);
  std::vector<UFLevelEntry> levels;
  // A failure ends the loop and may leave the last entry half filled; Deliver then drops the whole
  // reply.
  while (entries.size() < count && in.Ok()) {
    ReplyEntry& entry = entries.emplace_back();
    entry.flags = in.U32();
    entry.score = in.U16();
    CheckRecord(LLDUnpackDataOnto(in, entry.data, levels), in);
    // Must come after the unpacking: an entry refers to levels of entries before it, and its own
    // join the list for those that follow.
    UFCollectLevelsByPosition(levels, entry.data, /*include_all=*/false);
  }
}

}  // namespace

void Write(const SelectMapping& request, ByteWriter& out) {
  out.Text(request.name);
  out.U32(request.show_all_threshold);
  out.U16(request.premise_under_unexpandable_range);
}

KXStatus Read(std::span<const uint8_t> bytes, SelectMapping* request) {
  ByteReader in(bytes);
  SelectMapping read;
  read.name = in.Text(kLongestMappingName);
  read.show_all_threshold = in.U32();
  read.premise_under_unexpandable_range = in.U16() != 0;
  return Deliver(in, read, request);
}

void Write(const Search& request, ByteWriter& out) {
  out.Text(request.text);
  // Empty lists are written too, as a count of 0, so the fields behind them keep their order.
  WritePositions(request.positions, out);
  WriteElements(out, request.elements);
  WriteElements(out, request.secondary_elements);
  WriteList(out, request.sort_order, [&](uint16_t object) { out.U16(object); });
  WriteElements(out, request.item_order);
  out.U32(request.threshold);
  out.U16(request.matching_option);
  WriteList(out, request.po_box_types, [&](const std::string& type) { out.Text(type); });
}

KXStatus Read(std::span<const uint8_t> bytes, Search* request) {
  KXAllocating what("Allocating search struct");
  ByteReader in(bytes);
  Search read;
  read.text = in.Text();
  read.positions = ReadPositions(in);
  ReadElements(in, read.elements);
  ReadElements(in, read.secondary_elements);
  ReadList(in, in.U16(), sizeof(uint16_t), read.sort_order, [&] { return in.U16(); });
  ReadElements(in, read.item_order);
  read.threshold = in.U32();
  read.matching_option = in.U16();
  // The 1 is the smallest size of a text, its closing NUL; for the sort order above it is the two
  // bytes of an object.
  ReadList(in, in.U16(), 1, read.po_box_types, [&] { return in.Text(kLongestPoBoxType); });
  return Deliver(in, read, request);
}

void Write(const GetData& request, ByteWriter& out) {
  out.U32(static_cast<uint32_t>(request.mode));
  out.U32(request.threshold);
  out.U16(request.hierarchical);
  out.U16(request.matching_option);
  out.U16(request.step_option);
  WriteElements(out, request.elements);
  WritePositions(request.positions, out);
  // Nothing in the bytes tells whether parents follow. The message must therefore be sent under
  // the number that Code() gives, as the reader goes by that alone.
  if (request.parents) WritePositions(*request.parents, out);
}

KXStatus Read(std::span<const uint8_t> bytes, uint32_t code, GetData* request) {
  KXAllocating what("Allocating parent offsets");
  ByteReader in(bytes);
  GetData read;
  read.mode = static_cast<DataMode>(in.U32());
  // The enum has a fixed underlying type and can hold any u32, so the mode may be compared after
  // the cast.
  if (read.mode > DataMode::kExpand) in.Fail();
  read.threshold = in.U32();
  read.hierarchical = in.U16() != 0;
  read.matching_option = in.U16();
  read.step_option = in.U16() != 0;
  ReadElements(in, read.elements);
  read.positions = ReadPositions(in);
  if (code == kGetDataWithParents) read.parents = ReadPositions(in);
  return Deliver(in, read, request);
}

void Write(const ReplyHead& head, bool short_head, ByteWriter& out) {
  out.U32(head.total);
  out.U32(head.returned);
  out.U32(head.with_entries);
  // The head takes 13 bytes in the short form and 14 in the other. The counts fill the first 12 in
  // both, so PatchCounts need not know the form.
  if (short_head) {
    out.U8(0);
  } else {
    out.U16(head.reset_mark);
  }
}

void PatchCounts(const ReplyHead& head, ByteWriter& out) {
  out.PatchU32(0, head.total);
  out.PatchU32(4, head.returned);
  out.PatchU32(8, head.with_entries);
}

void WriteAddress(const LL2Data& address, ByteWriter& out) {
  std::vector<uint32_t> positions;
  for (const LL2Object& object : address.objects) {
    for (const LL2Level& level : object.levels) {
      // A position of 0 would end the list.
      if (level.dwPos != 0 && positions.size() < kMostLevelPositions) {
        positions.push_back(level.dwPos);
      }
    }
  }
  std::sort(positions.begin(), positions.end());
  for (uint32_t position : positions) out.U32(position);
  out.U32(0);
  datafiles::PackData(out, &address);
}

KXStatus Read(std::span<const uint8_t> bytes, Reply* reply) {
  return kernel::AtDoor([&] {
    KXAllocating what("Couldn't allocate return buffer");
    ByteReader in(bytes);
    Reply read;
    // The order of these calls is the order of the bytes. Braces guarantee evaluation from left to
    // right, which the arguments of a function call would not.
    read.head = {in.U32(), in.U32(), in.U32() != 0, in.U16()};
    // Tested first, since this total is a mark and not a number of matches.
    if (read.head.total == kOneAddress) {
      ReadAddress(in, read.address.emplace());
    } else if (read.head.with_entries) {
      ReadEntries(in, read.head.returned, read.entries);
    }
    return Deliver(in, read, reply);
  });
}

}  // namespace framework::wire
