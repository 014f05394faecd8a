/*
 * Reads files of extra data and copies out the bits that belong to one position. SetFile::Read
 * checks the header and keeps views into the file's bytes, which must therefore outlive it.
 * WD2ReadRecord then has FindItem walk the chain of items, where ItemReader decodes steps and
 * lengths through the file's code tables, and appends the bits of the item found or of one of its
 * members. Damage is reported as an error, while a position without an item gives 0 and adds
 * nothing.
 */
#include "engine/format/addenza/set_files/set_file.h"

#include <algorithm>
#include <bit>
#include <string_view>

#include "kernel/error.h"

namespace addenza {
namespace {

constexpr uint32_t kHasVersion = 0xFFFFFFFF;
constexpr uint16_t kKeyVersion = 2;
constexpr size_t kCodeSize = 13;

// Names in files that the rest of the data write differently.
struct Renamed {
  std::string_view old_name, name;
};
constexpr Renamed kRenamed[] = {{"AUSGCCD", "AUSGCD"}, {"AUSGHSE", "AUSGHS"}};

std::string_view CurrentName(std::string_view name) {
  for (const Renamed& entry : kRenamed) {
    if (entry.old_name == name) return entry.name;
  }
  return name;
}

bool ReadCodes(ByteReader& in, WD2CodeTable* table) {
  const uint32_t count = in.U32();
  if (!in.Fits(count, kCodeSize)) return false;
  table->resize(count);
  for (NumberCode& code : *table) {
    code = {in.U8(), in.U32(), in.U32(), in.U32()};
    // WD2DecodeValue shifts by 32 less these sizes, so larger ones must not get in.
    if (code.length > 32 || code.extra_bits > 32) return false;
  }
  return in.Ok();
}

}  // namespace

// The object is cleared before the name is copied, so full_name must not refer to its own
// file_name. After a failure it may be partly filled.
KXStatus SetFile::Read(std::span<const uint8_t> file, const std::string& full_name) {
  *this = {};
  file_name = full_name;
  if (file.size() < kSetHeaderSize) return KXReportError(kReadFailed, file_name.c_str());
  ByteReader header(file);
  if (header.U32() == kHasVersion) {
    version = header.U16();
    flags = header.U16();
  } else {
    // Files without the mark begin with the first offset, so these four bytes are read again as
    // such.
    header.Seek(0);
  }
  if (version > kSetVersion) return KXReportError(kNewerFormat, file_name.c_str());
  const uint32_t names = header.U32(), tables = header.U32();
  const uint32_t records = header.U32(), schema_offset = header.U32();
  if (version >= kKeyVersion) key = ByteReader(header.Bytes(kSetKeySize)).Text();

  // The subspans below rely on this order; without it tables - names could wrap round.
  const bool in_order = names <= tables && tables <= records && records <= file.size();
  if (!in_order) return KXReportError(kDamaged, file_name.c_str());
  const auto region = file.subspan(names, tables - names);
  resource.assign(region.begin(), std::ranges::find(region, 0));
  // "GEN-AUSGHSE" gives 4 and, renamed, "AUSGHS". Without a hyphen npos + 1 wraps to 0, which
  // keeps the whole name.
  const size_t prefix = resource.find('-') + 1;  // 0 without one
  name = CurrentName(std::string_view(resource).substr(prefix));

  ByteReader codes(file.subspan(tables, records - tables));
  const bool sound =
      ReadCodes(codes, &steps) && (codes.Remaining() == 0 || ReadCodes(codes, &lengths));
  if (!sound) return KXReportError(kDamaged, file_name.c_str());
  if (schema_offset >= file.size()) return KXReportError(kReadFailed, file_name.c_str());
  items = file.subspan(records);
  if (schema_offset != 0) schema = file.subspan(schema_offset);
  return 0;
}

ItemReader::ItemReader(const SetFile& file, uint32_t block) : file_(file), bits_(file.items) {
  bits_.Seek(size_t{block} * 8);
  begin_ = bits_.Position();
}

bool ItemReader::Next(SetItem* item) {
  *item = {};
  const size_t start = bits_.Position();
  uint32_t length = 0;
  if (!WD2DecodeValue(file_.steps, bits_, &item->step) ||
      !WD2DecodeValue(file_.lengths, bits_, &length)) {
    return false;
  }
  if (length == kJumpItem) {
    item->mark = kJumpItem;
    item->target = bits_.Peek();
    bits_.Seek(bits_.Position() + 32);
    return bits_.Ok();
  }
  // The length proper follows as a second code. Emptiness is tested after it, so a members item
  // may turn out empty too.
  if (length == kMembersItem || length == kLongItem) {
    if (length == kMembersItem) item->mark = kMembersItem;
    if (!WD2DecodeValue(file_.lengths, bits_, &length)) return false;
  }
  if (length == kEmptyItem) {
    item->mark = kEmptyItem;
    length = 0;
  }
  item->bits = {bits_.Position(), length};
  bits_.Seek(bits_.Position() + length);
  // Codes may take no bits, but an item that takes none would follow itself for ever.
  return bits_.Ok() && (bits_.Position() > start || item->step == 0);
}

// Members with records of their own come as length and bits until kMembersItem; the bits left are
// common to all. Lengths 12, empty, 7 and the end mark call visit for members 0 and 2 and count 3.
// Without own records only their number is given. What members holds counts only when true is
// returned.
bool ReadMembers(const SetFile& file, const SetItem& item, const VisitMember& visit,
                 SetMembers* members) {
  const size_t end = item.bits.begin + item.bits.size;
  BitReader bits(file.items, end);
  bits.Seek(item.bits.begin);
  *members = {.have_own = bits.Bits(1) != 0};
  uint32_t length = 0;
  if (!members->have_own) {
    bits.Bits(1);
    if (!WD2DecodeValue(file.lengths, bits, &members->count)) return false;
  }
  while (members->have_own) {
    const size_t start = bits.Position();
    if (!WD2DecodeValue(file.lengths, bits, &length)) return false;
    if (length == kMembersItem) break;
    const BitRange record = {bits.Position(), length == kEmptyItem ? 0 : length};
    bits.Seek(record.begin + record.size);
    // A code and record that take no bits would repeat for ever.
    if (!bits.Ok() || bits.Position() == start) return false;
    if (length != kEmptyItem) visit(members->count, record);
    ++members->count;
  }
  members->common = {bits.Position(), end - bits.Position()};
  return bits.Ok();
}

void AppendBits(const SetFile& file, BitRange bits, BitWriter& records) {
  BitReader items(file.items);
  items.Seek(bits.begin);
  records.Copy(items, bits.size);
}

KXStatus FindItem(const SetFile& file, uint32_t position, FoundItem* found) {
  const auto damaged = [&] { return KXReportError(kDamaged, file.file_name.c_str()); };
  *found = {};
  // An honest search reads nothing twice. A circle soon meets a block that was remembered, the
  // first, second, fourth and so on; whatever else wanders about runs out of bits.
  uint32_t remembered = 0;
  size_t bits_left = file.items.size() * 8;
  uint64_t at = 0;  // position of the item
  SetItem item;
  for (uint32_t block = 0;; block = item.target) {
    if (std::has_single_bit(++found->blocks_read)) remembered = block;
    ItemReader items(file, block);
    while (true) {
      if (!items.Next(&item)) return damaged();
      if (item.mark == kJumpItem) {
        // A jump stands for the positions from at up to, but without, at + step. With at 100 and
        // step 50, position 120 goes on in the target block with at unchanged, whereas 150 passes
        // over the jump.
        const bool covers = item.step == 0 || at + item.step > position;
        if (covers && item.target != kNowhere) break;
      } else if (at == position) {
        found->item = item;
        return 0;
      }
      at += item.step;
      // Step 0 ends the chain. With items at 0, 5 and 8, a search for 6 stops at 8 and leaves
      // found->item empty.
      if (item.step == 0 || at > position) return 0;
    }
    if (item.target == remembered || items.BitsRead() > bits_left) return damaged();
    bits_left -= items.BitsRead();
  }
}

namespace {

KXStatus AppendMember(const SetFile& file, const SetItem& item, int32_t sub_item,
                      BitWriter& records) {
  SetMembers members;
  BitRange own;
  bool found = sub_item < 0;
  const auto wanted = static_cast<uint32_t>(sub_item);
  const bool sound = ReadMembers(
      file, item,
      [&](uint32_t member, BitRange record) {
        if (member != wanted) return;
        own = record;
        found = true;
      },
      &members);
  if (!sound) return KXReportError(kDamaged, file.file_name.c_str());
  // Without own records a member below the count has just the common bits. With them, one that is
  // empty or unknown gives kNothingFound. A negative sub_item takes the common bits alone.
  if (!found && (members.have_own || wanted >= members.count)) return kNothingFound;
  AppendBits(file, members.common, records);
  AppendBits(file, own, records);
  return 0;
}

}  // namespace
}  // namespace addenza

using namespace addenza;

// A lookup passes over some hundred items, so this is where its time goes.
bool WD2DecodeValue(const WD2CodeTable& table, BitReader& bits, uint32_t* value) {
  uint64_t next = bits.Peek();
  for (const NumberCode& code : table) {
    if ((next ^ code.code) >> (32 - code.length) != 0) continue;
    uint32_t size = code.length + code.extra_bits;
    // Peek shows 32 bits, so a code and extra bits that need more are read in two goes.
    if (size > 32) {
      bits.Seek(bits.Position() + code.length);
      next = bits.Peek();
      size = code.extra_bits;
    }
    // For a code of 3 bits with 4 extra bits and base 10, the bits 101 0110 give 6 and so the
    // value 16.
    const uint64_t extra = next >> (32 - size) & ((uint64_t{1} << code.extra_bits) - 1);
    *value = code.base + static_cast<uint32_t>(extra);
    bits.Seek(bits.Position() + size);
    return bits.Ok();
  }
  return false;
}

KXStatus WD2ReadRecord(const SetFile& file, uint32_t position, int32_t sub_item,
                       BitWriter& records) {
  FoundItem found;
  const KXStatus status = FindItem(file, position, &found);
  if (status != 0 || !found.item) return status;
  const SetItem& item = *found.item;
  // An item marked empty differs from no item at all, which gave 0 above.
  if (item.mark == kEmptyItem) return kNothingFound;
  if (item.mark == kMembersItem) return AppendMember(file, item, sub_item, records);
  AppendBits(file, item.bits, records);
  return 0;
}
