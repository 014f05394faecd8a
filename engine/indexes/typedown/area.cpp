#include "engine/indexes/typedown/area.h"

#include <algorithm>

#include "engine/datafiles/records/element_data.h"
#include "kernel/error.h"

namespace typedown {
namespace {

constexpr size_t kOffsetOfLinks = 0x10;
constexpr size_t kShortestLinkRecord = 9;

// Calls take(place) for each of the ascending places that end with a distance reaching `size`.
template <typename Take>
bool ReadPlaces(ByteReader& reader, size_t size, Take take) {
  size_t count = 0;
  for (uint64_t place = ReadCount(reader); place < size; place += ReadCount(reader)) {
    if (!reader.Ok() || ++count > size) return false;
    take(static_cast<uint32_t>(place));
  }
  return reader.Ok();
}

}  // namespace

uint32_t ReadCount(ByteReader& reader) {
  const uint32_t first = reader.U8();
  uint32_t base = 0, value = 0;
  unsigned further = 0;
  for (; further < 4 && (first & (0x80u >> further)) == 0; ++further) {
    base += 1u << 7 * (further + 1);
  }
  if (further < 4) value = first & (0x7Fu >> further);
  for (; further > 0; --further) value = value << 8 | reader.U8();
  return base + value;
}

bool Area::Open(std::span<const uint8_t> bytes, const Area* main) {
  if (bytes.size() < kHeaderSize) return false;
  bytes_ = bytes;
  ByteReader header(bytes);
  const uint32_t root = header.U32();
  header.Seek(kOffsetOfLinks);
  links_ = header.U32();
  for (uint32_t& list : lists_) list = header.U32();
  uint64_t table = header.U32();
  keys_.fan_out = header.U16();
  keys_.levels = header.U16();
  header.U16();
  for (size_t kind = 0; kind < kKinds; ++kind) {
    tables_[kind] = table;
    table_sizes_[kind] = header.U32();
    table += uint64_t{table_sizes_[kind]} * kTableEntrySize;
  }
  header.U32();
  const uint32_t extension = header.U32();
  if (std::max<uint64_t>({root, table, extension}) > bytes.size()) return false;
  if (keys_.levels > indexes::kMaxTreeLevels) return false;

  keys_.bytes = bytes.subspan(root);
  texts_ = keys_;
  texts_.has_values = false;
  main_texts_ = main != nullptr ? main->texts_ : texts_;
  return extension == 0 || extension_.Open(bytes.subspan(extension));
}

ByteReader Area::At(uint32_t part, uint32_t offset) const {
  ByteReader reader(bytes_);
  reader.Seek(size_t{part} + offset);
  return reader;
}

bool Area::ReadRecord(ByteReader& reader, TIXStageLink& record) const {
  record.lists.fill(kNoList);
  for (size_t kind = 0; kind < (ListsBoxes() ? kKinds : kBoxes); ++kind) {
    record.lists[kind] = reader.U32();
  }
  const uint32_t count = ReadCount(reader);
  if (!reader.Fits(count, sizeof(uint32_t))) return false;

  KXAllocating what("Data Objects in LL TD retrieval");
  record.objects.assign(count, {});
  for (TIXDataObject& object : record.objects) {
    const uint32_t position = reader.U32();
    object.position = position & ~kIsTarget;
    object.is_target = (position & kIsTarget) != 0;
    object.boxes = ListsBoxes() ? 0 : ReadCount(reader);
    if (object.boxes == 0) continue;
    object.first_box = reader.U32();
    object.box_range = reader.U32();
  }
  if (!std::ranges::is_sorted(record.objects, {}, &TIXDataObject::position)) {
    std::ranges::stable_sort(record.objects, {}, &TIXDataObject::position);
  }
  return reader.Ok();
}

bool Area::ReadLink(uint32_t link, std::vector<TIXStageLink>* records) const {
  KXAllocating what("TIX : resizing stage link info array");
  ByteReader reader = At(links_, link);
  const uint32_t count = ReadCount(reader);
  if (!reader.Fits(count, kShortestLinkRecord)) return false;
  records->resize(count);
  return std::ranges::all_of(*records, [&](auto& record) { return ReadRecord(reader, record); });
}

bool Area::ReadList(size_t kind, uint32_t list, std::vector<uint32_t>* entries) const {
  KXAllocating what("Bitmap allocation");
  entries->clear();
  ByteReader reader = At(lists_[kind], list);
  auto add = [&](uint32_t entry) { entries->push_back(entry); };
  if (!ReadPlaces(reader, table_sizes_[kind], add)) return false;

  const auto marks = static_cast<ListMarks>(reader.U8());
  if (marks == ListMarks::kAll) {
    for (uint32_t& entry : *entries) entry |= kIsMarked;
  }
  if (marks != ListMarks::kSome) return reader.Ok();
  auto mark = [&](uint32_t place) { (*entries)[place] |= kIsMarked; };
  return ReadPlaces(reader, entries->size(), mark);
}

TableEntry Area::Entry(size_t kind, uint32_t number) const {
  ByteReader reader(bytes_.subspan(tables_[kind] + (number & ~kIsMarked) * kTableEntrySize));
  const uint32_t key = reader.U32(), position = reader.U32();
  const bool has_text = (position & datafiles::kPositionMark) == 0;
  return {has_text ? key : kNoText, position & ~datafiles::kPositionMark};
}

bool Area::ReadText(const TableEntry& entry, indexes::KeyNode& node, std::string_view* text) const {
  *text = {};
  if (entry.key == kNoText) return true;
  const indexes::KeyTree& texts = (entry.key & kInMainIndex) != 0 ? main_texts_ : texts_;
  if (!node.ReadFirst(texts, entry.key & ~kInMainIndex)) return false;
  *text = node.Records().front().Text();
  return true;
}

}  // namespace typedown
