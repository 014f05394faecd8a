// Leads from the stage link of a key in the base set to that of the equal key in an additional set.
// Such keys are not in the additional set's own key tree, where searches would find them a second
// time.
//
// Two code tables come first, one for distances between links of the base set and one for those
// between own links: u16 count, two unused bytes, and for each code u8 its length in bits, u32 the
// code, u32 the number of further bits, u32 the base to which these are added.
//
// Then nodes of at most 1200 bytes, the first being the root. A node is a run of bits, highest
// first. An entry is the distances from the pair of links before: own, then main. When the top bit
// of the second is set, the distances are those over a whole child, whose offset follows in 32
// bits. Two zeros end a node.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "kernel/bytes.h"

namespace typedown {

inline constexpr size_t kExtensionNodeSize = 1200;
inline constexpr uint32_t kInnerEntry = 0x80000000;

struct LinkPair {
  uint32_t own = 0, main = 0;
};

class TIXCodeTable {
 public:
  [[nodiscard]] bool Read(ByteReader& reader);
  // 0, with nothing consumed, when no code fits.
  uint32_t Decode(BitReader& bits) const;

 private:
  struct Code {
    uint32_t length, code, further_bits, base;
  };
  std::vector<Code> codes_;
};

// One that was never opened leads nowhere. The functions are false for damaged bytes.
class TIXLinkExtension {
 public:
  [[nodiscard]] bool Open(std::span<const uint8_t> bytes);

  [[nodiscard]] bool Find(uint32_t main_link, std::optional<uint32_t>* own_link) const;
  // All pairs in ascending order, to print and to verify them.
  [[nodiscard]] bool ReadAll(std::vector<LinkPair>* pairs) const;

 private:
  struct Entry;
  struct Walk;
  BitReader NodeAt(uint32_t offset) const;
  bool ReadEntry(BitReader& bits, Walk& walk, Entry* entry) const;
  bool FindIn(uint32_t node, unsigned depth, LinkPair at, Walk& walk) const;
  bool ReadAllIn(uint32_t node, unsigned depth, Walk& walk, std::vector<LinkPair>* pairs) const;

  std::span<const uint8_t> bytes_;
  TIXCodeTable main_distances_, own_distances_;
  uint32_t root_ = 0;
};

}  // namespace typedown
