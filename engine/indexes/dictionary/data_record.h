// The record of a word: where it occurs, in one group for each object and level. Numbers are those
// of trie.h.
//
//   record  u8 count of groups, their headers, then the entries of each group that has no section
//   header  u8: bit 7 members, bit 6 lengths, bits 3-5 the object's code, bits 0-2 the level;
//           number of entries
//   entry   its position, as the difference from the one before; with bit 7 the member of the run
//           there plus 1, or 0; with bit 6 the number of nodes below; in the index of an additional
//           set the running value, also as a difference: the base position below which it hangs
#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/indexes/dictionary/index_file.h"

namespace dictionary {

inline constexpr std::array<uint8_t, 8> kObjectsByCode = {0, 11, 2, 3, 4, 5, 6, 7};
inline constexpr size_t kMostGroups = 128;

struct Group {
  static constexpr uint8_t kHasMembers = 0x80;
  static constexpr uint8_t kHasLengths = 0x40;
  static constexpr uint8_t kKeyMask = 0x3F;
  static constexpr unsigned kLevels = 8;

  uint8_t Object() const { return kObjectsByCode[(descriptor & kKeyMask) / kLevels]; }
  uint8_t Level() const { return descriptor % kLevels; }
  // Groups know no tags.
  bool IsWanted(std::span<const FilterElement> filter) const {
    return filter.empty() || std::ranges::any_of(filter, [this](const FilterElement& element) {
             return (element.object == Object() || element.object == FilterElement::kAny) &&
                    (element.level == Level() || element.level == FilterElement::kAny);
           });
  }

  uint8_t descriptor;
  uint32_t count;
};

struct Occurrence {
  Interval nodes = {};  // in the numbering of the index's own set
  Interval base = {};   // the same, or in an additional set the base node above
  int32_t member = -1;
};

// Intervals that ascend and lie apart.
using Stretches = std::span<const Interval>;
inline constexpr Interval kEverywhere[] = {{0, UINT32_MAX}};

// The headers of a record's groups.
class BKSDataRecord {
 public:
  BKSDataRecord(const BKSIndexFile& file, uint32_t word_data);

  bool Ok() const { return entries_.Ok(); }
  std::span<const Group> Groups() const { return {groups_.data(), count_}; }

 private:
  friend class RecordReader;

  size_t offset_;
  ByteReader entries_;
  size_t count_ = 0;
  std::array<Group, kMostGroups> groups_;
};

[[nodiscard]] KXStatus ReportDamagedRecord();

// Reads the records of one file. A word such as "flat" has millions of entries, of which a search
// wants those in one street; so the reader remembers a way into each long group that it has met.
class RecordReader {
 public:
  using Visit = std::function<KXStatus(const Group& group, const Occurrence& occurrence)>;

  // The file must outlive the reader.
  RecordReader(const BKSIndexFile& file, bool has_running_values)
      : file_(file), has_running_values_(has_running_values) {}

  // Visits the entries of the wanted groups whose base interval touches one of the stretches.
  [[nodiscard]] KXStatus Read(uint32_t word_data, std::span<const FilterElement> filter,
                              Stretches stretches, const Visit& visit);

 private:
  // Between two entries of a group.
  struct Cursor {
    size_t offset = 0;
    uint32_t left = 0;
    uint32_t position = 0, running_value = 0;
    uint32_t reach = 0;  // the highest base position of the entries before
  };
  using Landmarks = std::vector<Cursor>;  // the last one stands behind the group

  Occurrence Next(const Group& group, ByteReader& bytes, Cursor& cursor) const;
  const Landmarks& LandmarksOf(const Group& group, ByteReader bytes);
  [[nodiscard]] KXStatus ReadShortGroup(const Group& group, ByteReader& bytes, Stretches stretches,
                                        const Visit& visit) const;
  [[nodiscard]] KXStatus ReadLongGroup(const Group& group, ByteReader& bytes, Stretches stretches,
                                       const Visit& visit);
  [[nodiscard]] KXStatus ReadSection(const Group& group, const GroupSection& section,
                                     Stretches stretches, const Visit& visit) const;

  const BKSIndexFile& file_;
  bool has_running_values_;
  std::unordered_map<size_t, Landmarks> landmarks_;  // by the offset of the group's entries
};

// Drops the stretches that end before the interval, and says whether the next one touches it.
inline bool Touches(Stretches& stretches, Interval interval) {
  if (!stretches.empty() && stretches.front().end < interval.start) {
    stretches = {std::ranges::lower_bound(stretches, interval.start, {}, &Interval::end),
                 stretches.end()};
  }
  return !stretches.empty() && stretches.front().start <= interval.end;
}

}  // namespace dictionary
