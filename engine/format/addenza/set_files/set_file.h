// Files of extra data by position: .dap (grid references, meter numbers, ...) and .sdp (what is
// known of suppressed people). A file names a resource (resource.h), which alone knows what the
// records mean; its part of the file is the schema.
//
//   offset  width  field (little-endian; offsets count from the start of the file)
//   0       4      0xFFFFFFFF; in old files, which have no version, flags and key, the four offsets
//                  stand here
//   4       u16    version, at most 8
//   6       u16    flags, see SetFile
//   8       u32    offset of the resource's name, ended by NUL
//   12      u32    offset of the two code tables
//   16      u32    offset of the items
//   20      u32    offset of the schema, 0 for none
//   24      9      key of the additional set that the positions belong to, ended by NUL; from
//                  version 2 on
//
// A code table is a u32 count and entries of 13 bytes: u8 length of the code in bits, u32 code,
// left-aligned, u32 number of extra bits, u32 base. A number is written as the code of an entry and
// the difference to its base; the first entry that fits counts. The first table is for steps, the
// second for lengths.
//
// Items are bits, the highest of each byte first. Each begins with the step to the next item's
// position, 0 in the last one of a block, and its length in bits; the record follows. Lengths from
// 0xFFFFFFFC are marks:
//   -1  jump: the u32 behind it is the offset of another block, from the first item, that begins at
//       the same position. Searches go there when the position wanted lies before the next item;
//       0xFFFFFFFF leads nowhere and only takes the step
//   -2  the position is known but has no record
//   -3  the length stands behind it
//   -4  records for the members of a run of premises: length of the rest in bits, -2 for none, and
//       a bit. 1: length and bits of each member's own record, -2 for none, then -4, then what is
//       common to all. 0: a bit without meaning, the number of members and what is common to them
// The first block is the root of a tree of jumps; blocks begin at bytes.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "kernel/bytes.h"
#include "kernel/types.h"

namespace addenza {

inline constexpr KXStatus kNothingFound = -2302;
inline constexpr KXStatus kDamaged = -2303;
inline constexpr KXStatus kUnknownResource = -2304;
inline constexpr KXStatus kAlreadyOpen = -2305;
inline constexpr KXStatus kResourceFailed = -2309;
inline constexpr KXStatus kNewerFormat = -2311;

inline constexpr size_t kSetHeaderSize = 33;
inline constexpr size_t kSetKeySize = 9;
inline constexpr uint16_t kSetVersion = 8;

// Marks in place of lengths, and the jump that leads nowhere.
inline constexpr uint32_t kJumpItem = 0xFFFFFFFF;
inline constexpr uint32_t kEmptyItem = 0xFFFFFFFE;
inline constexpr uint32_t kLongItem = 0xFFFFFFFD;
inline constexpr uint32_t kMembersItem = 0xFFFFFFFC;
inline constexpr uint32_t kNowhere = 0xFFFFFFFF;

struct NumberCode {
  uint8_t length;
  uint32_t code;
  uint32_t extra_bits;
  uint32_t base;
};

}  // namespace addenza

using WD2CodeTable = std::vector<addenza::NumberCode>;

// False when no code of the table comes next.
bool WD2DecodeValue(const WD2CodeTable& table, BitReader& bits, uint32_t* value);

namespace addenza {

struct SetFile {
  // Bits of `flags`.
  static constexpr uint16_t kAddressFields = 0x0200;  // the resource wants elements of the address
  static constexpr uint16_t kForBaseAddresses = 0x0400;  // though it belongs to an additional set
  static constexpr uint16_t kDeepestOnly = 0x5000;       // both bits: only the last position counts
  static constexpr uint16_t kForAllAddresses = 0x8000;   // not only where an address ends

  // The bytes must stay for as long as the file is used; the full name is for messages.
  [[nodiscard]] KXStatus Read(std::span<const uint8_t> file, const std::string& full_name);

  std::string file_name = {};
  std::string name = {};      // of the set: "GBREMN"
  std::string resource = {};  // "GEN-GBREMN"
  std::string key = {};       // empty: the positions are those of the base data
  uint16_t version = 0;
  uint16_t flags = 0;
  WD2CodeTable steps = {}, lengths = {};
  std::span<const uint8_t> items = {};   // and what follows them
  std::span<const uint8_t> schema = {};  // likewise; empty when there is none
};

// A part of the items, in bits.
struct BitRange {
  size_t begin = 0;
  size_t size = 0;
};

struct SetItem {
  uint32_t step = 0;    // 0 in the last item of a block
  uint32_t mark = 0;    // kJumpItem, kEmptyItem or kMembersItem; 0 for a record
  uint32_t target = 0;  // of a jump
  BitRange bits = {};   // of records
};

// The items of one block, one after the other.
class ItemReader {
 public:
  ItemReader(const SetFile& file, uint32_t block);
  // False when the file is damaged.
  bool Next(SetItem* item);
  size_t BitsRead() const { return bits_.Position() - begin_; }

 private:
  const SetFile& file_;
  BitReader bits_;
  size_t begin_;
};

struct FoundItem {
  std::optional<SetItem> item = {};  // none when the file does not know the position
  uint32_t blocks_read = 0;
};
// The item of a position, on the shortest way. -2303 when the file is damaged.
[[nodiscard]] KXStatus FindItem(const SetFile& file, uint32_t position, FoundItem* found);

// What a run of premises has.
struct SetMembers {
  uint32_t count = 0;
  bool have_own = false;  // records beside what is common
  BitRange common = {};
};
using VisitMember = std::function<void(uint32_t member, BitRange record)>;
// Calls visit for each member with a record of its own. False when the file is damaged.
bool ReadMembers(const SetFile& file, const SetItem& item, const VisitMember& visit,
                 SetMembers* members);

void AppendBits(const SetFile& file, BitRange bits, BitWriter& records);

}  // namespace addenza

// Appends what the file holds for a position: nothing when it does not know it, and -2302 when it
// says that there is nothing. The sub-item is the member of a run of premises; with -1 only what is
// common to all is taken.
[[nodiscard]] KXStatus WD2ReadRecord(const addenza::SetFile& file, uint32_t position,
                                     int32_t sub_item, BitWriter& records);
