/*
 * Turns typedown's requests, lists and states into bytes and back. The bytes carry no field names,
 * so each reader must take the fields in the order and widths of its writer. Versions are bridged
 * by leaving fields out: the readers go by the version in the message's parameter, WritePlaceList
 * by the one it is given. Reads are not checked one by one; Finish asks at the end whether the
 * bytes sufficed. A state travels to the client as plain bytes, gets the client's flags and text
 * from WithClientText and returns in a restore request.
 */
#include "engine/typing/typedown/typedown_wire.h"

#include "engine/datafiles/records/transfer.h"
#include "kernel/byte_lists.h"
#include "kernel/error.h"

namespace typedown {
namespace {

using kernel::ReadList, kernel::WriteList;

// The first versions that have these fields.
constexpr uint32_t kWithHiddenLevels = 1, kWithThreshold = 3, kWithStates = 4;

constexpr size_t kLongestDataSet = 3;
constexpr size_t kLongestObjectText = 127;
// The least that an entry of either list takes. In a place list: object count 4, flags 4, the NUL
// of an empty text 1, record mark 2. In a step list: flags 4, text 1, object count 4, weight 2.
constexpr size_t kShortestEntry = 11;

KXStatus Finish(const ByteReader& in) {
  return in.Ok() ? 0 : KXReportError(transport::kMalformedMessage, "Typedown");
}

// The records of one list, whose levels travel only once.
class RecordReader {
 public:
  // Each record may refer to levels of those before it, so the previous record's levels are
  // collected just before the next is unpacked. last_ points into an entry of the reply: the
  // entries must have their final size before the first call, and records must be read in the
  // order they were written.
  KXStatus Read(ByteReader& in, std::optional<LL2Data>& data) {
    RETURN_IF_ERROR(Finish(in));
    if (last_ != nullptr) UFCollectLevelsByPosition(levels_, *last_, false);
    last_ = &data.emplace();
    return LLDUnpackDataOnto(in, *data, levels_);
  }

 private:
  const LL2Data* last_ = nullptr;  // whose levels only a further record needs
  std::vector<UFLevelEntry> levels_;
};

KXStatus ReadPlaceList(ByteReader& in, uint32_t version, TIGReply& reply) {
  reply.total = in.U32();
  reply.flags = in.U32();
  const uint32_t count = in.U32();
  // The count is compared with the bytes that remain before anything is allocated: 1000 entries
  // need at least 11000 bytes.
  if (in.Fits(count, kShortestEntry)) reply.entries.resize(count);
  RecordReader records;
  for (PickEntry& entry : reply.entries) {
    // 9 is the smallest object: two numbers of 4 bytes and the NUL of an empty text.
    ReadList(in, in.U32(), 9, entry.objects, [&] {
      // Braces make the reads run from left to right; the arguments of a plain function call would
      // have no such order.
      return EntryObject{in.U32(), in.U32(), std::string(in.Text().substr(0, kLongestObjectText))};
    });
    entry.flags = in.U32();
    entry.text = in.Text().substr(0, kLongestKey);
    if (in.U16() != 0) RETURN_IF_ERROR(records.Read(in, entry.data));
  }

  KXAllocating what("Can't allocate moniker buffer");
  // The version is tested first because an older sender has no such byte, and reading it would run
  // past the end.
  reply.has_states = version >= kWithStates && in.U8() != 0;
  for (size_t i = 0; reply.has_states && i < reply.entries.size(); ++i) {
    const std::span<const uint8_t> state = in.Bytes(in.U32());
    reply.entries[i].state.assign(state.begin(), state.end());
  }
  return Finish(in);
}

KXStatus ReadStepList(ByteReader& in, TIGReply& reply) {
  const uint32_t count = in.U32();
  reply.total = in.U32();
  reply.flags = in.U32();
  reply.option_flags = in.U32();
  reply.skipped = in.U16();
  reply.needs_more_text = in.U16() != 0;
  // An empty list stops here, just as WriteStepList does, without even a count of matched
  // elements.
  if (count == 0) return Finish(in);

  kernel::ReadElements(in, reply.matched_elements);
  if (in.Fits(count, kShortestEntry)) reply.entries.resize(count);
  RecordReader records;
  for (PickEntry& entry : reply.entries) {
    entry.flags = in.U32();
    entry.text = in.Text().substr(0, kLongestKey);
    // Objects of a step carry only their position, 4 bytes; item word and text keep their
    // defaults.
    ReadList(in, in.U32(), 4, entry.objects, [&] { return EntryObject{in.U32()}; });
    entry.weight = in.U16();
    if ((entry.flags & kWithoutKey) == 0) RETURN_IF_ERROR(records.Read(in, entry.data));
  }
  return Finish(in);
}

}  // namespace

// Writes the hidden levels whatever the version, so the message must be sent with at least version
// 1. Otherwise the reader would take their count for expand_ranges.
void WriteInitRequest(const TIGInitRequest& request, ByteWriter& out) {
  out.Text(request.data_set);
  out.U16(request.language);
  WriteList(out, request.no_show_levels, [&](uint16_t level) { out.U16(level); });
  out.U16(request.expand_ranges);
  out.U16(request.child_scan_mode);
  WriteList(out, request.po_box_types, [&](const std::string& type) { out.Text(type); });
}

KXStatus ReadInitRequest(const COMMessage& message, TIGInitRequest* request) {
  constexpr size_t kLongest = 4096;  // the connection keeps it
  // Tested before any parsing: 4096 bytes pass, 4097 do not.
  if (message.bytes.size() > kLongest) return KXReportError(transport::kMalformedMessage);
  ByteReader in(message.bytes);
  request->data_set = in.Text().substr(0, kLongestDataSet);
  request->language = in.U16();
  if (message.parameter >= kWithHiddenLevels) {
    ReadList(in, in.U16(), 2, request->no_show_levels, [&] { return in.U16(); });
  }
  request->expand_ranges = in.U16() != 0;
  request->child_scan_mode = in.U16() != 0;
  ReadList(in, in.U16(), 1, request->po_box_types, [&] { return std::string(in.Text()); });
  return Finish(in);
}

void WriteSearchRequest(uint32_t code, const TIGSearchRequest& request, ByteWriter& out) {
  out.U16(request.limit);
  out.U32(request.mode);
  out.U32(request.option_flags);
  out.U16(request.restart);
  out.U8(request.wants_states);
  if (code == kSearchWithin) {
    out.I32(request.index);
    WriteList(out, request.parents, [&](const EntryObject& parent) {
      out.U32(parent.position);
      out.U32(parent.item_word);
    });
  }
  out.U32(request.show_all_threshold);
  if (code == kSearchWithin) out.U16(request.box_retry);
  out.Text(request.constraint);
  out.Text(request.text);
}

// Fields that the sender's version lacks are left as they were, so the request should be newly
// made. From version 2, show_all_threshold stays at its default of 750; from version 3 it is read,
// but wants_states and box_retry stay false.
KXStatus ReadSearchRequest(const COMMessage& message, TIGSearchRequest* request) {
  ByteReader in(message.bytes);
  const bool is_step = message.code == kSearchWithin;
  request->limit = in.U16();
  request->mode = in.U32();
  request->option_flags = in.U32();
  request->restart = in.U16() != 0;
  if (message.parameter >= kWithStates) request->wants_states = in.U8() != 0;
  if (is_step) {
    request->index = in.I32();
    ReadList(in, in.U16(), 8, request->parents, [&] { return EntryObject{in.U32(), in.U32()}; });
  }
  if (message.parameter >= kWithThreshold) request->show_all_threshold = in.U32();
  if (is_step && message.parameter >= kWithStates) request->box_retry = in.U16() != 0;
  request->constraint = in.Text();
  request->text = in.Text();
  return Finish(in);
}

// The zero byte and the empty text keep the client's places free. The flags come before the items
// because kIsPlusFour decides whether objects or links follow.
std::vector<uint8_t> PackState(const PlaceState& state) {
  ByteWriter out;
  out.U8(0);
  out.Text("");
  out.U32(state.flags);
  if ((state.flags & kIsPlusFour) != 0) {
    WriteList(out, state.objects, [&](const EntryObject& object) {
      out.U32(object.position);
      out.Text(object.text);
    });
  } else {
    WriteList(out, state.links, [&](const TIXLinkInfo& link) {
      out.U16(link.index);
      out.U32(link.link);
      out.U32(link.link_number);
    });
  }
  out.Text(state.typed);
  return out.Take();
}

std::vector<uint8_t> WithClientText(std::span<const uint8_t> state, uint8_t flags,
                                    std::string_view text) {
  ByteReader in(state);
  ByteWriter out;
  // Bits are only added: 0x1 in the state and 0x4 from the caller give 0x5.
  out.U8(in.U8() | flags);
  in.Text();
  out.Text(text);
  // What follows the client's text is copied unread, so the client need not know its layout.
  out.Bytes(in.Bytes(in.Remaining()));
  return out.Take();
}

void WriteRestoreRequest(std::span<const uint8_t> state, ByteWriter& out) {
  WriteList(out, state, [&](uint8_t byte) { out.U8(byte); });
}

KXStatus ReadRestoreRequest(const COMMessage& message, PlaceState* state) {
  ByteReader whole(message.bytes);
  // A second reader covers the state alone, so a wrong count inside it cannot reach into bytes
  // behind it.
  ByteReader in(whole.Bytes(whole.U16()));
  // The client's flags and text are read only to step over them.
  in.U8();
  in.Text();
  state->flags = in.U32();
  if ((state->flags & kIsPlusFour) != 0) {
    ReadList(in, in.U16(), 5, state->objects, [&] {
      return EntryObject{in.U32(), 0, std::string(in.Text())};
    });
  } else {
    ReadList(in, in.U16(), 10, state->links, [&] {
      // 10 bytes make a link: 2 for the index and 4 for each number. The member between them does
      // not travel and is left empty.
      return TIXLinkInfo{in.U16(), {}, in.U32(), in.U32()};
    });
  }
  state->typed = in.Text();
  return Finish(in);
}

void WritePlaceList(const TIGReply& reply, uint32_t version, ByteWriter& out) {
  out.U32(reply.total);
  out.U32(reply.flags);
  out.U32(static_cast<uint32_t>(reply.entries.size()));
  // Must meet the records in the order in which the reader unpacks them, since later ones may lean
  // on earlier levels.
  datafiles::LevelReuse reuse;
  for (const PickEntry& entry : reply.entries) {
    out.U32(static_cast<uint32_t>(entry.objects.size()));
    for (const EntryObject& object : entry.objects) {
      out.U32(object.position);
      out.U32(object.item_word);
      out.Text(object.text);
    }
    out.U32(entry.flags);
    out.Text(entry.text);
    out.U16(entry.data.has_value());
    if (entry.data) reuse.PackData(out, &*entry.data);
  }
  // A reader of an older version expects the message to end here.
  if (version < kWithStates) return;

  out.U8(reply.has_states);
  for (size_t i = 0; reply.has_states && i < reply.entries.size(); ++i) {
    out.U32(static_cast<uint32_t>(reply.entries[i].state.size()));
    out.Bytes(reply.entries[i].state);
  }
}

void WriteStepList(const TIGReply& reply, ByteWriter& out) {
  out.U32(static_cast<uint32_t>(reply.entries.size()));
  out.U32(reply.total);
  out.U32(reply.flags);
  out.U32(reply.option_flags);
  out.U16(reply.skipped);
  out.U16(reply.needs_more_text);
  if (reply.entries.empty()) return;

  kernel::WriteElements(out, reply.matched_elements);
  datafiles::LevelReuse reuse;
  for (const PickEntry& entry : reply.entries) {
    out.U32(entry.flags);
    out.Text(entry.text);
    out.U32(static_cast<uint32_t>(entry.objects.size()));
    for (const EntryObject& object : entry.objects) out.U32(object.position);
    out.U16(entry.weight);
    // An entry without data still sends a null record unless it is flagged kWithoutKey, because
    // the reader looks only at that flag.
    if ((entry.flags & kWithoutKey) == 0) reuse.PackData(out, entry.data ? &*entry.data : nullptr);
  }
}

KXStatus ReadList(const COMMessage& message, TIGReply* reply) {
  KXAllocating what("Couldn't allocate match structure");
  *reply = {};
  ByteReader in(message.bytes);
  // Every code but kPlaceList is read as a step list, so the caller must have checked the code.
  return message.code == kPlaceList ? ReadPlaceList(in, message.parameter, *reply)
                                    : ReadStepList(in, *reply);
}

}  // namespace typedown
