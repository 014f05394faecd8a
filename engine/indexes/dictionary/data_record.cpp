#include "engine/indexes/dictionary/data_record.h"

#include "kernel/error.h"
#include "kernel/program/chains.h"

namespace dictionary {
namespace {

const KXModuleTexts kModuleTexts([](KXStatus code, uint16_t) -> const char* {
  return code == kDamaged ? "Data file is damaged" : nullptr;
});

constexpr uint32_t kLongGroup = 512;
constexpr uint32_t kEntriesBetweenLandmarks = 64;

uint32_t AddWithin(uint32_t value, ByteReader& bytes) {
  const uint32_t sum = value + DecompressNumber(bytes);
  if (sum < value) bytes.Fail();
  return sum;
}

}  // namespace

KXStatus ReportDamagedRecord() {
  return KXReportError(kDamaged, "BKS: unable to read data record");
}

BKSDataRecord::BKSDataRecord(const BKSIndexFile& file, uint32_t word_data)
    : offset_(size_t{file.records} + word_data), entries_(file.bytes) {
  entries_.Seek(offset_);
  const size_t count = entries_.U8();
  if (count > kMostGroups) entries_.Fail();
  for (; count_ < count && entries_.Ok(); ++count_) {
    groups_[count_] = {entries_.U8(), DecompressNumber(entries_)};
  }
}

inline Occurrence RecordReader::Next(const Group& group, ByteReader& bytes, Cursor& cursor) const {
  Occurrence next;
  next.nodes.start = next.nodes.end = cursor.position = AddWithin(cursor.position, bytes);
  if ((group.descriptor & Group::kHasMembers) != 0) {
    next.member = std::max(static_cast<int32_t>(DecompressNumber(bytes) - 1), -1);
  }
  if ((group.descriptor & Group::kHasLengths) != 0) {
    next.nodes.end = AddWithin(cursor.position, bytes);
  }
  next.base = next.nodes;
  if (has_running_values_) {
    next.base.start = next.base.end = cursor.running_value = AddWithin(cursor.running_value, bytes);
  }
  --cursor.left;
  return next;
}

// None for a damaged group.
const RecordReader::Landmarks& RecordReader::LandmarksOf(const Group& group, ByteReader bytes) {
  const size_t start = bytes.Position();
  if (const auto known = landmarks_.find(start); known != landmarks_.end()) return known->second;

  KXAllocating what("BKS: unable to allocate data pointers");
  Landmarks landmarks;
  Cursor cursor{.offset = start, .left = group.count};
  while (cursor.left > 0 && bytes.Ok()) {
    if ((group.count - cursor.left) % kEntriesBetweenLandmarks == 0) landmarks.push_back(cursor);
    const uint32_t end = Next(group, bytes, cursor).base.end;
    cursor.reach = std::max(cursor.reach, end);
    cursor.offset = bytes.Position();
  }
  landmarks.push_back(cursor);
  if (!bytes.Ok()) landmarks.clear();
  return landmarks_[start] = std::move(landmarks);
}

KXStatus RecordReader::ReadShortGroup(const Group& group, ByteReader& bytes, Stretches stretches,
                                      const Visit& visit) const {
  for (Cursor cursor{.left = group.count}; cursor.left > 0;) {
    const Occurrence next = Next(group, bytes, cursor);
    if (!bytes.Ok()) return ReportDamagedRecord();
    if (Touches(stretches, next.base)) RETURN_IF_ERROR(visit(group, next));
  }
  return 0;
}

KXStatus RecordReader::ReadLongGroup(const Group& group, ByteReader& bytes, Stretches stretches,
                                     const Visit& visit) {
  const Landmarks& landmarks = LandmarksOf(group, bytes);
  if (landmarks.empty()) return ReportDamagedRecord();
  for (auto block_end = landmarks.begin() + 1; !stretches.empty(); ++block_end) {
    block_end = std::ranges::lower_bound(block_end, landmarks.end(), stretches.front().start, {},
                                         &Cursor::reach);
    if (block_end == landmarks.end()) break;
    Cursor cursor = block_end[-1];
    bytes.Seek(cursor.offset);
    while (cursor.left > block_end->left) {
      const Occurrence next = Next(group, bytes, cursor);
      if (!bytes.Ok()) return ReportDamagedRecord();
      if (Touches(stretches, next.base)) RETURN_IF_ERROR(visit(group, next));
    }
  }
  bytes.Seek(landmarks.back().offset);
  return 0;
}

KXStatus RecordReader::ReadSection(const Group& group, const GroupSection& section,
                                   Stretches stretches, const Visit& visit) const {
  const auto& blocks = section.blocks;
  for (size_t i = 0; i < blocks.size() && !stretches.empty(); ++i) {
    const uint32_t end = i + 1 < blocks.size() ? blocks[i + 1].base : UINT32_MAX;
    if (!Touches(stretches, {blocks[i].base, end})) continue;
    ByteReader bytes(file_.bytes);
    bytes.Seek(blocks[i].offset);
    uint32_t position = blocks[i].base;
    for (uint32_t left = blocks[i].count; left > 0; --left) {
      position = AddWithin(position, bytes);
      if (!bytes.Ok()) return ReportDamagedRecord();
      const Interval point = {position, position};
      if (Touches(stretches, point)) RETURN_IF_ERROR(visit(group, {point, point}));
    }
  }
  return 0;
}

KXStatus RecordReader::Read(uint32_t word_data, std::span<const FilterElement> filter,
                            Stretches stretches, const Visit& visit) {
  BKSDataRecord record(file_, word_data);
  if (!record.Ok()) return ReportDamagedRecord();
  std::span<const Group> groups = record.Groups();
  while (!groups.empty() && !groups.back().IsWanted(filter))
    groups = groups.first(groups.size() - 1);

  for (const Group& group : groups) {
    // The entries of a group that is not wanted must still be passed over.
    const Stretches wanted = group.IsWanted(filter) ? stretches : Stretches();
    const uint8_t key = group.descriptor & Group::kKeyMask;
    if (const GroupSection* section = file_.FindSection(record.offset_, key)) {
      RETURN_IF_ERROR(ReadSection(group, *section, wanted, visit));
    } else if (group.count >= kLongGroup) {
      RETURN_IF_ERROR(ReadLongGroup(group, record.entries_, wanted, visit));
    } else {
      RETURN_IF_ERROR(ReadShortGroup(group, record.entries_, wanted, visit));
    }
  }
  return 0;
}

}  // namespace dictionary
