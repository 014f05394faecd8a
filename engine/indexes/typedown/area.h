// The bytes of one typedown index, section TIXI of a base or an additional set, behind accessors
// that trust nothing: each is false for damaged bytes, and reports nothing. People type the
// beginning of a place or a postcode, choose one, and then type the beginning of a street, an
// organisation or a PO box there.
//
// The section is an area of its own: offsets count from its start and numbers are little-endian.
// Counts are numbers of 1 to 5 bytes, highest byte first; the zero bits before the first 1 say how
// many bytes follow, and each form begins where the shorter one ends.
//
//   offset  width  header of 256 bytes
//   0x00    u32    root of the key tree (key_tree.h); the value of a key is its stage link
//   0x10    u32    stage links
//   0x14    3 u32  lists of kind 0 (streets), 1 (organisations) and 2 (PO boxes)
//   0x20    u32    tables of the three kinds, in a row
//   0x24    u16    fan-out of the key tree, u16 its levels
//   0x2A    3 u32  entries of the tables
//   0x3A    u32    link extension, in additional sets (link_extension.h)
//
// Table entry: u32 key, u32 position in the data; entries ascend by their keys. The key is a record
// without a value, counted from the root of the key tree, or with the top bit from that of the base
// set. An entry of key 0xFFFFFFFF, or with the top bit of its position, has no text: it stands for
// the addresses at a place or postcode that have no street.
//
// Stage link: a count of records. Each says what can be chosen next: for each kind a u32 list or
// 0xFFFFFFFF, then a count of positions at which the key stands, and these. The top bit of a
// position is set when that node is an address that no table leads to. Boxes that are runs cannot
// be listed: offset 0x1C is then 0, records have no list of kind 2, and each position is followed
// by the count of boxes below it and, unless that is 0, by the u32 position of the first and that
// number as u32.
//
// List: the table's entries that lie below the key, as counts: each the distance to the entry
// before, the last one reaching the end of the table. Then u8 0, or 1 when all of them are marked,
// or 2 and the places of the marked ones in the same form. Marked entries lie above the key, as the
// street of a postcode does.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/indexes/key_tree.h"
#include "engine/indexes/typedown/link_extension.h"
#include "engine/indexes/typedown/typedown_index.h"
#include "kernel/bytes.h"

namespace typedown {

inline constexpr size_t kHeaderSize = 256;
inline constexpr size_t kTableEntrySize = 8;
inline constexpr uint32_t kNoText = 0xFFFFFFFF;       // as the key of a table entry
inline constexpr uint32_t kInMainIndex = 0x80000000;  // in the key of a table entry
inline constexpr uint32_t kIsTarget = 0x80000000;     // in a position of a stage link
inline constexpr uint32_t kIsMarked = 0x80000000;     // in an entry of a list that has been read

// What follows the entries of a list.
enum class ListMarks : uint8_t { kNone = 0, kAll = 1, kSome = 2 };

// Reads one of the counts described above, of 1 to 5 bytes.
uint32_t ReadCount(ByteReader& reader);

struct TIXStageLink {
  std::array<uint32_t, kKinds> lists = {};
  std::vector<TIXDataObject> objects = {};  // by ascending position
};

struct TableEntry {
  uint32_t key = kNoText, position = 0;
};

class Area {
 public:
  // The bytes must outlive the area. For an additional set `main` is the area of its base set, or
  // none when it is looked at alone.
  [[nodiscard]] bool Open(std::span<const uint8_t> bytes, const Area* main = nullptr);

  const indexes::KeyTree& Keys() const { return keys_; }
  const TIXLinkExtension& Extension() const { return extension_; }
  uint32_t TableSize(size_t kind) const { return table_sizes_[kind]; }
  // Otherwise they are only counted.
  bool ListsBoxes() const { return lists_[kBoxes] != 0; }
  // How an index says that the data have no boxes at all.
  bool HasNoBoxes() const { return lists_[kBoxes] == tables_[0]; }

  // Positions are given as the set's files have them.
  [[nodiscard]] bool ReadLink(uint32_t link, std::vector<TIXStageLink>* records) const;
  // Numbers of table entries, ascending, with kIsMarked.
  [[nodiscard]] bool ReadList(size_t kind, uint32_t list, std::vector<uint32_t>* entries) const;
  // The number is one of a list of that kind.
  TableEntry Entry(size_t kind, uint32_t number) const;
  // The text lies in the node; it is empty for an entry without one.
  [[nodiscard]] bool ReadText(const TableEntry& entry, indexes::KeyNode& node,
                              std::string_view* text) const;

 private:
  ByteReader At(uint32_t part, uint32_t offset) const;
  bool ReadRecord(ByteReader& reader, TIXStageLink& record) const;

  std::span<const uint8_t> bytes_;
  indexes::KeyTree keys_, texts_, main_texts_;
  TIXLinkExtension extension_;
  uint32_t links_ = 0;
  std::array<uint32_t, kKinds> lists_ = {}, table_sizes_ = {};
  std::array<size_t, kKinds> tables_ = {};
};

}  // namespace typedown
