#include "tools/lldbuild/indexes/typedown_area.h"

#include <algorithm>

#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

namespace {

using typedown::kHeaderSize;
using typedown::LinkPair;
using typedown::ListMarks;

constexpr size_t kPairsInNode = 96;

void WriteCount(uint32_t count, ByteWriter& out) {
  uint32_t base = 0;
  for (unsigned extra = 0; extra < 5; ++extra) {
    unsigned bits = extra < 4 ? 7 * (extra + 1) : 32;
    uint64_t value = uint64_t{count} - base;
    if (value >> bits != 0) {
      base += 1u << bits;
      continue;
    }
    uint64_t coded = extra < 4 ? value | uint64_t{1} << bits : value;
    for (unsigned byte = extra + 1; byte-- > 0;) out.U8(static_cast<uint8_t>(coded >> (8 * byte)));
    return;
  }
}

void WriteU32HighFirst(uint32_t number, ByteWriter& out) {
  for (int shift = 24; shift >= 0; shift -= 8) out.U8(static_cast<uint8_t>(number >> shift));
}

// Ascending places and, at the end, a distance that reaches the size of the list they are from.
template <typename Places>
void WritePlaces(const Places& places, size_t size, ByteWriter& out) {
  uint32_t before = 0;
  for (uint32_t place : places) {
    WriteCount(place - before, out);
    before = place;
  }
  WriteCount(static_cast<uint32_t>(size) - before, out);
}

// Links of equal keys, ascending. Each code table has one code, which makes all numbers plain u32.
class LinkExtensionWriter {
 public:
  using Pairs = std::span<const LinkPair>;

  explicit LinkExtensionWriter(Pairs pairs) {
    for (int table = 0; table < 2; ++table) {
      bytes_.U32(1);  // one code
      bytes_.U8(0);   // of no bits
      bytes_.U32(0);
      bytes_.U32(32);  // with 32 further bits
      bytes_.U32(0);
    }
    size_t capacity = kPairsInNode;
    while (capacity < pairs.size()) capacity *= kPairsInNode;
    WriteNode(pairs, capacity, {0, 0});
    for (size_t i = 0; i < typedown::kExtensionNodeSize; ++i) bytes_.U8(0);
  }
  std::span<const uint8_t> Bytes() const { return bytes_.View(); }

 private:
  void WriteNode(Pairs pairs, size_t capacity, LinkPair before) {
    struct Child {
      Pairs pairs;
      LinkPair before;
      size_t place;  // of its offset
    };
    std::vector<Child> children;
    size_t in_entry = capacity / kPairsInNode;  // 1 in a leaf
    for (; !pairs.empty(); pairs = pairs.subspan(std::min(in_entry, pairs.size()))) {
      Pairs covered = pairs.first(std::min(in_entry, pairs.size()));
      const LinkPair& last = covered.back();
      WriteU32HighFirst(last.own - before.own, bytes_);
      WriteU32HighFirst((last.main - before.main) | (in_entry > 1 ? typedown::kInnerEntry : 0),
                        bytes_);
      if (in_entry > 1) {
        children.push_back({covered, before, bytes_.Size()});
        WriteU32HighFirst(0, bytes_);
      }
      before = last;
    }
    WriteU32HighFirst(0, bytes_);
    WriteU32HighFirst(0, bytes_);
    for (const Child& child : children) {
      bytes_.PatchU32(child.place, __builtin_bswap32(static_cast<uint32_t>(bytes_.Size())));
      WriteNode(child.pairs, in_entry, child.before);
    }
  }

  ByteWriter bytes_;
};

}  // namespace

uint32_t TypedownArea::AddList(size_t kind, std::span<const ListEntry> entries) {
  if (entries.empty()) return typedown::kNoList;
  ByteWriter& out = lists_[kind];
  auto offset = static_cast<uint32_t>(out.Size());
  std::vector<uint32_t> places, marked;
  for (const ListEntry& entry : entries) {
    if (entry.is_marked) marked.push_back(static_cast<uint32_t>(places.size()));
    places.push_back(entry.place);
  }
  WritePlaces(places, tables_[kind].size(), out);
  bool all = marked.size() == entries.size();
  const ListMarks marks = marked.empty() ? ListMarks::kNone
                          : all          ? ListMarks::kAll
                                         : ListMarks::kSome;
  out.U8(static_cast<uint8_t>(marks));
  if (marks == ListMarks::kSome) WritePlaces(marked, entries.size(), out);
  return offset;
}

void TypedownArea::AddRecord(const Record& record) {
  for (size_t kind = 0; kind < (lists_boxes_ ? 3 : 2); ++kind) {
    links_.U32(AddList(kind, record.lists[kind]));
  }
  WriteCount(static_cast<uint32_t>(record.positions.size()), links_);
  for (const KeyPosition& key : record.positions) {
    links_.U32(key.position);
    if (lists_boxes_) continue;
    WriteCount(key.boxes, links_);
    if (key.boxes == 0) continue;
    links_.U32(key.first_box);
    links_.U32(key.boxes);
  }
}

uint32_t TypedownArea::AddLink(std::span<const Record> records) {
  auto link = static_cast<uint32_t>(links_.Size());
  WriteCount(static_cast<uint32_t>(records.size()), links_);
  for (const Record& record : records) AddRecord(record);
  return link;
}

uint32_t TypedownArea::AddKey(std::string_view text, std::span<const Record> records) {
  keys_.push_back({text, AddLink(records)});
  return keys_.back().value;
}

uint32_t TypedownArea::AddMainKey(uint32_t main_link, std::span<const Record> records) {
  pairs_.push_back({AddLink(records), main_link});
  return pairs_.back().own;
}

std::vector<uint8_t> TypedownArea::Finish(bool is_additional) const {
  KeyTreeWriter key_bytes(keys_, true);
  ByteWriter tables;
  for (const Table& table : tables_) {
    std::string_view last;
    uint32_t place = typedown::kNoText;
    for (const TableEntry& entry : table) {
      if (entry.text != last) place = key_bytes.AddText(last = entry.text);
      tables.U32(place);
      tables.U32(entry.position);
    }
  }
  std::vector<uint8_t> extension;
  if (is_additional) {
    LinkExtensionWriter writer(pairs_);
    extension.assign(writer.Bytes().begin(), writer.Bytes().end());
  }

  ByteWriter area;
  uint64_t end = kHeaderSize;
  std::vector<std::span<const uint8_t>> parts;
  auto place = [&](std::span<const uint8_t> part) {
    uint64_t offset = end;
    end += part.size();
    parts.push_back(part);
    return static_cast<uint32_t>(offset);
  };
  uint32_t root = place(key_bytes.Bytes()), table = place(tables.View());
  uint32_t links = place(links_.View());
  area.U32(root);
  while (area.Size() < 0x10) area.U8(0);
  area.U32(links);
  area.U32(place(lists_[0].View()));
  area.U32(place(lists_[1].View()));
  area.U32(!lists_boxes_ ? 0 : tables_[2].empty() ? table : place(lists_[2].View()));
  area.U32(table);
  area.U16(key_bytes.FanOut());
  area.U16(key_bytes.Levels());
  area.U16(0);
  for (const Table& one : tables_) area.U32(static_cast<uint32_t>(one.size()));
  area.U32(0);
  area.U32(is_additional ? place(extension) : 0);
  while (area.Size() < kHeaderSize) area.U8(0);
  if (end > UINT32_MAX) throw InputError("a typedown index of more than 4 GiB");
  for (std::span<const uint8_t> part : parts) area.Bytes(part);
  return area.Take();
}

}  // namespace lldbuild
