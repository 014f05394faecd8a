// The files of a data set, as the engine reads them and the data-set compiler writes them: CODE.dts
// (the address tree with its texts), CODE.tpx (the word index) and NAME.ads (additional data: a
// tree of its own that hangs below positions of the base tree, with a word index and links).
// Layouts and constants only; reading stands in file_image.h and above.
//
// Numbers are little-endian, texts single-byte (Windows-1252) without end marks. A file is a
// FileHeader, the section table, the sections and, after the payload, the settings block of
// kernel/files/settings_block.h. Sections start at multiples of 64 and do not overlap; unknown ones
// are ignored.
//
// Positions (and kNoMember below) are those of element_data.h. The root is 0; every other node has
// the number of its place in a depth-first walk, so the nodes below p are exactly p+1 to end(p)-1.
// Base nodes are 0 to N-1, N being the position limit. An .ads numbers its own nodes from N upward
// and names base nodes by their positions below N. The top bit of a position is never set.
//
// Section  Entry        Content
// NODE     NodeEntry    .dts, .ads: one per node, in order of positions
// RECS     bytes        .dts, .ads: records, each at a multiple of 4 (below)
// TOFF     u32          .dts, .ads: where each text begins in TEXT, ascending; then the last's end
// TEXT     bytes        .dts, .ads: distinct texts, most frequent first; text 0 is empty
// WORD     WordEntry    .tpx, .ads: normalised words, sorted by bytes
// WTXT     bytes        .tpx, .ads: the words' texts
// LIST     ListEntry    .tpx, .ads: where a word occurs, one entry for each element
// SKIP     SkipEntry    .tpx, .ads: one entry for every 128 positions of a list
// POST     bytes        .tpx, .ads: positions as V differences, each run of 128 starting with the
//                       difference to its SkipEntry's position, which is 0
// SPAN     bytes        .tpx, .ads: for each position in POST a V, the distance to the furthest end
//                       of the subtrees at it and at the positions before it in its list
// SOFF     u32          .tpx, .ads: for each SkipEntry the offset of its run in SPAN. Without these
//                       two a search has to look at the tree to join words, which is slower
// TIXI     bytes        .tpx, .ads: typedown index, read by its own module; below 4 GiB
// GBIT     bytes        .ads: one bit per base position, lowest first: something is grafted there
// GRNK     u32          .ads: per 512 bits of GBIT the number of bits set before
// GRFT     u32          .ads: per set bit the position of the first node grafted there; further
//                       ones are its siblings, as long as their parent is the same base node
// MERG     MergeEntry   .ads: nodes that stand for a base node or for one member of a range; sorted
//
// The word index has every word of every name of objects 0, 2 to 7 and 11, in all forms in which it
// can be typed ("Köln" as KOLN and KOELN, "A12/B07" also as B07 and B7), and the words around the
// members of a range. It lacks those members, and the words that begin with a digit in premises and
// PO boxes.
//
// A record describes the levels of one node; equal ones may stand there once. V is a number of 1 to
// 5 bytes, 7 bits each, lowest first, bit 7 meaning that more follow.
//   u8 number of levels, 1 to 8. The first one has object, level number and flags in its NodeEntry,
//   each further one begins with u8 object, u8 level number, u16 flags.
//   Each level: u8 form (kForm... bits), u8 number of tags, tags as {u8 tag number, V text number},
//   then, where the form says so and in this order:
//     kFormMerged      u32 merged base position, u32 member of the range there, or kNoMember
//     kFormAncillary   V size, bytes
//     kFormRange       u8 kind (0 plain, 1 fractions, 2 suffix), V member count (0: open),
//                      u8 number of items, 1 to 8, and the items
//   Range item: u8 marks (kItem... bits), V step, V first number or letter, u8 width in digits,
//   u8 object, u8 level number, u8 tag number, u8 number of tags, tags as above; with kind 1 four V
//   (first member's numerator and denominator, last member's), with kind 2 V text number of the
//   start suffix and V text number of the end suffix.
#pragma once

#include <bit>
#include <cstdint>

#include "kernel/bytes.h"

namespace datafiles {

static_assert(std::endian::native == std::endian::little, "the files are read in place");

inline constexpr char kMagic[8] = {'L', 'L', 'D', 'A', 'T', 'A', '\r', '\n'};
inline constexpr uint16_t kFormatMajor = 1;
inline constexpr uint16_t kFormatMinor = 1;  // since then SPAN and SOFF

enum class FileKind : uint8_t { kWords = 1, kTree = 2, kAdditional = 3 };  // .tpx, .dts, .ads
inline constexpr uint8_t kFileSuppression = 1;                             // FileHeader::flags

struct FileHeader {
  char magic[8];
  uint16_t major, minor;
  FileKind kind;
  uint8_t flags;
  uint16_t section_count;
  uint64_t payload_length;  // end of the last section
  uint64_t build;           // equal in the .tpx and .dts of one build
  uint64_t base_build;      // in an .ads that of its base set, else equal to `build`
  char name[12];            // data-set name, NUL-padded
  char key[4];              // of an .ads, NUL-padded
  uint32_t first_position;  // of the file's own nodes: 0, or N in an .ads
  uint32_t position_limit;  // N
  uint32_t node_count;      // own nodes, the root included
  uint32_t date;            // year x 10000 + month x 100 + day
  uint8_t zeros[48];
  uint32_t sections_crc;  // of the section table
  uint32_t header_crc;    // of the 124 bytes before
};
static_assert(sizeof(FileHeader) == 128);

inline constexpr uint16_t kMaxSections = 64;
inline constexpr uint64_t kSectionAlignment = 64;

struct SectionEntry {
  char name[4];
  uint32_t entry_size;  // 1 for byte areas
  uint64_t offset;
  uint64_t length;  // in bytes
  uint32_t crc;     // of the content
  uint32_t zero;
};
static_assert(sizeof(SectionEntry) == 32);

inline constexpr uint8_t kRootObject = 255;

struct NodeEntry {
  uint32_t end;     // position behind the node's subtree
  uint32_t parent;  // of a grafted node: the base position it hangs below
  uint32_t record;  // place in RECS, in units of 4 bytes
  uint8_t object;
  uint8_t level;
  uint16_t flags;
};
static_assert(sizeof(NodeEntry) == 16);

inline constexpr unsigned kRecordAlignment = 4;
inline constexpr unsigned kMaxDepth = 16;  // nodes from below the root to a leaf
inline constexpr unsigned kMaxNodeLevels = 8;
inline constexpr unsigned kMaxRangeItems = 8;
inline constexpr unsigned kMaxRangeMembers = 65535;
inline constexpr unsigned kMaxNumberWidth = 10;
inline constexpr unsigned kMaxTextLength = 1023;

inline constexpr uint8_t kFormAncillary = 1;
inline constexpr uint8_t kFormRange = 2;
inline constexpr uint8_t kFormMerged = 4;

inline constexpr uint8_t kItemNumeric = 1;
inline constexpr uint8_t kItemChild = 2;

struct WordEntry {
  uint32_t text;  // offset in WTXT
  uint8_t length;
  uint8_t zero;
  uint16_t list_count;
  uint32_t first_list;
  uint32_t position_count;  // over all lists
};
static_assert(sizeof(WordEntry) == 16);

struct ListEntry {
  uint8_t object, level, tag, zero;
  uint32_t position_count;
  uint64_t offset;  // in POST
  uint32_t first_skip;
  uint32_t zero2;
};
static_assert(sizeof(ListEntry) == 24);

inline constexpr uint32_t kSkipInterval = 128;

struct SkipEntry {
  uint32_t position;
  uint32_t offset;  // from the start of the list's postings
};
static_assert(sizeof(SkipEntry) == 8);

inline constexpr uint32_t kRankInterval = 512;  // bits of GBIT per entry of GRNK

struct MergeEntry {
  uint32_t merged;  // base position
  uint32_t member;  // or kNoMember
  uint32_t own;     // position of the node that stands for it
};
static_assert(sizeof(MergeEntry) == 12);

// Numbers marked V.
inline uint32_t ReadV(ByteReader& reader) {
  uint32_t value = 0;
  for (unsigned shift = 0; shift < 35; shift += 7) {
    uint8_t byte = reader.U8();
    value |= static_cast<uint32_t>(byte & 0x7F) << shift;
    if (byte < 0x80) return value;
  }
  reader.Fail();
  return 0;
}
inline void WriteV(ByteWriter& writer, uint32_t value) {
  for (; value >= 0x80; value >>= 7) writer.U8(static_cast<uint8_t>(value | 0x80));
  writer.U8(static_cast<uint8_t>(value));
}

}  // namespace datafiles
