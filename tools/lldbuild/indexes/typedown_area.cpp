#include "tools/lldbuild/indexes/typedown_area.h"

#include <algorithm>

#include "engine/datafiles/scans/charmap.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

namespace {

constexpr size_t kHeaderSize = 256;
constexpr uint32_t kNoList = 0xFFFFFFFF;

constexpr size_t kSmallTree = 1000;  // keys that one node may hold
constexpr size_t kFanOut = 64;
constexpr size_t kMaxShared = 63;
constexpr uint8_t kHasChild = 0x40, kLastRecord = 0x80;
// Searches pass over a key that begins so. A tree needs one record at least.
constexpr std::string_view kNoKey = "\x01";

constexpr size_t kPairsInNode = 96;
constexpr size_t kNodeWindow = 1200;  // that readers take at once
constexpr uint32_t kInnerEntry = 0x80000000;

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

size_t SharedLength(std::string_view a, std::string_view b) {
  size_t length = 0, limit = std::min({a.size(), b.size(), kMaxShared});
  while (length < limit && a[length] == b[length]) ++length;
  return length;
}

void WriteText(std::string_view text, ByteWriter& out) {
  for (char c : text) out.U8(static_cast<uint8_t>(c));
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

// The key tree, and behind it the texts of table entries.
class KeyWriter {
 public:
  explicit KeyWriter(std::span<const TypedownArea::Key> keys) : fan_out_(keys.size()) {
    size_t capacity = kFanOut;  // of a tree of so many levels
    if (keys.size() > kSmallTree) {
      fan_out_ = kFanOut;
      for (; capacity < keys.size(); ++levels_) capacity = kFanOut + kFanOut * capacity;
    }
    WriteNode(keys, capacity);
  }

  // Returns the place of the text.
  uint32_t AddText(std::string_view text) {
    auto place = static_cast<uint32_t>(bytes_.Size());
    bytes_.U8(static_cast<uint8_t>(text.size() + 2));
    bytes_.U8(kLastRecord);
    WriteText(text, bytes_);
    return place;
  }

  uint16_t FanOut() const { return static_cast<uint16_t>(fan_out_); }
  uint16_t Levels() const { return static_cast<uint16_t>(levels_); }
  std::span<const uint8_t> Bytes() const { return bytes_.View(); }

 private:
  using Keys = std::span<const TypedownArea::Key>;

  // Behind the key of each record come those of its child.
  void WriteNode(Keys keys, size_t capacity) {
    size_t in_child = capacity / kFanOut - 1, group = in_child + 1;
    std::vector<std::pair<Keys, size_t>> children;  // and the places of their offsets
    for (size_t i = (keys.size() + group - 1) / group; i-- > 0;) {
      const TypedownArea::Key& key = keys[i * group];
      Keys child = keys.subspan(i * group + 1);
      child = child.first(std::min(child.size(), in_child));
      size_t shared = i == 0 ? 0 : SharedLength(key.text, keys[(i - 1) * group].text);
      size_t length = (child.empty() ? 6 : 10) + key.text.size() - shared;
      size_t marks = (child.empty() ? 0 : kHasChild) | (i == 0 ? kLastRecord : 0);
      bytes_.U8(static_cast<uint8_t>(length));
      bytes_.U8(static_cast<uint8_t>(shared | marks));
      bytes_.U32(key.link);
      if (!child.empty()) {
        children.emplace_back(child, bytes_.Size());
        bytes_.U32(0);
      }
      WriteText(key.text.substr(shared), bytes_);
    }
    for (const auto& [child, place] : children) {
      bytes_.PatchU32(place, static_cast<uint32_t>(bytes_.Size()));
      WriteNode(child, in_child);
    }
  }

  size_t fan_out_, levels_ = 1;
  ByteWriter bytes_;
};

// Links of equal keys, ascending. Offsets of nodes count from the start of the extension.
class LinkExtensionWriter {
 public:
  using Pairs = std::span<const TypedownArea::LinkPair>;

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
    for (size_t i = 0; i < kNodeWindow; ++i) bytes_.U8(0);
  }
  std::span<const uint8_t> Bytes() const { return bytes_.View(); }

 private:
  void WriteNode(Pairs pairs, size_t capacity, TypedownArea::LinkPair before) {
    struct Child {
      Pairs pairs;
      TypedownArea::LinkPair before;
      size_t place;  // of its offset
    };
    std::vector<Child> children;
    size_t in_entry = capacity / kPairsInNode;  // 1 in a leaf
    for (; !pairs.empty(); pairs = pairs.subspan(std::min(in_entry, pairs.size()))) {
      Pairs covered = pairs.first(std::min(in_entry, pairs.size()));
      const TypedownArea::LinkPair& last = covered.back();
      WriteU32HighFirst(last.own - before.own, bytes_);
      WriteU32HighFirst((last.main - before.main) | (in_entry > 1 ? kInnerEntry : 0), bytes_);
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

std::string TypedownSortKey(std::string_view text) {
  std::string key;
  for (char c : text) {
    int16_t weight = TIXCollationWeights[static_cast<uint8_t>(c)];
    if (weight > 0) key += static_cast<char>(weight);
  }
  return key;
}

uint32_t TypedownArea::AddList(size_t kind, std::span<const ListEntry> entries) {
  if (entries.empty()) return kNoList;
  ByteWriter& out = lists_[kind];
  auto offset = static_cast<uint32_t>(out.Size());
  std::vector<uint32_t> places, marked;
  for (const ListEntry& entry : entries) {
    if (entry.is_marked) marked.push_back(static_cast<uint32_t>(places.size()));
    places.push_back(entry.place);
  }
  WritePlaces(places, tables_[kind].size(), out);
  bool all = marked.size() == entries.size();
  out.U8(marked.empty() ? 0 : all ? 1 : 2);
  if (!marked.empty() && !all) WritePlaces(marked, entries.size(), out);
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
  return keys_.back().link;
}

uint32_t TypedownArea::AddMainKey(uint32_t main_link, std::span<const Record> records) {
  pairs_.push_back({AddLink(records), main_link});
  return pairs_.back().own;
}

std::vector<uint8_t> TypedownArea::Finish(bool is_additional) const {
  std::vector<Key> keys = keys_;
  if (keys.empty()) keys.push_back({kNoKey, 0});
  KeyWriter key_bytes(keys);
  ByteWriter tables;
  for (const Table& table : tables_) {
    std::string_view last;
    uint32_t place = 0;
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
