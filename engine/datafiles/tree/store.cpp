#include "engine/datafiles/tree/store.h"

namespace datafiles {
namespace {

// One tag: its number and the number of its text.
void ReadTags(ByteReader& reader, unsigned count, StoredRecord* record, StoredRun* run) {
  *run = {static_cast<uint32_t>(record->tags.size()), count};
  for (unsigned i = 0; i < count; ++i) {
    uint8_t number = reader.U8();
    record->tags.push_back({number, ReadV(reader)});
  }
}

void ReadItem(ByteReader& reader, uint8_t range_kind, StoredRecord* record) {
  StoredItem item = {};
  uint8_t marks = reader.U8();
  item.numeric = (marks & kItemNumeric) != 0;
  item.child = (marks & kItemChild) != 0;
  item.step = ReadV(reader);
  item.start = ReadV(reader);
  item.width = reader.U8();
  item.object = reader.U8();
  item.level = reader.U8();
  item.tag = reader.U8();
  ReadTags(reader, reader.U8(), record, &item.tags);
  unsigned extra = range_kind == LL2Range::kHasFractions  ? 4
                   : range_kind == LL2Range::kHasSuffixes ? 2
                                                          : 0;
  for (unsigned i = 0; i < extra; ++i) item.extra[i] = ReadV(reader);
  if (item.step == 0 || item.step > INT32_MAX || item.width > kMaxNumberWidth) reader.Fail();
  record->items.push_back(item);
}

void ReadRange(ByteReader& reader, StoredLevel& level, StoredRecord* record) {
  level.range_kind = reader.U8();
  level.range_count = ReadV(reader);
  unsigned count = reader.U8();
  if (level.range_kind > LL2Range::kHasSuffixes || level.range_count > kMaxRangeMembers ||
      count == 0 || count > kMaxRangeItems) {
    reader.Fail();
  }
  level.items.first = static_cast<uint32_t>(record->items.size());
  for (unsigned i = 0; i < count && reader.Ok(); ++i) ReadItem(reader, level.range_kind, record);
  level.items.count = static_cast<uint32_t>(record->items.size()) - level.items.first;
}

void ReadLevel(ByteReader& reader, StoredLevel& level, StoredRecord* record) {
  uint8_t form = reader.U8();
  ReadTags(reader, reader.U8(), record, &level.tags);
  level.merged = 0;
  level.member = kNoMember;
  if ((form & kFormMerged) != 0) {
    level.merged = reader.U32();
    level.member = reader.U32();
  }
  if ((form & kFormAncillary) != 0) level.ancillary = reader.Bytes(ReadV(reader));
  if ((form & kFormRange) != 0) ReadRange(reader, level, record);
}

}  // namespace

Store::Store(const FileImage& image)
    : image_(&image),
      first_(image.Header().first_position),
      nodes_(image.Entries<NodeEntry>("NODE")),
      records_(image.Entries<uint8_t>("RECS")),
      text_offsets_(image.Entries<uint32_t>("TOFF")),
      texts_(image.Entries<uint8_t>("TEXT")) {}

Store Store::OnlyRoot(const FileImage& image) {
  static constexpr NodeEntry kRoot[] = {{1, kNoPosition, 0, kRootObject, 0, 0}};
  Store store;
  store.image_ = &image;
  store.nodes_ = kRoot;
  return store;
}

KXStatus Store::Check() const {
  if (nodes_.size() != image_->Header().node_count) return Damaged("NODE");
  if (text_offsets_.empty()) return Damaged("TOFF");
  return 0;
}

KXStatus Store::ReadRecord(uint32_t position, StoredRecord* record) const {
  record->levels.clear();
  record->tags.clear();
  record->items.clear();
  const NodeEntry& node = Node(position);
  uint64_t place = uint64_t{node.record} * kRecordAlignment;
  if (place >= records_.size()) return Damaged("RECS");
  ByteReader reader(records_.subspan(place));
  unsigned count = reader.U8();
  if (count == 0 || count > kMaxNodeLevels) return Damaged("RECS");
  for (unsigned i = 0; i < count && reader.Ok(); ++i) {
    StoredLevel& level = record->levels.emplace_back();
    level.object = i == 0 ? node.object : reader.U8();
    level.level = i == 0 ? node.level : reader.U8();
    level.flags = i == 0 ? node.flags : reader.U16();
    if (level.object >= kObjectTypes) reader.Fail();
    ReadLevel(reader, level, record);
  }
  return reader.Ok() ? 0 : Damaged("RECS");
}

bool Store::CopyTags(const StoredRecord& record, const StoredRun& run,
                     ReusedList<LL2Tag>& tags) const {
  for (const StoredTag& stored : record.Tags(run)) {
    std::string_view text;
    if (!Text(stored.text, &text)) return false;
    LL2Tag& tag = tags.Add();
    tag.number = stored.number;
    tag.sTagData.assign(text);
  }
  return true;
}

bool Store::CopyRange(const StoredRecord& record, const StoredLevel& level, LL2Range& range) const {
  range.dwType = level.range_kind;
  range.dwCount = level.range_count;
  for (const StoredItem& stored : record.Items(level)) {
    LL2RangeItem& item = range.items.Add();
    range.bIsChildI |= stored.child;
    item.dwStep = static_cast<int32_t>(stored.step);
    item.bIsNumeric = stored.numeric;
    item.dwNum = stored.start;
    item.bySize = stored.width;
    item.wObjType = stored.object;
    item.wLevelNum = stored.level;
    item.wTagNumber = stored.tag;
    if (!CopyTags(record, stored.tags, item.ptTag)) return false;
    if (level.range_kind == LL2Range::kHasFractions) {
      item.wStartNumerator = static_cast<uint16_t>(stored.extra[0]);
      item.wStartDenominator = static_cast<uint16_t>(stored.extra[1]);
      item.wEndNumerator = static_cast<uint16_t>(stored.extra[2]);
      item.wEndDenominator = static_cast<uint16_t>(stored.extra[3]);
    } else if (level.range_kind == LL2Range::kHasSuffixes) {
      std::string_view start, end;
      if (!Text(stored.extra[0], &start) || !Text(stored.extra[1], &end)) return false;
      item.psStartSuffix.assign(start);
      item.psEndSuffix.assign(end);
    }
  }
  return true;
}

KXStatus Store::AddLevels(uint32_t position, uint32_t shown_position, uint16_t flags,
                          StoredRecord& scratch, LL2Data* data) const {
  RETURN_IF_ERROR(ReadRecord(position, &scratch));
  for (const StoredLevel& stored : scratch.levels) {
    LL2Object* object = data->FindObject(stored.object);
    if (object == nullptr) {
      object = &data->objects.Add();
      object->type = stored.object;
    }
    LL2Level& level = object->levels.Add();
    level.number = stored.level;
    level.dwPos = shown_position;
    level.wAdsFlags = stored.flags | flags;
    level.dwMergedDplPos = stored.merged;
    level.dwMergedRangeOffset = stored.member;
    level.ancillary.assign(stored.ancillary.begin(), stored.ancillary.end());
    if (!CopyTags(scratch, stored.tags, level.tags) ||
        (stored.items.count != 0 && !CopyRange(scratch, stored, level.range))) {
      return Damaged("TEXT");
    }
  }
  return 0;
}

}  // namespace datafiles
