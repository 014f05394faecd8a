// The bytes of a typedown index, section TIXI. People type the beginning of a place or a postcode,
// choose one, and then type the beginning of a street, an organisation or a PO box there. What
// stands in the index is decided by its caller.
//
// The section is an area of its own: offsets count from its start, numbers are little-endian, texts
// have at most 159 characters and are ordered by TIXCollationWeights, equal ones by bytes. Counts
// are numbers of 1 to 5 bytes, highest byte first; the zero bits before the first 1 say how many
// bytes follow, and each form begins where the shorter one ends.
//
//   offset  width  header of 256 bytes
//   0x00    u32    root of the key tree; offsets of keys and nodes count from here
//   0x10    u32    stage links
//   0x14    3 u32  lists of kind 0 (streets), 1 (organisations) and 2 (PO boxes)
//   0x20    u32    tables of the three kinds, in a row
//   0x24    u16    fan-out of the key tree, u16 its levels
//   0x2A    3 u32  entries of the tables
//   0x3A    u32    link extension, in additional sets
//
// Key tree: a node is a run of records in descending order of their keys. A record is u8 its
// length, u8 the number of characters that its key shares with the next record (bit 6: has a child,
// bit 7: last of the node), u32 stage link, u32 child node if there is one, and the rest of the
// key. A child holds the keys between its record and the next greater one. All children but the
// last are full, because the engine estimates from fan-out and levels how many keys lie below a
// record.
//
// Table entry: u32 key, u32 position in the data. Its key is a record without a stage link.
//
// Stage link: a count of records. Each says what can be chosen next: for each kind a u32 list or
// 0xFFFFFFFF, then a count of positions at which the key stands, and these. The top bit of a
// position is set when addresses lie below it without a street, organisation or PO box between.
// Boxes that are runs cannot be listed: offset 0x1C is then 0, records have no list of kind 2, and
// each position is followed by the count of boxes below it and, unless that is 0, by the u32
// position of the first and that number as u32.
//
// List: the table's entries that lie below the key, as counts: each the distance to the entry
// before, the last one reaching the end of the table. Then u8 0, or 1 when all of them are marked,
// or 2 and the places of the marked ones in the same form. Marked entries lie above the key, as the
// street of a postcode does.
//
// Link extension: finds stage links of an additional set from those of the base set for equal keys.
// Such keys are not in the set's own key tree, where searches would find them a second time.
// Two code tables (u16 1, u16 0, u8 0, u32 0, u32 32, u32 0) say that numbers are plain u32, here
// with the highest byte first. Then nodes, the first being the root; an entry is the distances from
// the pair before: own link, main link. In inner nodes the top bit of the second is set, the
// distances are those over the whole child, and its offset follows. Two zeros end a node.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/bytes.h"

namespace lldbuild {

// Texts are ordered by these bytes, and when those are equal by their own.
std::string TypedownSortKey(std::string_view text);

class TypedownArea {
 public:
  static constexpr size_t kKinds = 3;
  static constexpr size_t kMaxText = 159;
  static constexpr uint32_t kHoldsAddresses = 0x80000000;  // the top bit of positions

  struct TableEntry {
    std::string_view text;
    uint32_t position;
  };
  struct ListEntry {
    uint32_t place;  // in the table
    bool is_marked;
  };
  struct KeyPosition {
    uint32_t position;
    uint32_t boxes = 0, first_box = 0;  // unless boxes are listed
  };
  struct Record {
    std::array<std::vector<ListEntry>, kKinds> lists;  // by ascending place
    std::vector<KeyPosition> positions;                // ascending
  };

  using Table = std::vector<TableEntry>;  // by ascending text

  // Without lists of boxes the table of kind 2 is empty. All texts must outlive the area.
  TypedownArea(std::array<Table, kKinds> tables, bool lists_boxes)
      : tables_(std::move(tables)), lists_boxes_(lists_boxes) {
    links_.U8(0);  // no key has the link 0, which a link extension could not tell from nothing
  }

  // Keys come in ascending order. Returns the key's stage link.
  uint32_t AddKey(std::string_view text, std::span<const Record> records);
  // In an additional set, in its place among the keys: one that has this link in the base set.
  uint32_t AddMainKey(uint32_t main_link, std::span<const Record> records);

  // The section. Throws InputError when it would pass 4 GiB.
  std::vector<uint8_t> Finish(bool is_additional) const;

  struct Key {
    std::string_view text;
    uint32_t link;
  };
  struct LinkPair {
    uint32_t own, main;
  };

 private:
  uint32_t AddLink(std::span<const Record> records);
  void AddRecord(const Record& record);
  uint32_t AddList(size_t kind, std::span<const ListEntry> entries);

  std::array<Table, kKinds> tables_;
  bool lists_boxes_;
  std::vector<Key> keys_;
  std::vector<LinkPair> pairs_;
  ByteWriter links_;
  std::array<ByteWriter, kKinds> lists_;
};

}  // namespace lldbuild
