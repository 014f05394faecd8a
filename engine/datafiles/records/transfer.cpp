/*
 * Writes records into a byte buffer and reads them back. The Pack and Unpack functions mirror each
 * other field by field, without names or lengths for skipping, so a change to one needs the same
 * change to the other. LevelReuse remembers which levels it has sent and replaces repeated ones by
 * short references, which the reader fills from the levels its caller hands in. Reading checks
 * counts before it uses them and gives the record to the caller only when the whole of it was
 * read.
 */
#include "engine/datafiles/records/transfer.h"

#include <functional>

#include "kernel/error.h"
#include "kernel/lasting.h"

namespace {

constexpr uint8_t kWhole = 0, kReference = 1;
constexpr uint8_t kHasMatch = 1, kHasStartSuffix = 2, kHasEndSuffix = 4;

constexpr size_t kMaxObjects = 20, kMaxLevels = 64, kMaxTags = 256, kMaxItems = 64;
// The smallest encodings, against which ReadCount checks a count. A level is least as a reference
// without tags: 21 bytes of common fields and 2 for the count. An item has 28 bytes of fixed
// fields, 2 for its tag count and 1 for the marks. Too high a value would refuse good buffers.
constexpr size_t kLeastLevel = 23, kLeastTag = 5, kLeastItem = 31;  // bytes

// --- Writing

bool IsSelected(const LL2Object& object, uint32_t mask) {
  // A mask of 0 selects everything. Types from 32 on have no bit, and shifting by them would be
  // undefined.
  return mask == 0 || (object.type < 32 && (mask >> object.type & 1) != 0);
}

void PackTags(ByteWriter& out, const datafiles::ReusedList<LL2Tag>& tags) {
  out.U16(static_cast<uint16_t>(tags.size()));
  for (const LL2Tag& tag : tags) {
    out.U16(tag.number);
    out.U16(tag.wMatchNum);
    out.Text(tag.sTagData);
  }
}

void PackItem(ByteWriter& out, const LL2RangeItem& item) {
  out.I32(item.dwStep);
  out.U8(item.byIxType);
  out.U8(item.bIsNumeric ? 1 : 0);
  out.U32(item.dwNum);
  out.U32(item.bySize);
  for (uint16_t value : {item.wObjType, item.wLevelNum, item.wTagNumber, item.wStartNumerator,
                         item.wStartDenominator, item.wEndNumerator, item.wEndDenominator}) {
    out.U16(value);
  }
  PackTags(out, item.ptTag);
  // The marks go ahead of the texts, so that the reader knows which ones follow. With a match and
  // an end suffix they are 1 + 4 = 5.
  out.U8(static_cast<uint8_t>((item.psMatch.empty() ? 0 : kHasMatch) |
                              (item.psStartSuffix.empty() ? 0 : kHasStartSuffix) |
                              (item.psEndSuffix.empty() ? 0 : kHasEndSuffix)));
  for (const std::string* text : {&item.psMatch, &item.psStartSuffix, &item.psEndSuffix}) {
    if (!text->empty()) out.Text(*text);
  }
}

void PackLevel(ByteWriter& out, const LL2Level& level, uint8_t form) {
  out.U8(form);
  out.U16(level.number);
  out.U32(level.dwPos);
  out.U16(level.wAdsFlags);
  out.U32(level.dwMergedDplPos);
  out.U32(level.dwMergedRangeOffset);
  out.U32(level.dwFurther);
  // The match numbers belong to this record and not to the repeated content, so a reference still
  // carries them, in the order of the tags.
  if (form == kReference) {
    out.U16(static_cast<uint16_t>(level.tags.size()));
    for (const LL2Tag& tag : level.tags) out.U16(tag.wMatchNum);
    return;
  }
  out.U32(static_cast<uint32_t>(level.ancillary.size()));
  out.Bytes(level.ancillary);
  PackTags(out, level.tags);
  out.U8(level.range.empty() ? 0 : 1);
  if (level.range.empty()) return;
  out.U32(level.range.dwType);
  // Takes four bytes although it is a flag; the reader takes four as well.
  out.U32(level.range.bIsChildI ? 1 : 0);
  out.U32(level.range.dwCount);
  out.U16(static_cast<uint16_t>(level.range.items.size()));
  for (const LL2RangeItem& item : level.range.items) PackItem(out, item);
}

template <typename FormOfLevel>
void PackRecord(ByteWriter& out, const LL2Data* data, uint32_t mask, FormOfLevel form) {
  // A null record is written with all its leading fields, so the reader needs no special case.
  if (data == nullptr) data = &kernel::OfProcess<const LL2Data>();
  out.Text(data->data_set);
  out.U32(data->position_base);
  out.U32(data->position_limit);
  // Must count by the same test as the loop below, or the reader would take the wrong number of
  // objects.
  out.U16(static_cast<uint16_t>(std::ranges::count_if(
      data->objects, [&](const LL2Object& object) { return IsSelected(object, mask); })));
  for (const LL2Object& object : data->objects) {
    if (!IsSelected(object, mask)) continue;
    out.U16(object.type);
    out.U16(static_cast<uint16_t>(object.levels.size()));
    for (const LL2Level& level : object.levels) PackLevel(out, level, form(object, level));
  }
}

// Of what a reference repeats.
size_t ContentHash(const LL2Level& level) {
  // Leaves out match numbers, which a reference sends itself, and position and number, which
  // MayRefer compares. The value stays with the sender, so it need not agree between processes.
  std::hash<std::string_view> hash;
  size_t result =
      hash({reinterpret_cast<const char*>(level.ancillary.data()), level.ancillary.size()});
  for (const LL2Tag& tag : level.tags) result = result * 31 + hash(tag.sTagData) + tag.number;
  return result;
}

// Receivers may leave out levels without an official name.
bool MayBeReferredTo(const LL2Level& level) {
  auto has_name = [](const LL2Tag& tag) {
    return !tag.sTagData.empty() && tag.sTagData[0] != datafiles::kNextGroup &&
           tag.sTagData[0] != datafiles::kNextName;
  };
  // A reference is looked up by position and brings no range with it, so a level needs the one and
  // must not have the other.
  return level.dwPos != 0 && level.range.empty() &&
         (level.tags.empty() || std::ranges::any_of(level.tags, has_name));
}

// --- Reading

// Takes a count that the buffer and the limit allow; else 0, and the reader has failed.
size_t ReadCount(ByteReader& in, size_t limit, size_t least_size) {
  size_t count = in.U16();
  // Checked before memory is reserved or a loop starts, so a damaged count costs nothing. With the
  // limit of 256 tags, a count of 300 fails at once.
  if (count > limit || !in.Fits(count, least_size)) {
    in.Fail();
    return 0;
  }
  return count;
}

void UnpackTags(ByteReader& in, datafiles::ReusedList<LL2Tag>& tags) {
  size_t count = ReadCount(in, kMaxTags, kLeastTag);
  tags.Reserve(count);
  // Ends at the first failure instead of adding empty entries for the rest of the count.
  for (; count > 0 && in.Ok(); --count) {
    LL2Tag& tag = tags.Add();
    tag.number = in.U16();
    tag.wMatchNum = in.U16();
    tag.sTagData = in.Text();
  }
}

void UnpackItem(ByteReader& in, LL2RangeItem& item) {
  item.dwStep = in.I32();
  item.byIxType = in.U8();
  item.bIsNumeric = in.U8() != 0;
  item.dwNum = in.U32();
  item.bySize = in.U32();
  for (uint16_t* value : {&item.wObjType, &item.wLevelNum, &item.wTagNumber, &item.wStartNumerator,
                          &item.wStartDenominator, &item.wEndNumerator, &item.wEndDenominator}) {
    *value = in.U16();
  }
  UnpackTags(in, item.ptTag);
  uint8_t marks = in.U8();
  // Texts without a mark stay empty, because the item comes fresh from Add().
  if ((marks & kHasMatch) != 0) item.psMatch = in.Text();
  if ((marks & kHasStartSuffix) != 0) item.psStartSuffix = in.Text();
  if ((marks & kHasEndSuffix) != 0) item.psEndSuffix = in.Text();
}

void UnpackWholeLevel(ByteReader& in, LL2Level& level) {
  auto ancillary = in.Bytes(in.U32());
  level.ancillary.assign(ancillary.begin(), ancillary.end());
  UnpackTags(in, level.tags);
  // Without a range nothing more follows, and the level's range stays as Add() left it.
  if (in.U8() == 0) return;
  level.range.dwType = in.U32();
  level.range.bIsChildI = in.U32() != 0;
  level.range.dwCount = in.U32();
  for (size_t count = ReadCount(in, kMaxItems, kLeastItem); count > 0 && in.Ok(); --count) {
    UnpackItem(in, level.range.items.Add());
  }
}

void UnpackReference(ByteReader& in, uint16_t object, LL2Level& level,
                     std::span<const UFLevelEntry> known) {
  bool found = false;
  size_t place = UFFindLevelPosition(known, level.dwPos, &found);
  // Read before the level is judged, because the count must equal that of the known level: the
  // match numbers are assigned tag by tag.
  size_t count = ReadCount(in, kMaxTags, sizeof(uint16_t));
  if (!found || known[place].object != object || known[place].level->number != level.number ||
      known[place].level->tags.size() != count) {
    in.Fail();
    return;
  }
  // Copied, so the new record does not depend on the known levels afterwards.
  level.ancillary = known[place].level->ancillary;
  level.tags = known[place].level->tags;
  for (LL2Tag& tag : level.tags) tag.wMatchNum = in.U16();
}

void UnpackRecord(ByteReader& in, LL2Data& data, std::span<const UFLevelEntry> known) {
  data.data_set = in.Text();
  data.position_base = in.U32();
  data.position_limit = in.U32();
  // An object takes at least 4 bytes, its type and its number of levels.
  size_t objects = ReadCount(in, kMaxObjects, 4);
  data.objects.Reserve(objects);
  for (; objects > 0 && in.Ok(); --objects) {
    uint16_t type = in.U16();
    // Does not leave the loop at once; the in.Ok() tests end it, and LLDUnpackDataOnto drops the
    // record.
    if (type >= datafiles::kObjectTypes) in.Fail();
    LL2Object& object = data.objects.Add();
    object.type = type;
    size_t levels = ReadCount(in, kMaxLevels, kLeastLevel);
    object.levels.Reserve(levels);
    for (; levels > 0 && in.Ok(); --levels) {
      LL2Level& level = object.levels.Add();
      uint8_t form = in.U8();
      level.number = in.U16();
      level.dwPos = in.U32();
      level.wAdsFlags = in.U16();
      level.dwMergedDplPos = in.U32();
      level.dwMergedRangeOffset = in.U32();
      level.dwFurther = in.U32();
      if (form == kWhole) {
        UnpackWholeLevel(in, level);
      } else if (form == kReference) {
        UnpackReference(in, object.type, level, known);
      } else {
        in.Fail();
      }
    }
  }
}

}  // namespace

namespace datafiles {

void PackData(ByteWriter& buffer, const LL2Data* data, uint32_t object_mask) {
  // With whole levels only, the buffer can be read by LLDUnpackData, which knows no earlier
  // levels.
  PackRecord(buffer, data, object_mask, [](const LL2Object&, const LL2Level&) { return kWhole; });
}

void LevelReuse::PackData(ByteWriter& buffer, const LL2Data* data, uint32_t object_mask) {
  PackRecord(buffer, data, object_mask, [&](const LL2Object& object, const LL2Level& level) {
    // Compares with earlier records only, as this one is not remembered until it is written.
    return MayRefer(object.type, level) ? kReference : kWhole;
  });
  if (data == nullptr) return;
  // Only now: the receiver, too, knows a record's levels when he has read all of it.
  for (const LL2Object& object : data->objects) {
    if (!IsSelected(object, object_mask)) continue;
    // Objects outside the mask were not sent, so later records must not refer to them.
    for (const LL2Level& level : object.levels) Remember(object.type, level);
  }
}

std::vector<LevelReuse::SentLevel>::iterator LevelReuse::Find(uint32_t position) {
  // Needs sent_ in order of position. The result may be the end or a higher position, so callers
  // compare the position themselves.
  return std::ranges::lower_bound(sent_, position, {}, &SentLevel::position);
}

bool LevelReuse::MayRefer(uint16_t object, const LL2Level& level) {
  auto sent = Find(level.dwPos);
  // A content of 0 marks a level to which nothing may refer. The cheap comparisons come first, and
  // the hash is worked out last.
  return sent != sent_.end() && sent->position == level.dwPos && sent->object == object &&
         sent->number == level.number && sent->content != 0 && MayBeReferredTo(level) &&
         sent->content == ContentHash(level);
}

void LevelReuse::Remember(uint16_t object, const LL2Level& level) {
  auto place = Find(level.dwPos);
  // The first level sent at a position stays the one on record. Another content at that position
  // is sent whole each time.
  if (place != sent_.end() && place->position == level.dwPos) return;
  size_t content = MayBeReferredTo(level) ? ContentHash(level) : 0;
  // Inserting at the place found keeps the order that Find needs.
  sent_.insert(place, {level.dwPos, object, level.number, content});
}

}  // namespace datafiles

KXStatus LLDUnpackData(ByteReader& buffer, LL2Data& data) {
  // No levels are known here, so a reference in the buffer makes the reading fail.
  return LLDUnpackDataOnto(buffer, data, {});
}

KXStatus LLDUnpackDataOnto(ByteReader& buffer, LL2Data& data,
                           std::span<const UFLevelEntry> levels) {
  // Built aside, so that a damaged buffer changes nothing; then the two change places, and the next
  // record finds memory here.
  struct Record : LL2Data {};
  LL2Data& record = kernel::OfThread<Record>();
  // The record still holds what the last swap or a failed reading left in it.
  record.Clear();
  UnpackRecord(buffer, record, levels);
  if (!buffer.Ok()) return KXReportError(kReadFailed);
  // Levels handed in may point into data, which is unchanged up to here; after the swap they no
  // longer describe it.
  std::swap(data, record);
  return 0;
}
