#include "tools/lldbuild/indexes/typedown_reader.h"

#include <algorithm>

#include "tools/lldbuild/indexes/typedown_area.h"

namespace lldbuild {

namespace {

constexpr size_t kHeadSize = 256;
constexpr uint32_t kNone = 0xFFFFFFFF;
constexpr uint32_t kTopBit = 0x80000000;
constexpr unsigned kMaxDepth = 16;
constexpr size_t kMaxLevels = 64;
constexpr size_t kMaxLinkEntries = 1200 / 8;  // in a node of the link extension
constexpr size_t kMinRecord = 6;
constexpr uint32_t kCodeTables = 2 * 17;  // before the root of the link extension

uint32_t ReadCount(ByteReader& reader) {
  uint32_t first = reader.U8(), base = 0;
  for (unsigned extra = 0; extra < 4; ++extra) {
    uint32_t mark = 0x80u >> extra;
    if ((first & mark) != 0) {
      uint32_t value = first & (mark - 1);
      for (unsigned i = 0; i < extra; ++i) value = value << 8 | reader.U8();
      return base + value;
    }
    base += 1u << 7 * (extra + 1);
  }
  uint32_t value = 0;
  for (unsigned i = 0; i < 4; ++i) value = value << 8 | reader.U8();
  return base + value;
}

uint32_t ReadHighFirst(ByteReader& reader) { return __builtin_bswap32(reader.U32()); }

// As searches order the keys; equal ones by bytes.
bool IsBefore(std::string_view a, std::string_view b) {
  int difference = TypedownSortKey(a).compare(TypedownSortKey(b));
  return difference != 0 ? difference < 0 : a < b;
}

}  // namespace

TypedownReader::TypedownReader(std::span<const uint8_t> area) : area_(area) {
  ByteReader header(area);
  root_ = header.U32();
  header.Seek(0x10);
  links_ = header.U32();
  for (uint32_t& list : lists_) list = header.U32();
  tables_ = header.U32();
  fan_out_ = header.U16();
  levels_ = header.U16();
  header.U16();
  for (uint32_t& size : table_sizes_) size = header.U32();
  header.U32();
  extension_ = header.U32();
}

ByteReader TypedownReader::At(uint64_t offset) const {
  ByteReader reader(area_);
  reader.Seek(std::min<uint64_t>(offset, area_.size()));
  if (offset < kHeadSize) reader.Fail();
  return reader;
}

bool TypedownReader::ReadKeys(std::vector<Key>* keys) const {
  keys->clear();
  if (levels_ > kMaxLevels || !ReadNode(0, levels_, true, keys)) return false;
  if (keys->size() == 1 && keys->front().text == "\x01") keys->clear();
  auto is_before = [](const Key& a, const Key& b) { return IsBefore(a.text, b.text); };
  if (!std::is_sorted(keys->begin(), keys->end(), is_before)) return false;
  Links last;
  return extension_ == 0 || ReadMainKeys(kCodeTables, 0, last, keys);
}

// Each must be found the way that searches go, which trusts the distances in inner nodes.
bool TypedownReader::ReadMainKeys(uint32_t offset, unsigned depth, Links& last,
                                  std::vector<Key>* keys) const {
  ByteReader reader = At(uint64_t{extension_} + offset);
  for (size_t entries = 0; entries < kMaxLinkEntries && depth < kMaxDepth; ++entries) {
    const uint32_t own_step = ReadHighFirst(reader), main_step = ReadHighFirst(reader);
    if (own_step == 0 && main_step == 0) return reader.Ok() && (entries > 0 || depth == 0);
    if ((main_step & kTopBit) != 0) {
      if (!ReadMainKeys(ReadHighFirst(reader), depth + 1, last, keys)) return false;
      continue;
    }
    last = {last.own + own_step, last.main + main_step};
    if (keys->size() > area_.size() / kMinRecord || FindLink(last.main) != last.own) return false;
    keys->push_back({{}, last.own});
  }
  return false;
}

// Only along the last children may there be fewer keys than the levels can hold.
bool TypedownReader::ReadNode(uint32_t offset, size_t levels, bool is_last,
                              std::vector<Key>* keys) const {
  struct Record {
    size_t shared;
    uint32_t link, child;
    std::string text;
  };
  std::vector<Record> records;
  ByteReader reader = At(uint64_t{root_} + offset);
  for (bool more = true; more;) {
    size_t length = reader.U8();
    uint8_t marks = reader.U8();
    Record record = {marks & 0x3Fu, reader.U32(), 0, {}};
    size_t head = kMinRecord;
    if ((marks & 0x40) != 0) {
      record.child = reader.U32();
      head += 4;
    }
    if (!reader.Ok() || length < head || records.size() == fan_out_) return false;
    auto bytes = reader.Bytes(length - head);
    record.text.assign(bytes.begin(), bytes.end());
    records.push_back(std::move(record));
    more = (marks & 0x80) == 0;
  }
  size_t full = 0;
  for (size_t level = 1; level < levels; ++level) full = fan_out_ * (full + 1);
  for (size_t i = records.size(); i-- > 0;) {
    Record& record = records[i];
    if (i + 1 < records.size()) {
      if (record.shared > records[i + 1].text.size()) return false;
      record.text.insert(0, records[i + 1].text, 0, record.shared);
    }
    keys->push_back({record.text, record.link});
    if (keys->size() > area_.size() / kMinRecord) return false;  // nodes with several parents
    size_t before = keys->size();
    bool last = is_last && i == 0;
    if (record.child != 0 &&
        (levels < 2 || record.child <= offset || !ReadNode(record.child, levels - 1, last, keys))) {
      return false;
    }
    if (!last && keys->size() - before != full) return false;
  }
  return true;
}

bool TypedownReader::ReadPlaces(ByteReader& reader, uint32_t size,
                                std::vector<uint32_t>* places) const {
  for (uint64_t place = ReadCount(reader); place < size; place += ReadCount(reader)) {
    if (!reader.Ok() || (!places->empty() && place <= places->back())) return false;
    places->push_back(static_cast<uint32_t>(place));
  }
  return reader.Ok();
}

bool TypedownReader::DescribeList(size_t kind, uint32_t offset, std::string* text) const {
  *text += " |";
  if (offset == kNone) return true;
  ByteReader reader = At(uint64_t{lists_[kind]} + offset);
  std::vector<uint32_t> places, marked;
  if (!ReadPlaces(reader, table_sizes_[kind], &places) || places.empty()) return false;
  uint8_t marks = reader.U8();
  if (marks == 2 && !ReadPlaces(reader, static_cast<uint32_t>(places.size()), &marked)) {
    return false;
  }
  uint64_t table = tables_;
  for (size_t before = 0; before < kind; ++before) table += uint64_t{8} * table_sizes_[before];
  for (uint32_t i = 0; i < places.size(); ++i) {
    ByteReader entry = At(table + uint64_t{8} * places[i]);
    uint32_t key = entry.U32(), position = entry.U32();
    ByteReader name = At(uint64_t{root_} + key);
    size_t length = name.U8();
    if (!entry.Ok() || length < 2 || name.U8() != 0x80) return false;
    auto bytes = name.Bytes(length - 2);
    if (!name.Ok()) return false;
    bool is_marked = marks == 1 || std::binary_search(marked.begin(), marked.end(), i);
    *text += (i > 0 ? ", " : " ") + std::string(bytes.begin(), bytes.end()) + " " +
             std::to_string(position) + (is_marked ? "*" : "");
  }
  return true;
}

bool TypedownReader::DescribeRecord(ByteReader& reader, std::string* text) const {
  size_t kinds = lists_[2] != 0 ? 3 : 2;
  std::array<uint32_t, kKinds> lists;
  lists.fill(kNone);
  for (size_t kind = 0; kind < kinds; ++kind) lists[kind] = reader.U32();
  uint32_t positions = ReadCount(reader);
  if (!reader.Fits(positions, 4)) return false;
  *text += "at";
  for (uint32_t i = 0; i < positions; ++i) {
    uint32_t position = reader.U32();
    *text += " " + std::to_string(position & ~kTopBit) + ((position & kTopBit) != 0 ? "*" : "");
    uint32_t boxes = kinds == 3 ? 0 : ReadCount(reader);
    if (boxes == 0) continue;
    uint32_t first = reader.U32();
    if (reader.U32() != boxes) return false;
    *text += " (" + std::to_string(boxes) + " boxes from " + std::to_string(first) + ")";
  }
  for (size_t kind = 0; kind < kKinds; ++kind) {
    if (!DescribeList(kind, lists[kind], text)) return false;
  }
  return reader.Ok();
}

bool TypedownReader::Describe(uint32_t link, std::string* text) const {
  text->clear();
  ByteReader reader = At(uint64_t{links_} + link);
  uint32_t records = ReadCount(reader);
  for (uint32_t i = 0; i < records; ++i) {
    if (i > 0) *text += " & ";
    if (!DescribeRecord(reader, text)) return false;
  }
  return reader.Ok() && records > 0;
}

uint32_t TypedownReader::FindLink(uint32_t main_link) const {
  uint32_t node = kCodeTables, main = 0, own = 0;
  for (unsigned depth = 0; depth < kMaxDepth; ++depth) {
    ByteReader reader = At(uint64_t{extension_} + node);
    node = 0;
    while (reader.Ok() && node == 0) {
      uint32_t own_step = ReadHighFirst(reader), main_step = ReadHighFirst(reader);
      if ((main_step & kTopBit) == 0) {
        if (main == main_link) return own;
        if (main > main_link || (own_step == 0 && main_step == 0)) return 0;
      } else {
        main_step &= ~kTopBit;
        uint32_t child = ReadHighFirst(reader);
        if (main_link < main + main_step) {
          node = child;
          break;
        }
      }
      main += main_step;
      own += own_step;
    }
  }
  return 0;
}

}  // namespace lldbuild
