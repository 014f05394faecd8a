// Records as bytes, for messages between engine clients and servers and for lists held in memory.
// Both sides use this one pair of functions. The received bytes are not trusted: a damaged buffer
// gives -1012 and leaves the target as it was.
//
// Texts end with NUL, numbers are little-endian.
//   record  text data-set code, u32 position base, u32 position limit, u16 object count, objects
//   object  u16 type, u16 level count, levels
//   level   u8 form, u16 number, u32 position, u16 flags, u32 merged position, u32 merged member,
//           u32 further value; then
//           form 0 (whole):     u32 size and ancillary bytes, u16 tag count, tags, u8 1 and the
//                               range, or u8 0
//           form 1 (reference): u16 tag count, a u16 match number for each tag; all else is that of
//                               the level sent earlier with this position
//   tag     u16 number, u16 match number, text
//   range   u32 kind, u32 child mark, u32 member count, u16 item count, items
//   item    i32 step, u8 index type, u8 numeric, u32 first member, u32 digits, u16 object, u16
//           level, u16 tag number, 4 x u16 fractions, u16 tag count, tags, u8 marks, and the texts
//           marked: 1 chosen member, 2 start suffix, 4 end suffix
// An absent record is 11 bytes: no code, zeros, no objects.
#pragma once

#include <span>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "kernel/bytes.h"

namespace datafiles {

// Appends the record, or none. A mask other than 0 selects objects: bit n is type n.
void PackData(ByteWriter& buffer, const LL2Data* data, uint32_t object_mask = 0);

// What the receiver of a list of records has got already. A level that it knows travels as a
// reference of a few bytes: entries of a pick list share most of their levels.
class LevelReuse {
 public:
  // Appends the record; the next ones may refer to its levels.
  void PackData(ByteWriter& buffer, const LL2Data* data, uint32_t object_mask = 0);
  // Begins another list, for a receiver who knows nothing.
  void Restart() { sent_.clear(); }

 private:
  struct SentLevel {
    uint32_t position;
    uint16_t object, number;
    size_t content;  // hash; the position's level is never referred to when this is 0
  };
  std::vector<SentLevel>::iterator Find(uint32_t position);
  bool MayRefer(uint16_t object, const LL2Level& level);
  void Remember(uint16_t object, const LL2Level& level);

  std::vector<SentLevel> sent_;  // the first level met at each position, ascending
};

}  // namespace datafiles

// Reads one record and leaves the buffer behind it. The first refuses references, the second takes
// such levels from the given ones (UFCollectLevelsByPosition without include_all).
[[nodiscard]] KXStatus LLDUnpackData(ByteReader& buffer, LL2Data& data);
[[nodiscard]] KXStatus LLDUnpackDataOnto(ByteReader& buffer, LL2Data& data,
                                         std::span<const UFLevelEntry> levels);
