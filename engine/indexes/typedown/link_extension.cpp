#include "engine/indexes/typedown/link_extension.h"

#include <algorithm>

#include "kernel/error.h"

namespace typedown {
namespace {

constexpr size_t kCodeSize = 13;
constexpr unsigned kDeepestExtension = 16;
constexpr uint32_t kNoChild = 0xFFFFFFFF;

}  // namespace

bool TIXCodeTable::Read(ByteReader& reader) {
  KXAllocating what("TIX: failed to allocate array of run length values");
  const uint16_t count = reader.U16();
  reader.U16();
  if (!reader.Fits(count, kCodeSize)) return false;
  codes_.resize(count);
  for (Code& code : codes_) code = {reader.U8(), reader.U32(), reader.U32(), reader.U32()};
  return std::ranges::all_of(
      codes_, [](const Code& code) { return code.length <= 32 && code.further_bits <= 32; });
}

uint32_t TIXCodeTable::Decode(BitReader& bits) const {
  const uint64_t next = bits.Peek();
  for (const Code& code : codes_) {
    if (next >> (32 - code.length) != code.code) continue;
    bits.Bits(code.length);
    return code.base + static_cast<uint32_t>(bits.Bits(code.further_bits));
  }
  return 0;
}

struct TIXLinkExtension::Entry {
  LinkPair distance;
  bool is_inner;
  uint32_t child;

  bool HasNoDistance() const { return distance.own == 0 && distance.main == 0; }
};

struct TIXLinkExtension::Walk {
  // An entry of a sound extension takes at least one bit and is read once. Counting them down ends
  // the walk through one whose nodes form a ring, or whose codes have no bits.
  size_t entries_left;
  uint32_t wanted = 0;
  std::optional<uint32_t> found = {};
};

bool TIXLinkExtension::Open(std::span<const uint8_t> bytes) {
  ByteReader reader(bytes);
  if (!main_distances_.Read(reader) || !own_distances_.Read(reader)) return false;
  bytes_ = bytes;
  root_ = static_cast<uint32_t>(reader.Position());
  return true;
}

BitReader TIXLinkExtension::NodeAt(uint32_t offset) const {
  const std::span<const uint8_t> rest = bytes_.subspan(std::min<size_t>(offset, bytes_.size()));
  return BitReader(rest.first(std::min(rest.size(), kExtensionNodeSize)));
}

bool TIXLinkExtension::ReadEntry(BitReader& bits, Walk& walk, Entry* entry) const {
  entry->distance.own = own_distances_.Decode(bits);
  const uint32_t main = main_distances_.Decode(bits);
  entry->distance.main = main & ~kInnerEntry;
  entry->is_inner = (main & kInnerEntry) != 0;
  entry->child = entry->is_inner ? static_cast<uint32_t>(bits.Bits(32)) : kNoChild;
  return bits.Ok() && walk.entries_left-- != 0;
}

// A pair is answered by the entry behind it, the last one by the end of its node.
bool TIXLinkExtension::FindIn(uint32_t node, unsigned depth, LinkPair at, Walk& walk) const {
  if (depth == kDeepestExtension) return false;
  BitReader bits = NodeAt(node);
  for (Entry entry; ReadEntry(bits, walk, &entry);) {
    const bool is_within = walk.wanted < uint64_t{at.main} + entry.distance.main;
    if (!entry.is_inner) {
      if (at.main == walk.wanted) walk.found = at.own;
      if (at.main >= walk.wanted || entry.HasNoDistance()) return true;
    } else if (entry.child != kNoChild && (is_within || entry.HasNoDistance())) {
      if (!FindIn(entry.child, depth + 1, at, walk)) return false;
      if (is_within || walk.found) return true;
    }
    at = {at.own + entry.distance.own, at.main + entry.distance.main};
  }
  return false;
}

bool TIXLinkExtension::Find(uint32_t main_link, std::optional<uint32_t>* own_link) const {
  Walk walk{.entries_left = bytes_.size() * 8, .wanted = main_link};
  const bool is_sound = bytes_.empty() || FindIn(root_, 0, {}, walk);
  *own_link = walk.found;
  return is_sound;
}

bool TIXLinkExtension::ReadAllIn(uint32_t node, unsigned depth, Walk& walk,
                                 std::vector<LinkPair>* pairs) const {
  if (depth == kDeepestExtension) return false;
  BitReader bits = NodeAt(node);
  for (Entry entry; ReadEntry(bits, walk, &entry);) {
    if (entry.is_inner) {
      if (entry.child != kNoChild && !ReadAllIn(entry.child, depth + 1, walk, pairs)) return false;
      continue;
    }
    if (entry.HasNoDistance()) return true;
    const LinkPair before = pairs->empty() ? LinkPair() : pairs->back();
    pairs->push_back({before.own + entry.distance.own, before.main + entry.distance.main});
  }
  return false;
}

bool TIXLinkExtension::ReadAll(std::vector<LinkPair>* pairs) const {
  pairs->clear();
  Walk walk{.entries_left = bytes_.size() * 8};
  return bytes_.empty() || ReadAllIn(root_, 0, walk, pairs);
}

}  // namespace typedown
